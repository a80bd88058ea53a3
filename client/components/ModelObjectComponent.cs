using Engine;

namespace Kestrun.Com;

/// <summary>
/// The base class of components that add something to the owner's model object. They remove it before the object
/// returns to the pool, where another entity can get it.
/// </summary>
public abstract class ModelObjectComponent(string name) : KxComponent(name)
{
    public override void Create()
    {
        AddEvent(ComEvent.MODEL_REMOVE_EVENT, OnModelRemoved);
        base.Create();
    }

    public override void Destroy()
    {
        RemoveEvent(ComEvent.MODEL_REMOVE_EVENT, OnModelRemoved);
        ReleaseModelObject();
        base.Destroy();
    }

    /// <summary>
    /// Removes everything that the component has added to the model object. Also called if there is no model object.
    /// </summary>
    protected abstract void DetachFromModel();

    /// <summary>
    /// Called before an object of the model returns to the pool. The object can also be a mount, which is ignored here.
    /// </summary>
    private void OnModelRemoved(object?[] args)
    {
        if (ReferenceEquals(args[0], mOriginObject))
            ReleaseModelObject();
    }

    private void ReleaseModelObject()
    {
        DetachFromModel();
        mOriginObject = null;
        mTransform = null;
    }
}
