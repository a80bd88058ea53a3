using System.Numerics;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>
/// The player's own hero. It goes where the joystick points or where the player taps, and reports its actions to the
/// server. The server decides the results of hits, unless this client simulates the hero.
/// </summary>
public sealed partial class HeroEntity(SceneManager scene) : PlayerEntity(scene)
{
    /// <summary>Null if the entity's data isn't that of a hero.</summary>
    private HeroData? mHeroData;

    /// <summary>Always true, so that the hero is always updated.</summary>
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
        Watch(mPlayerData.coreProp.GetProp(PropDefine.speed)!, OnNormalSpeedChange);
        Watch(mPlayerData.changeProp.GetProp(PropDefine.speed)!, OnNormalSpeedChange);
        mPlayerData.coreProp.SetProp(PropDefine.isFobidSprint, false);
        mPlayerData.coreProp.SetProp(PropDefine.hideState, false);
        events.Listen(ComEvent.ATTACK_TRIGGER_ACTION, OnTriggerAction);
        // Nothing reads this value, but its change is a change of the look, so the hero gets its model and clothes.
        mPlayerData.outlook.materialId = 1;
    }

    public override void Uninit()
    {
        mHeroData?.UpdateFeaturesList();
        base.Uninit();
        mHeroData = null;
        mBoostedSpeed = null;
        mRunAudioID = mRideSoundId = 0;
    }

    // The hero's look. The hero is visible behind walls and carries a light.

    protected override void OnModelObjectChanged(object?[] args)
    {
        base.OnModelObjectChanged(args);
        scene.AddHeroPointLight(mModel.modelObject);
        SetMaterialEffectXray();
        ReapplyAppearance();
        // The sound for running ended with the last model, so it has to start again.
        mRunAudioID = 0;
        UpdateRunAudio();
        // If the player was already holding the joystick before the model was loaded, the hero starts to walk now.
        mHeroData?.ResumeWalk();
    }

    protected override void OnRenderChanged(long value)
    {
        SetMaterialEffectXray();
        base.OnRenderChanged(value);
    }

    private void SetMaterialEffectXray() => mMaterial!.SetVisibleThroughWalls(true);

    /// <summary>
    /// The hero is also half transparent while it is a soul (dead, but moving around). Only its own player sees it
    /// then.
    /// </summary>
    protected override bool IsHalfTransparent => base.IsHalfTransparent || mPlayerData.IsSoulState();

    // Hits that the hero takes.

    protected override void OnBehit(KxData data)
    {
        if (data is BeHitBoxData { isShowDamage: true, isBlock: true } hit)
            mPlayerData.damage.Trigger(DamageType.BLOCK, hit.hitId, NO_DAMAGE, isShake: false);
        base.OnBehit(data);
    }

    /// <summary>Shows a hit. The server sends the hero's health separately.</summary>
    protected override void OnGotDamage(long attackerId, int hurt, HitBoxStruct? hitBox)
    {
        if (!mIsNetwork)
        {
            // This also reduces the health, because no server sends it.
            base.OnGotDamage(attackerId, hurt, hitBox);
            return;
        }
        ShowHit(attackerId, hitBox);
        if (mPlayerData.coreData.behitBox.isShowDamage)
            mPlayerData.damage.Trigger(DamageType.HERO_HURT, attackerId, hurt, isShake: false);
    }

    // Jumps and other movements that the server must know of.

    /// <summary>
    /// Starts or ends a jump. While the game is changing to another scene, no jump starts, but one can end.
    /// </summary>
    protected override void OnJumpIDChange(KxData data)
    {
        int jump = mPlayerData.coreProp.GetIntProp(PropDefine.jumpId, withVariation: true);
        // During a change of scene, the hero can't start to jump.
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

    /// <summary>
    /// Moves the hero along with its motion, and reports to the server where the movement ends. If the hero can't reach
    /// that point, its current position is reported.
    /// </summary>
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

    /// <summary>
    /// Requests a teleport from the server. The hero is locked until a script unlocks it after its arrival.
    /// </summary>
    public override void Transmit(int type, Vector3 scenePos)
    {
        if (!mIsNetwork)
        {
            base.Transmit(type, scenePos);
            return;
        }
        StopAttack();
        // The hero stays here until the server has answered.
        if (mHeroData is { } hero)
            hero.isLocked = true;
        if (mMoveData.moveType == MoveType.DIR)
            StopMove();
        ProtoHelper.SendTransmitData(type, scenePos);
    }
}
