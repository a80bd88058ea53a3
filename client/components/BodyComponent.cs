using Engine;

namespace Kestrun.Com;

/// <summary>
/// A component that puts something on the owner's model object. It takes that off again before the object goes to the
/// pool, where somebody else gets it.
/// </summary>
public abstract class BodyComponent(string name) : KxComponent(name)
{
    public override void Create()
    {
        AddEvent(ComEvent.MODEL_REMOVE_EVENT, OnModelRemoved);
        base.Create();
    }

    public override void Destroy()
    {
        RemoveEvent(ComEvent.MODEL_REMOVE_EVENT, OnModelRemoved);
        Leave();
        base.Destroy();
    }

    /// <summary>Runs also when there is no model, or none any more.</summary>
    protected abstract void OnLeaveBody();

    /// <summary>A mount goes too, but only the rider's own object is his body.</summary>
    private void OnModelRemoved(object?[] args)
    {
        if (ReferenceEquals(args[0], mOriginObject))
            Leave();
    }

    private void Leave()
    {
        OnLeaveBody();
        mOriginObject = null;
        mTransform = null;
    }
}
