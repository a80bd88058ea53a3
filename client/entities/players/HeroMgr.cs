using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// Tells the server where the hero goes and whom his skills hit, and takes back what it refuses. Who plays alone tells
/// nobody, but the scripts hear the same of him.
/// </summary>
public sealed class HeroMgr(SceneManager scene) : BaseMgr(scene, nameof(HeroMgr))
{
    /// <summary>Real seconds between two reports of a way.</summary>
    private const float MOVE_SEND_INTERVAL = 0.2f;
    /// <summary>Real seconds after which who hasn't moved has come to rest, and metres and degrees that are worth a word then.</summary>
    private const float REST_TIME = 0.3f;
    private const float REST_DISTANCE = 0.1f;
    private const float REST_TURN = 5;
    /// <summary>Seconds in which a refused skill can't be used again.</summary>
    private const float REFUSED_CD = 1;

    private readonly SceneManager mScene = scene;
    /// <summary>By the seeds of the requests that the server hasn't answered.</summary>
    private readonly Dictionary<int, int> mUseSkill = [];
    private HeroEntity? mHero;
    private HeroData? mHeroData;
    /// <summary>Where he goes; zero when he stands.</summary>
    private Vector3 mCurFace;
    private Vector3 mPreSendFaceDir;
    /// <summary>A skill led him a moment ago.</summary>
    private bool mWasLed;
    private double mAsynTime;
    /// <summary>
    /// Where he was and looked when the server heard of him last, unless it can only guess; and where he does since when.
    /// </summary>
    private (Vector3 Place, Vector3 Forward)? mTold;
    private (Vector3 Place, Vector3 Forward) mRest;
    private double mRestTime;
    /// <summary>Whether he rode at his last rest. Blows and orders that the server refuses throw him off, too.</summary>
    private bool mToldRide;
    private bool isClick;
    private bool mIsStickFree = true;
    /// <summary>He walks to a place, and still turns to the first corner of his way.</summary>
    private bool isTurnAround;

    private static bool IsOnline => GlobalConstant.IS_NETWORK && GlobalContext.networkManager != null &&
        GlobalContext.networkManager.IsConnected();

    public override void OnInit()
    {
        sceneEvents.Listen(MgrEvent.OnHeroCreate, OnHeroCreate);
        sceneEvents.Listen(MgrEvent.OnSkillLock, OnSkillLock);
        ProtoHelper.RegProto("skill", OnUseSkillResponse);
        ProtoHelper.RegProto("sprint", OnSprintResponse);
        ProtoHelper.RegProto("transmit", OnTransmitResponse);
        ProtoHelper.RegProto("setVeteranMode", OnSetVeteranMode);
    }

    public override void OnUninit() => Clear();

    /// <summary>Each scene begins with the question who computes its fights.</summary>
    public override void OnBefore()
    {
        Clear();
        if (ConfigHelper.GetParamConfig()?.GetBool("isOldAsynFight") ?? false)
            mScene.oldAsynMode = true;
        else if (IsOnline)
            ProtoHelper.ChangeFightAsynMode(false);
    }

    public override void OnLoop()
    {
        if (isClick && mHeroData is { } data && mHero is { } hero)
            FollowWay(data.clickData, hero);
        TickSendMove(false);
        TellRest();
        if (GlobalConstant.IS_CHECK_FIGHT)
            EntityUtil.TickToCheckDamage(mScene);
    }

    private void FollowWay(ClickData way, HeroEntity hero)
    {
        if (way.type != 0)
            mCurFace = Vector3.Zero;
        else if (!isTurnAround || MathHelper.Vector3Equal(mCurFace, hero.forward))
        {
            isTurnAround = false;
            mCurFace = hero.forward;
        }
    }

    private void Clear()
    {
        if (mHeroData is { } data)
        {
            data.clickData.UnBind(OnHeroClickChange);
            data.stickData.UnBind(OnHeroStickChange);
            data.aoiSkillData.UnBind(OnHeroUseSkill);
            data.cosPlayData.UnBind(OnHeroCosPlayChange);
            data.jumpPartData.UnBind(OnHeroJumpInPart);
        }
        mHero = null;
        mHeroData = null;
        mIsStickFree = true;
        mUseSkill.Clear();
    }

