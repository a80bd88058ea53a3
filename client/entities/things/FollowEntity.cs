using System.Numerics;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>Something that somebody wears and that follows him. Its place beside him doesn't turn with him.</summary>
public sealed class FollowEntity(SceneManager scene) : BaseEntity(scene)
{
    /// <summary>Frames between two looks at where its master is.</summary>
    private const int FOLLOW_DELAY = 10;
    /// <summary>Who has fallen further behind is put there.</summary>
    private const float FARTHEST = 8;
    /// <summary>No matter for a turn that happens at once.</summary>
    private const float TURN_SPEED = 5;

    private FollowData mFollowData = null!;
    private MagicalConfig? mItem;
    private int mFollowCount = FOLLOW_DELAY;
    /// <summary>Its master may go so far before it follows.</summary>
    private float mFollowDistance;
    /// <summary>Its place, as seen from its master.</summary>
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
        bool isGuard = mItem.showType == MagicType.GUARD, isBeside = isGuard || mItem.showType == MagicType.DEFENSE;
        float distance = ConfigHelper.GetParamConfig()?.GetFloat(isGuard ? "guardFollow" : "followDis") ?? 0;
        mFlowDevPos = distance * (isBeside ? Vector3.UnitX : Vector3.UnitZ);
        mFollowDistance = isBeside ? distance : 0;
    }

    /// <summary>Nothing hangs in the air beside who isn't seen.</summary>
    public override void UpdateVisible(bool visible) =>
        base.UpdateVisible(visible && scene.GetObjectById<BaseEntity>(mFollowData.belongID) is { isActive: true });

    protected override void UpdateOutLook(OutLookData outlook)
    {
        base.UpdateOutLook(outlook);
        PlayMotion(EntityUtil.GetMotion(State.STAND)?.FirstOrDefault(), true);
    }

    public override void Loop()
    {
        base.Loop();
        if (Companion.AppearWithMaster(mFollowData, scene) is not { } master)
            return;
        if (mFollowCount-- >= 0)
            return;
        mFollowCount = FOLLOW_DELAY;
        FollowMaster(master);
    }

    /// <summary>While he stands it comes slowly to rest.</summary>
    private void FollowMaster(FightData master)
    {
        Vector3 place = master.coreData.position + mFlowDevPos;
        float distance = Vector3.Distance(position, place);
        bool isStanding = master.stateData.state == State.STAND;
        if (distance > FARTHEST)
            BePut(place);
        if (mItem is null || distance is 0 or > FARTHEST || distance < mFollowDistance && !isStanding)
            return;
        FaceToPoint(place, false, TURN_SPEED);
        float speed = master.propertyData.GetFloatProp(PropDefine.speed, true);
        if (speed <= 0)
            // The server has stopped him.
            BePut(place);
        else if (isStanding)
            OnTweenPos(place, 2 * distance / speed, EaseType.OutQuad, 0);
        else
            OnTweenPos(place, distance / speed, EaseType.Linear, 0);
    }

    /// <summary>A way that it is still on would take it back.</summary>
    private void BePut(Vector3 place)
    {
        StopMoveTween();
        SetPosition(place);
    }

    protected override void UpdateShadow() { }

    public override void Uninit()
    {
        base.Uninit();
        mFollowData = null!;
        mFollowCount = FOLLOW_DELAY;
    }
}
