using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>
/// A bullet: a moving object that a skill creates. It hits targets on behalf of its owner, the fighter who used the
/// skill, and disappears together with the owner. If the server computes the hits, the bullet is shown but doesn't hit
/// anything itself.
/// </summary>
public class BulletEntity(SceneManager scene) : FightEntity(scene)
{
    protected BulletConfig? mBulletConfig;
    private BulletCoreData mBulletCoreData = null!;
    private double mStartTime;
    private bool mIsRemoved;
    /// <summary>The position in the last frame.</summary>
    private Vector3 mLastPosition;

    protected int mBulletId => (int)mBulletCoreData.configID;
    protected sealed override long effectOwnerId => mBulletCoreData.belongID;

    /// <summary>
    /// Adds the components. The track, which moves the bullet, isn't limited to the navigation mesh. It comes before
    /// the animation, so that the bullet has already moved when its key frames look for targets.
    /// </summary>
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
        if (mBulletConfig is null || mSkillConfig is null)
        {
            RemoveSelf();
            return;
        }
        // The ID of a bullet is also the ID of its model.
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
        mLastPosition = position;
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
            CreateNextBullet(mBulletConfig.durationEndBulletId);
            RemoveSelf();
        }
    }

    // Movement.

    protected override void OnModelObjectChanged(object?[] args)
    {
        base.OnModelObjectChanged(args);
        GoTrack(mBulletConfig!.pathData, onEnd: null);
        if (scene.GetEntityData(mBulletCoreData.belongID) is { } owner)
        {
            mEntityData.isInHide = !IsVisibleWith(owner);
            if (mBulletConfig.pathType == PathType.Follow)
            {
                UpdateTargetPos(owner.GetPosData());
                Watch(owner.GetPosData(), UpdateTargetPos);
            }
        }
        EntityUtil.AddBulletKey(mModelConfig, mBulletConfig, mAnimation);
    }

    /// <summary>
    /// Returns whether the bullet is visible. The hero's bullets are always visible together with the hero.
    /// </summary>
    private bool IsVisibleWith(EntityData owner)
    {
        if (owner.isInHide)
            return false;
        return entityType == EntityType.HeroBullet || (owner.isShowEffect && scene.CanShowEffect());
    }

    /// <summary>Places a bullet that follows its owner at the owner's new position.</summary>
    private void UpdateTargetPos(KxData data)
    {
        if (data is PosData target)
            SetPosition(target.GetPos());
    }

    // Hits.

    /// <summary>
    /// The movement since the last frame. Targets along all of it are hit, so that a fast bullet doesn't miss any.
    /// </summary>
    protected override Vector3 mFrameMovement => position - mLastPosition;

    /// <summary>Returns the data of the bullet's owner, who is the attacker.</summary>
    public override FightData? GetFightData() => scene.GetEntityData(mBulletCoreData.belongID) as FightData;

    protected override void OnMotionKey(long type, int index)
    {
        if (mBulletConfig is not { } bullet || mFightData is not { } data)
            return;
        switch ((KeyFrameType)type)
        {
            // At a check box, the bullet finds its targets. At a hit box, they take their damage. If the server controls
            // the bullet, the server does both.
            case KeyFrameType.CHECK_BOX:
                if (data.IsSingleMode() && GetKeyFrameEntry(bullet.checkBox, index) is { } box)
                {
                    ActiveCheckBox(box, index, bullet.isCheckOneTime);
                    FindTargets(box);
                    OnCheckBox(box, index);
                }
                break;
            case KeyFrameType.HIT_BOX:
                if (data.IsSingleMode() && GetKeyFrameEntry(bullet.hitBox, index) is { } hitBox)
                    ActiveAttackBox(hitBox);
                break;
            default:
                PlayScreenEffect((KeyFrameType)type, index, bullet.screenVibration, bullet.flickWhite, bullet.radialBlur);
                break;
        }
    }

    /// <summary>Finds the targets inside the box and stores them in the bullet's data.</summary>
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

    /// <summary>
    /// Plays the sound of a hit at the target. The bullet may disappear with this hit, and its own sounds would end
    /// then.
    /// </summary>
    protected override void PlayHitSound(FightData target, int soundId) =>
        scene.GetObjectById<BaseEntity>(target.id)?.PlayAudio(soundId);

    protected override void OnAttack(HitBoxStruct hitBox)
    {
        if (mIsRemoved)
            return;
        if (mBulletConfig!.isRemoveOnHitTarget)
            RemoveSelf();
        CreateNextBullet(mBulletConfig.hitTargetBulletId);
    }

    protected override void OnBehit(KxData data) { }
    protected override void UpdateShadow() { }

    /// <summary>Creates another bullet at this position, for the same owner and skill.</summary>
    /// <param name="bulletId">The ID of the new bullet, or 0 to create none.</param>
    private void CreateNextBullet(int bulletId)
    {
        if (bulletId == 0)
            return;
        var core = new BulletCoreData();
        mBulletCoreData.Copy(core);
        core.configID = bulletId;
        mEntityData.createHandler.AddCreateData(core);
        // The mode must be set after AddCreateData, which marks every new entity as simulated by the client.
        core.mode = mode;
    }

    private void RemoveSelf()
    {
        SetActive(false);
        mIsRemoved = true;
        // Remove the key frames. After a long frame, several of them may be due, and the remaining ones must have no
        // effect.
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
