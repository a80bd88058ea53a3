using System.Numerics;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>
/// The player's own hero. He goes where the joystick points and the player taps, and tells the server what he does. What
/// his blows do to others and theirs to him, the server decides, unless the client simulates him.
/// </summary>
public sealed partial class HeroEntity(SceneManager scene) : PlayerEntity(scene)
{
    /// <summary>None when his data is that of another kind.</summary>
    private HeroData? mHeroData;

    /// <summary>Always, so that he never rests.</summary>
    public override bool inView { get => true; set { } }

    protected override bool CanShowSkillEffect() => true;
    protected override bool IsMovedByServer => false;

    protected override void GenEntityConfig()
    {
        mHeroData = mEntityData as HeroData;
        base.GenEntityConfig();
    }

    public override void Init()
    {
        base.Init();
        mPlayerModel.SetAlwaysEffect();
        if (mHeroData is { } hero)
            Watch(hero.stickData, OnHeroStickChange);
        Watch(mPlayerData.coreProp.GetProp(PropDefine.speed)!, OnSpeedTold);
        Watch(mPlayerData.changeProp.GetProp(PropDefine.speed)!, OnSpeedTold);
        mPlayerData.coreProp.SetProp(PropDefine.isFobidSprint, false);
        mPlayerData.coreProp.SetProp(PropDefine.hideState, false);
        events.Listen(ComEvent.ATTACK_TRIGGER_ACTION, OnTriggerAction);
        mPlayerData.outlook.materialId = 1;
    }

    public override void Uninit()
    {
        mHeroData?.UpdateFeaturesList();
        base.Uninit();
        mHeroData = null;
        mBoosted = null;
        mRunAudioID = mRideSoundId = 0;
    }

    // Looks. He is found behind walls, and carries a lantern.

    protected override void OnModelObjectChanged(object?[] args)
    {
        base.OnModelObjectChanged(args);
        scene.AddHeroPointLight(mModel.modelObject);
        SetMaterialEffectXray();
        AppearAnew();
        // His steps were heard on the last body.
        mRunAudioID = 0;
        UpdateRunAudio();
        // Whoever held the stick before there was somebody to go sees him go now.
        mHeroData?.WalkOn();
    }

    protected override void OnRenderChanged(long value)
    {
        SetMaterialEffectXray();
        base.OnRenderChanged(value);
    }

    private void SetMaterialEffectXray() => mMaterial!.ShowThroughWalls(true);

    /// <summary>The player sees his own soul.</summary>
    protected override bool IsFaded => base.IsFaded || mPlayerData.IsSoulState();

    // Blows that he takes.

    protected override void OnBehit(KxData data)
    {
        if (data is BeHitBoxData { isShowDamage: true, isBlock: true } hit)
            mPlayerData.damage.Trigger(DamageType.BLOCK, hit.hitId, -1, false);
        base.OnBehit(data);
    }

    /// <summary>The server tells of his life.</summary>
    protected override void OnGotDamage(long hitId, int hurt, HitBoxStruct? hitBox)
    {
        if (!mIsNetwork)
        {
            base.OnGotDamage(hitId, hurt, hitBox);
            return;
        }
        ShowBlow(hitId, hitBox);
        if (mPlayerData.coreData.behitBox.isShowDamage)
            mPlayerData.damage.Trigger(DamageType.HERO_HURT, hitId, hurt, false);
    }

    // Jumps and other ways that the server has to know of.

    /// <summary>Nobody begins one on his way to another place. Who is in the air already comes down.</summary>
    protected override void OnJumpIDChange(KxData data)
    {
        int jump = mPlayerData.coreProp.GetIntProp(PropDefine.jumpId, true);
        if (jump > 0 && GlobalContext.flowManager != null && GlobalContext.flowManager.isRunning)
        {
            LogHelper.Warning("hero is tryScene ing................");
            return;
        }
        base.OnJumpIDChange(data);
        if (mIsNetwork && jump > 0)
            ProtoHelper.SendJumpData(jump);
    }

    protected override void SetEntityJumpPart(int part)
    {
        if (mHeroData is { } hero)
            hero.jumpPartData.part = part;
    }

    protected override Vector3 OnUpdateMotionOffset(Vector3 offset, float duration)
    {
        const float CHECK_DISTANCE = 0.5f;
        Vector3 end = base.OnUpdateMotionOffset(offset, duration);
        if (!mIsNetwork)
            return end;
        if (!CommonHelper.CanReach(position, end, CHECK_DISTANCE, out _))
            end = position;
        ProtoHelper.SendMotionMoveData(end);
        return end;
    }

    /// <summary>The server puts him there, and the scripts let him go again.</summary>
    public override void Transmit(int type, Vector3 scenePos)
    {
        if (!mIsNetwork)
        {
            base.Transmit(type, scenePos);
            return;
        }
        StopAttack();
        if (mHeroData is { } hero)
            hero.isLocked = true;
        if (mMoveData.moveType == MoveType.DIR)
            StopMove();
        ProtoHelper.SendTransmitData(type, scenePos);
    }
}
