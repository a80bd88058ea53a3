using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>
/// An object that is thrown to the ground and stays there. It is always visible, doesn't walk and can't be hit.
/// </summary>
public abstract class GoodsEntity(SceneManager scene) : BaseEntity(scene)
{
    private Collider? mCollider;

    public override void Init()
    {
        base.Init();
        events.Listen(ComEvent.MODEL_REMOVE_EVENT, OnModelRemoved);
    }

    /// <summary>Shows the object, whatever the parameter says.</summary>
    public override void UpdateVisible(bool visible) => SetActive(true);

    protected override void OnModelObjectChanged(object?[] args)
    {
        base.OnModelObjectChanged(args);
        inView = true;
        // The object can't walk, and nothing can collide with it.
        SceneObject body = mModel.modelObject!;
        NavAgent? agent = body.GetComponent<NavAgent>();
        if (agent != null)
            agent.Enabled = false;
        mCollider = body.GetComponent<Collider>();
        if (mCollider != null)
            mCollider.Enabled = false;
        SetChildModelActive(true);
    }

    /// <summary>
    /// Returns whether the object is at this point. The height counts too, because the object may still have to fall.
    /// </summary>
    protected override bool IsAt(Vector3 point) => MathHelper.Vector3Equal(position, point);

    protected void SetChildModelActive(bool isActive)
    {
        Transform? body = transform;
        if (body == null)
            return;
        for (int i = 0; i < body.ChildCount; i++)
            body.GetChild(i).SceneObject.SetActive(isActive);
    }

    /// <summary>
    /// Restores the model before it returns to the pool. The next entity that uses it may need its collider.
    /// </summary>
    private void OnModelRemoved(object?[] args)
    {
        SetChildModelActive(true);
        if (mCollider != null)
            mCollider.Enabled = true;
        mCollider = null;
    }

    public override void Uninit()
    {
        OnModelRemoved([]);
        base.Uninit();
    }
}
