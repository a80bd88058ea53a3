using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>
/// Something that a skill sends on its way. It strikes for whoever sent it, and is gone when he is. Where the server
/// decides, it is only something to look at.
/// </summary>
public class BulletEntity(SceneManager scene) : FightEntity(scene)
{
    protected BulletConfig? mBulletConfig;
    private BulletCoreData mBulletCoreData = null!;
    private double mStartTime;
    private bool mIsRemoved;
    /// <summary>Where the last frame left it.</summary>
    private Vector3 mLastPlace;

    protected int mBulletId => (int)mBulletCoreData.configID;
    protected sealed override long effectOwner => mBulletCoreData.belongID;

    /// <summary>Where it flies, the ground doesn't matter. It has moved when its boxes look for somebody.</summary>
    protected override void InitComponent()
    {
        var track = new KxTrack();
        track.SetLimitToMesh(PathType.Linear, x: false, y: false, z: false, isYLimitToMeshUp: false);
        AddComponents(
            new KxAttack(), new KxListener(), new KxAudio(), track, new KxAnimation(), new KxEffect(), new BulletModel());
    }

    protected override void GenEntityConfig()
    {
        mBulletCoreData = (BulletCoreData)mEntityData.coreData;
        mBulletConfig = ConfigHelper.GetConfig<BulletConfig>(ResourceDefine.BulletCfg, mBulletId);
        mSkillConfig = GetSkillConfig(mBulletCoreData.skillID);
        if (mBulletConfig is null)
            LogHelper.Error($"BulletEntity:: can't find bullet in bullet.txt !!! bulletID = {mBulletId}");
        else if (mSkillConfig is null)
            LogHelper.Error($"BulletEntity:: can't find skill in config !!! skillID = {mBulletCoreData.skillID}");
        // Bullets and their models have the same numbers.
        if (mBulletConfig is null || mSkillConfig is null)
            RemoveSelf();
        else
            mConfigData = new EntityConfig { modelId = mBulletId };
    }

    public override void Init()
    {
        mStartTime = Time.ExactNow;
        base.Init();
    }

    public override void Loop()
    {
        if (mIsRemoved)
            return;
        mLastPlace = position;
        base.Loop();
        CheckDurationEnd();
    }

    private void CheckDurationEnd()
    {
        if (mIsRemoved)
            return;
        if (GetFightData() is null)
            RemoveSelf();
        else if (Time.ExactNow - mStartTime > mBulletConfig!.duration)
        {
            AddBullet(mBulletConfig.durationEndBulletId);
            RemoveSelf();
        }
    }

    // Its way.

    protected override void OnModelObjectChanged(object?[] args)
    {
        base.OnModelObjectChanged(args);
        GoTrack(mBulletConfig!.pathData, null);
        EntityData? owner = scene.GetEntityData(mBulletCoreData.belongID);
        if (owner is not null)
            mEntityData.isInHide = !IsSeen(owner);
        if (owner is not null && mBulletConfig.pathType == PathType.Follow)
        {
            UpdateTargetPos(owner.GetPosData());
            Watch(owner.GetPosData(), UpdateTargetPos);
        }
        EntityUtil.AddBulletKey(mModelConfig, mBulletConfig, mAnimation);
    }

    private bool IsSeen(EntityData owner) => !owner.isInHide &&
        (entityType == EntityType.HeroBullet || owner.isShowEffect && scene.CanShowEffect());

    private void UpdateTargetPos(KxData data)
    {
        if (data is PosData place)
            SetPosition(place.GetPos());
    }

    // Its blows.

    /// <summary>However long a frame takes, it flies through nobody.</summary>
    protected override Vector3 mPassed => position - mLastPlace;

    public override FightData? GetFightData() => scene.GetEntityData(mBulletCoreData.belongID) as FightData;

    protected override void OnMotionKey(long type, int index)
    {
        if (mBulletConfig is not { } bullet || mFightData is not { } data)
            return;
        switch ((KeyFrameType)type)
        {
            case KeyFrameType.CHECK_BOX:
                if (data.IsSingleMode() && GetEntry(bullet.checkBox, index) is { } box)
                {
                    ActiveCheckBox(box, index, bullet.isCheckOneTime);
                    FindTargets(box);
                    OnCheckBox(box, index);
                }
                break;
            case KeyFrameType.HIT_BOX:
                if (data.IsSingleMode() && GetEntry(bullet.hitBox, index) is { } hitBox)
                    ActiveAttackBox(hitBox);
                break;
            default:
                StirPicture((KeyFrameType)type, index, bullet.screenVibration, bullet.flickWhite, bullet.radialBlur);
                break;
        }
    }

    protected AoiSkillData FindTargets(CheckBoxStruct box)
    {
        AoiSkillData record = mFightData!.aoiSkillData;
        GenTargetList(record, box);
        mFightData.skillHandler.skillData = record;
        return record;
    }

    protected override void GenTargetList(AoiSkillData record, CheckBoxStruct box)
    {
        base.GenTargetList(record, box);
        record.bullet = mBulletId;
        record.skillLvl = mBulletCoreData.skillLvl;
    }

    /// <summary>It may end with this blow, and its sounds with it.</summary>
    protected override void SoundBlow(FightData target, int soundId) =>
        scene.GetObjectById<BaseEntity>(target.id)?.PlayAudio(soundId);

    protected override void OnAttack(HitBoxStruct hitBox)
    {
        if (mIsRemoved)
            return;
        if (mBulletConfig!.isRemoveOnHitTarget)
            RemoveSelf();
        AddBullet(mBulletConfig.hitTargetBulletId);
    }

    protected override void OnBehit(KxData data) { }
    protected override void UpdateShadow() { }

    /// <summary>Another one goes on from here, for the same owner and skill.</summary>
    /// <param name="bulletId">0 for none.</param>
    private void AddBullet(int bulletId)
    {
        if (bulletId == 0)
            return;
        var core = new BulletCoreData();
        mBulletCoreData.Copy(core);
        core.configID = bulletId;
        mEntityData.createHandler.AddCreateData(core);
        // Whoever is new counts as the client's at first.
        core.mode = mode;
    }

    private void RemoveSelf()
    {
        SetActive(false);
        mIsRemoved = true;
        // In a long frame more of its boxes may be due.
        mAnimation.SetKeyData(null);
        mEntityData.delHandler.AddDelData(id);
    }

    public override void Uninit()
    {
        base.Uninit();
        mBulletConfig = null;
        mIsRemoved = false;
    }
}
