using System.Numerics;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>
/// An object that belongs to an item and follows the item's owner, the player who wears it. Its place relative to the
/// owner stays the same when the owner turns.
/// </summary>
public sealed class FollowEntity(SceneManager scene) : BaseEntity(scene)
{
    /// <summary>Frames between two checks where the owner is.</summary>
    private const int FOLLOW_DELAY = 10;
    /// <summary>
    /// If the object is farther away from its place than this, in metres, it is placed there at once.
    /// </summary>
    private const float MAX_DISTANCE = 8;

    private FollowData mFollowData = null!;
    private MagicalConfig? mItem;
    /// <summary>Frames left until the next check where the owner is.</summary>
    private int mFollowCount = FOLLOW_DELAY;
    /// <summary>How far the owner can move away, in metres, before the object follows.</summary>
    private float mFollowDistance;
    /// <summary>The object's place, relative to its owner.</summary>
    private Vector3 mFlowDevPos;

    protected override void InitComponent() =>
        AddComponents(new KxAnimation(), new KxListener(), new KxModel(), new KxMaterial());

    protected override void GenEntityConfig()
    {
        mFollowData = (FollowData)mEntityData;
        mConfigData = new EntityConfig();
        int item = (int)mEntityData.coreData.configID;
        mItem = ConfigHelper.GetConfig<MagicalConfig>(ResourceDefine.MagicCfg, item);
        if (mItem is null)
        {
            LogHelper.Error("FollowEntity:GenEntityConfig() can't find id = " + item);
            return;
        }
        mConfigData.modelId = mItem.model1;
        bool isGuard = mItem.showType == MagicType.GUARD;
        bool isBeside = isGuard || mItem.showType == MagicType.DEFENSE;
        float distance = ConfigHelper.GetParamConfig()?.GetFloat(isGuard ? "guardFollow" : "followDis") ?? 0;
        // The offset has a fixed direction in the scene. It doesn't turn with the owner.
        mFlowDevPos = distance * (isBeside ? Vector3.UnitX : Vector3.UnitZ);
        mFollowDistance = isBeside ? distance : 0;
    }

    /// <summary>Shows the object only if its owner is visible.</summary>
    public override void UpdateVisible(bool visible) =>
        base.UpdateVisible(visible && scene.GetObjectById<BaseEntity>(mFollowData.belongID) is { isActive: true });

    protected override void UpdateOutLook(OutLookData outlook)
    {
        base.UpdateOutLook(outlook);
        PlayMotion(EntityUtil.GetMotion(State.STAND)?.FirstOrDefault(), isFix: true);
    }

    public override void Loop()
    {
        base.Loop();
        // The result is null if the object is hidden. It doesn't follow its owner then.
        FightData? owner = Companion.UpdateVisibilityAndGetOwner(mFollowData, scene);
        if (owner is null)
            return;
        // The object doesn't look for its owner in every frame.
        if (mFollowCount >= 0)
        {
            mFollowCount--;
            return;
        }
        mFollowCount = FOLLOW_DELAY;
        FollowMaster(owner);
    }

    /// <summary>Moves the object to its place. If the owner is standing, the object slows down on the way.</summary>
    private void FollowMaster(FightData owner)
    {
        Vector3 target = owner.coreData.position + mFlowDevPos;
        float distance = Vector3.Distance(position, target);
        if (distance > MAX_DISTANCE)
        {
            TeleportTo(target);
            return;
        }
        // While the owner moves, the object can be a little away from its place. When the owner stands, it goes there.
        bool isStanding = owner.stateData.state == State.STAND;
        bool isNearEnough = distance == 0 || (distance < mFollowDistance && !isStanding);
        if (mItem is null || isNearEnough)
            return;
        FaceToPoint(target);
        float speed = owner.propertyData.GetFloatProp(PropDefine.speed, withVariation: true);
        // Without a speed, the movement would never end. This happens if the server has stopped the owner.
        if (speed <= 0)
            TeleportTo(target);
        // This movement begins at the owner's speed and gets slower until it ends. So it takes twice the time.
        else if (isStanding)
            OnTweenPos(target, 2 * distance / speed, EaseType.OutQuad, dropTweenHeight: 0);
        else
            OnTweenPos(target, distance / speed, EaseType.Linear, dropTweenHeight: 0);
    }

    /// <summary>
    /// Places the object at once. A movement that is still running ends, because it would take the object back.
    /// </summary>
    private void TeleportTo(Vector3 target)
    {
        StopMoveTween();
        SetPosition(target);
    }

    protected override void UpdateShadow() { }

    public override void Uninit()
    {
        base.Uninit();
        mFollowData = null!;
        mFollowCount = FOLLOW_DELAY;
    }
}