    private void OnHeroCreate(long id)
    {
        if (mHeroData is null)
        {
            mHeroData = mScene.GetHeroData();
            if (mHeroData is not { } data)
                return;
            data.clickData.Bind(OnHeroClickChange);
            data.stickData.Bind(OnHeroStickChange);
            data.aoiSkillData.Bind(OnHeroUseSkill);
            data.cosPlayData.Bind(OnHeroCosPlayChange);
            data.jumpPartData.Bind(OnHeroJumpInPart);
            OnHeroCosPlayChange(data.cosPlayData);
        }
        mHero ??= mScene.GetObjectById<HeroEntity>(mHeroData.id);
    }

    private void OnSkillLock(long enable)
    {
        if (mHeroData is { } data)
            data.isSkillLock = enable == 1;
    }

    // His way.

    private void OnHeroStickChange(KxData data)
    {
        if (data is not StickData stick)
            return;
        // One that tells again and again that nobody touches it ends no way to a place.
        bool isFree = Vectors.AreSame(stick.value, Vector3.Zero);
        if (isFree && mIsStickFree)
            return;
        mIsStickFree = isFree;
        isClick = false;
        mScene.SendEvent(MgrEvent.OnTouchStop, []);
        mCurFace = Vectors.Unit(stick.value);
        if (Vectors.AreSame(mCurFace, Vector3.Zero))
            TickSendMove(true);
    }

    private void OnHeroClickChange(KxData data)
    {
        if (data is not ClickData way)
            return;
        isClick = true;
        if (way.type == 1)
        {
            mScene.SendEvent(MgrEvent.OnTouchStop, []);
            mScene.SendEvent(MgrEvent.OnHeroMoveEnd, []);
            mCurFace = way.targetPos = Vector3.Zero;
            TickSendMove(true);
        }
        else if (way.path is [_, var corner, ..] && mHeroData is { } hero)
        {
            mCurFace = Vectors.Unit(corner - hero.coreData.position);
            isTurnAround = true;
        }
        else if (mHero is { } entity)
        {
            mCurFace = entity.forward;
            isTurnAround = false;
        }
    }

    /// <summary>Tells the server where he will be when it hears of him next. A stop is told once.</summary>
    private void TickSendMove(bool force)
    {
        if (mHero is not { } hero || mHeroData is not { } data || data.IsSingleMode())
            return;
        bool isLed = data.aoiSkillData.canMove != 0, isLetGo = mWasLed && !isLed;
        // Others hear first of the skill, and then where it leads him.
        if (isLed && !mWasLed)
            mAsynTime = Time.RealNow;
        mWasLed = isLed;
        if (!isLed && !isLetGo && data.stateData.state != State.RUN)
            return;
        if (data.isDead && !data.IsSoulState())
        {
            mPreSendFaceDir = Vector3.Zero;
            return;
        }
        // Who is let go may run on by himself.
        bool isOwnWay = !isLetGo || hero.GetBoolValue(ParamConst.B_MOVE);
        (Vector3 way, float speed) = isLed
            ? (data.moveHandler.GetWay(hero.forward), data.moveHandler.moveSpeed)
            : (isOwnWay ? mCurFace : Vector3.Zero, Math.Max(0, data.propertyData.GetFloatProp(PropDefine.speed, true)));
        bool isStanding = MathHelper.Vector3Equal(way, Vector3.Zero);
        if (!force && !isLetGo && Time.RealNow - mAsynTime < MOVE_SEND_INTERVAL ||
            isStanding && MathHelper.Vector3Equal(mPreSendFaceDir, Vector3.Zero))
            return;
        Vector3 place = hero.position;
        if (isStanding)
            ProtoHelper.SendMoveData(place, place, speed, data.aoiSkillData.canMove, hero.forward);
        else
            ProtoHelper.SendMoveData(place, NavMesh.Slide(place, place + way * (MOVE_SEND_INTERVAL * speed), NavMesh.ALL_AREAS),
                speed, data.aoiSkillData.canMove);
        mTold = (place, hero.forward);
        mPreSendFaceDir = way;
        mAsynTime = Time.RealNow;
    }

    /// <summary>
    /// A moment after he has come to rest, by whatever way, the server hears of it, unless it knows: a roll, a throw or a turn may
    /// have ended elsewhere than there.
    /// </summary>
    private void TellRest()
    {
        if (mHero is not { } hero || mHeroData is not { isLocked: false, isDead: false } data || data.IsSingleMode() || !IsOnline ||
            hero.GetCurState() is not (State.STAND or State.SHOW or State.EMOJI or State.MEDITATION) || hero.IsPassenger ||
            !IsSame(mRest, hero))
        {
            mRestTime = Time.RealNow;
            mRest = mHero is { } moving ? (moving.position, moving.forward) : default;
            // How a roll, a blow or a throw ended, the server can only guess.
            if (mHero is { } busy && busy.GetCurState() is not (State.STAND or State.SHOW or State.EMOJI or State.MEDITATION or State.RUN))
                mTold = null;
            return;
        }
        if (Time.RealNow - mRestTime < REST_TIME || mTold is { } told && IsSame(told, hero) && mToldRide == data.isRide)
            return;
        mTold = mRest;
        mToldRide = data.isRide;
        ProtoHelper.SendMoveData(hero.position, hero.position, data.propertyData.GetFloatProp(PropDefine.speed, true), 0,
            hero.forward, isOnFoot: !data.isRide);
    }

    private static bool IsSame((Vector3 Place, Vector3 Forward) known, HeroEntity hero) =>
        Vector3.Distance(known.Place, hero.position) < REST_DISTANCE && Angles.Between(known.Forward, hero.forward) < REST_TURN;

    // His skills.

    private void OnHeroUseSkill(KxData data)
    {
        if (data is not AoiSkillData skill || mHeroData is not { isLocked: false } hero || hero.IsSingleMode())
            return;
        ProtoHelper.SendAttackData(skill);
        if (skill.step == 1)
            mAsynTime = 0;
        mUseSkill.TryAdd(skill.seed, skill.skillID);
        EntityUtil.LogSkill(" [ hero ] send skill ", skill);
    }

    private void OnUseSkillResponse(KxProto reply)
    {
        if (reply.originObj?["time"] is not { } time)
            return;
        int seed = time.AsInt(), bullet = 0;
        if (!mUseSkill.Remove(seed, out int skill))
        {
            bullet = EntityUtil.GetBullet(seed);
            EntityUtil.RemoveBullet(seed);
        }
        if (reply.IsSuccess() || mHeroData is not { } hero)
            return;
        if (skill > 0)
        {
            hero.skillCDData.SetCD(skill, REFUSED_CD);
            hero.skillHandler.StopAttack();
        }
        else if (bullet > 0)
            RemoveBullets(hero, bullet);
    }

    private void RemoveBullets(HeroData hero, int bullet)
    {
        foreach (long around in hero.GetPosData().GetAroundList(0))
            if (mScene.GetEntityData(around) is BulletData { coreData.etype: EntityType.HeroBullet } data &&
                data.aoiSkillData.bullet == bullet)
                hero.delHandler.AddDelData(around);
    }

    private void OnSprintResponse(KxProto reply)
    {
        if (!reply.IsSuccess() && mHero is { } hero && reply.originObj?["pos"] is { } place)
            hero.position = ProtoHelper.ToVector3(place);
    }

    /// <summary>He waits to be put there. Whoever is refused stays, and can go.</summary>
    private void OnTransmitResponse(KxProto reply)
    {
        if (!reply.IsSuccess())
            mHeroData?.Unlock();
    }

    private void OnSetVeteranMode(KxProto reply)
    {
        if (reply.IsSuccess() && reply.originObj?["mode"] is { } mode)
            mScene.oldAsynMode = mode.AsBoolean();
    }

    // What the camera has to know.

    private void OnHeroCosPlayChange(KxData data)
    {
        if (data is not CosPlayData change)
            return;
        if (change.beforeID <= 0)
            mScene.SendEvent(MgrEvent.OnHeroCosplayRevert, []);
        else
            mScene.SendEvent(MgrEvent.OnHeroCosplay, change.monsterID);
    }

    private void OnHeroJumpInPart(KxData data)
    {
        if (data is JumpPartData jump)
            mScene.SendEvent(MgrEvent.OnChangeJumpCamera, jump.part + 1);
    }
}
