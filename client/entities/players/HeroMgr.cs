using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// Reports the hero's movement and skills to the server. If the server refuses an action, this class undoes it. In
/// offline play nothing is sent, but the scripts receive the same events.
/// </summary>
public sealed class HeroMgr(SceneManager scene) : BaseMgr(scene, nameof(HeroMgr))
{
    /// <summary>Real seconds between two reports of a movement.</summary>
    private const float MOVE_SEND_INTERVAL = 0.2f;
    /// <summary>The hero is at rest when it hasn't moved for this many real seconds.</summary>
    private const float REST_TIME = 0.3f;
    /// <summary>If the hero moves less than this, in metres, it is still at rest.</summary>
    private const float REST_DISTANCE = 0.1f;
    /// <summary>If the hero turns by less than this, in degrees, it is still at rest.</summary>
    private const float REST_TURN = 5;
    /// <summary>Seconds in which a refused skill can't be used again.</summary>
    private const float REFUSED_CD = 1;

    private readonly SceneManager mScene = scene;
    /// <summary>The IDs of the skills that the server hasn't answered yet, by the seeds of their requests.</summary>
    private readonly Dictionary<int, int> mUseSkill = [];
    private HeroEntity? mHero;
    private HeroData? mHeroData;
    /// <summary>The direction in which the hero is moving, or zero if it stands.</summary>
    private Vector3 mCurFace;
    /// <summary>The direction of the movement that was reported last, or zero for a stop.</summary>
    private Vector3 mPreSendFaceDir;
    /// <summary>True if a skill was moving the hero in the last update.</summary>
    private bool mWasMovedBySkill;
    /// <summary>The real time of the last report of a movement.</summary>
    private double mAsynTime;
    /// <summary>
    /// The position and direction that were reported last. Null if the hero has rolled, attacked or been thrown since
    /// then, because the server can only guess where that has ended.
    /// </summary>
    private Pose? mReportedPose;
    /// <summary>The hero's position and direction since <see cref="mRestTime"/>.</summary>
    private Pose mCurrentPose;
    /// <summary>The real time since when the hero hasn't moved.</summary>
    private double mRestTime;
    /// <summary>
    /// True if the hero was riding when its rest was last reported. The server needs a new report if this has changed,
    /// because hits and refused orders can also make the hero dismount.
    /// </summary>
    private bool mReportedRiding;
    /// <summary>
    /// True if the hero's last movement was a walk to a point, even if that is over. False if the joystick moved it.
    /// </summary>
    private bool isClick;
    /// <summary>True if the player isn't using the joystick.</summary>
    private bool mIsStickReleased = true;
    /// <summary>True if the hero is walking to a point and is still turning to the first corner of its path.</summary>
    private bool isTurnAround;

    private readonly record struct Pose(Vector3 Position, Vector3 Forward);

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

    /// <summary>
    /// Called at the start of each scene. Requests that the server computes the fights, unless the table of parameters
    /// says that the client does.
    /// </summary>
    public override void OnBefore()
    {
        Clear();
        if (ConfigHelper.GetParamConfig()?.GetBool("isOldAsynFight") ?? false)
            mScene.oldAsynMode = true;
        else if (IsOnline)
            ProtoHelper.ChangeFightAsynMode(mode: false);
    }

    public override void OnLoop()
    {
        if (isClick && mHeroData is { } data && mHero is { } hero)
            UpdateWalkDirection(data.clickData, hero);
        TickSendMove(force: false);
        ReportStandingHero();
        if (GlobalConstant.IS_CHECK_FIGHT)
            EntityUtil.TickToCheckDamage(mScene);
    }

    /// <summary>Updates <see cref="mCurFace"/>, the direction of the movement, for a walk to a point.</summary>
    private void UpdateWalkDirection(ClickData walk, HeroEntity hero)
    {
        if (walk.type != ClickData.WALKING)
        {
            // The walk is over. Zero means that the hero stands.
            mCurFace = Vector3.Zero;
            return;
        }
        // At the start of a walk, the hero still has to turn to the first corner of its path. Until it faces that way,
        // mCurFace stays the direction to the corner.
        bool isStillTurning = isTurnAround && !MathHelper.Vector3Equal(mCurFace, hero.forward);
        if (isStillTurning)
            return;
        isTurnAround = false;
        mCurFace = hero.forward;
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
        mIsStickReleased = true;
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

    // The hero's movement.

    private void OnHeroStickChange(KxData data)
    {
        if (data is not StickData stick)
            return;
        // While the joystick isn't used, its data reports this value again and again. Only the first report may end a
        // walk to a point.
        bool isReleased = Vectors.AreClose(stick.value, Vector3.Zero);
        if (isReleased && mIsStickReleased)
            return;
        mIsStickReleased = isReleased;
        isClick = false;
        mScene.SendEvent(MgrEvent.OnTouchStop, []);
        mCurFace = Vectors.NormalizeOrZero(stick.value);
        if (Vectors.AreClose(mCurFace, Vector3.Zero))
            TickSendMove(force: true);
    }

    private void OnHeroClickChange(KxData data)
    {
        if (data is not ClickData walk)
            return;
        // A walk to a point has started or ended, so the joystick no longer decides the direction.
        isClick = true;
        if (walk.type == ClickData.ENDED)
        {
            mScene.SendEvent(MgrEvent.OnTouchStop, []);
            mScene.SendEvent(MgrEvent.OnHeroMoveEnd, []);
            mCurFace = Vector3.Zero;
            walk.targetPos = Vector3.Zero;
            TickSendMove(force: true);
        }
        // The path begins at the hero, so the second position is the first corner. The hero has to turn to it first.
        else if (walk.path is [_, var corner, ..] && mHeroData is { } hero)
        {
            mCurFace = Vectors.NormalizeOrZero(corner - hero.coreData.position);
            isTurnAround = true;
        }
        else if (mHero is { } entity)
        {
            mCurFace = entity.forward;
            isTurnAround = false;
        }
    }

    /// <summary>
    /// Reports the hero's movement to the server: the position now and the expected one at the next report. A stop is
    /// reported once.
    /// </summary>
    private void TickSendMove(bool force)
    {
        if (mHero is not { } hero || mHeroData is not { } data || data.IsSingleMode())
            return;
        // canMove is 1 while a skill moves the hero.
        bool isMovedBySkill = data.aoiSkillData.canMove != 0;
        bool hasSkillStoppedMoving = mWasMovedBySkill && !isMovedBySkill;
        // The skill must be sent before the movement that it causes, so the movement waits for the next interval.
        // OnHeroUseSkill ends this wait as soon as it has sent the skill.
        if (isMovedBySkill && !mWasMovedBySkill)
            mAsynTime = Time.RealNow;
        mWasMovedBySkill = isMovedBySkill;

        // There is nothing to report if the hero neither runs nor is moved by a skill.
        if (!isMovedBySkill && !hasSkillStoppedMoving && data.stateData.state != State.RUN)
            return;
        if (data.isDead && !data.IsSoulState())
        {
            mPreSendFaceDir = Vector3.Zero;
            return;
        }

        Vector3 direction;
        float speed;
        if (isMovedBySkill)
        {
            direction = data.moveHandler.GetMoveDirection(hero.forward);
            speed = data.moveHandler.moveSpeed;
        }
        else
        {
            // When a skill has stopped moving the hero, the hero may still be running by itself.
            bool isMovingByItself = !hasSkillStoppedMoving || hero.GetBoolValue(ParamConst.B_MOVE);
            direction = isMovingByItself ? mCurFace : Vector3.Zero;
            speed = Math.Max(0, data.propertyData.GetFloatProp(PropDefine.speed, withVariation: true));
        }

        // A direction of zero means that the hero stands. A stop is only reported once.
        bool isDue = force || hasSkillStoppedMoving || Time.RealNow - mAsynTime >= MOVE_SEND_INTERVAL;
        bool isStanding = MathHelper.Vector3Equal(direction, Vector3.Zero);
        bool isStopReported = MathHelper.Vector3Equal(mPreSendFaceDir, Vector3.Zero);
        if (isDue && !(isStanding && isStopReported))
            SendMovement(hero, direction, speed, data.aoiSkillData.canMove);
    }

    /// <param name="direction">The direction of the movement, or zero for a stop.</param>
    /// <param name="canMove">Whether the current skill moves the hero: 0 if it doesn't.</param>
    private void SendMovement(HeroEntity hero, Vector3 direction, float speed, int canMove)
    {
        Vector3 position = hero.position;
        if (MathHelper.Vector3Equal(direction, Vector3.Zero))
            ProtoHelper.SendMoveData(position, position, speed, canMove, hero.forward);
        else
        {
            Vector3 next = position + direction * (MOVE_SEND_INTERVAL * speed);
            ProtoHelper.SendMoveData(position, NavMesh.Slide(position, next, NavMesh.ALL_AREAS), speed, canMove);
        }
        mReportedPose = new(position, hero.forward);
        mPreSendFaceDir = direction;
        mAsynTime = Time.RealNow;
    }

    /// <summary>
    /// Reports the hero's position a moment after it has come to rest, if the server doesn't know it yet. A roll, throw
    /// or turn may have ended at another position on the server.
    /// </summary>
    private void ReportStandingHero()
    {
        if (mHero is not { } hero)
        {
            mRestTime = Time.RealNow;
            mCurrentPose = default;
            return;
        }
        if (mHeroData is not { } data || !IsResting(hero, data))
        {
            mRestTime = Time.RealNow;
            mCurrentPose = new(hero.position, hero.forward);
            // After a roll, an attack or a throw, the server can only guess where the hero is.
            if (!IsInRestState(hero) && !hero.IsStateOn(State.RUN))
                mReportedPose = null;
            return;
        }

        // Report a hero that has stood still for a moment, unless the server already knows its position.
        bool isKnown = mReportedPose is { } reported && IsSamePose(reported, hero) && mReportedRiding == data.isRide;
        if (Time.RealNow - mRestTime < REST_TIME || isKnown)
            return;
        mReportedPose = mCurrentPose;
        mReportedRiding = data.isRide;
        float speed = data.propertyData.GetFloatProp(PropDefine.speed, withVariation: true);
        ProtoHelper.SendMoveData(hero.position, hero.position, speed, skilling: 0, hero.forward, isOnFoot: !data.isRide);
    }

    /// <summary>
    /// Returns whether the hero hasn't moved since <see cref="mRestTime"/>, and whether its position must be reported at
    /// all.
    /// </summary>
    private bool IsResting(HeroEntity hero, HeroData data)
    {
        if (data.isLocked || data.isDead || data.IsSingleMode() || !IsOnline)
            return false;
        return IsInRestState(hero) && !hero.IsPassenger && IsSamePose(mCurrentPose, hero);
    }

    private static bool IsInRestState(HeroEntity hero) =>
        hero.GetCurState() is State.STAND or State.SHOW or State.EMOJI or State.MEDITATION;

    private static bool IsSamePose(Pose pose, HeroEntity hero) =>
        Vector3.Distance(pose.Position, hero.position) < REST_DISTANCE && Angles.GetAngle(pose.Forward, hero.forward) < REST_TURN;

    // The hero's skills.

    private void OnHeroUseSkill(KxData data)
    {
        if (data is not AoiSkillData skill || mHeroData is not { isLocked: false } hero || hero.IsSingleMode())
            return;
        ProtoHelper.SendAttackData(skill);
        // The next movement can be reported at once, without waiting for the end of the interval.
        if (skill.step == 1)
            mAsynTime = 0;
        mUseSkill.TryAdd(skill.seed, skill.skillID);
        EntityUtil.LogSkill(" [ hero ] send skill ", skill);
    }

    private void OnUseSkillResponse(KxProto reply)
    {
        if (reply.originObj?["time"] is not { } time)
            return;
        // The server sends the seed of the request back as "time". It belongs either to a skill or to a bullet.
        int seed = time.AsInt();
        int bullet = 0;
        bool isSkill = mUseSkill.Remove(seed, out int skill);
        if (!isSkill)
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

    /// <summary>Removes the hero's bullets of this kind.</summary>
    private void RemoveBullets(HeroData hero, int kind)
    {
        // A radius of 0 stands for the default radius.
        foreach (long id in hero.GetPosData().GetAroundList(radius: 0))
        {
            bool isSameKind = mScene.GetEntityData(id) is BulletData { coreData.etype: EntityType.HeroBullet } data &&
                data.aoiSkillData.bullet == kind;
            if (isSameKind)
                hero.delHandler.AddDelData(id);
        }
    }

    /// <summary>Moves the hero back if the server refuses a roll.</summary>
    private void OnSprintResponse(KxProto reply)
    {
        if (!reply.IsSuccess() && mHero is { } hero && reply.originObj?["pos"] is { } position)
            hero.position = ProtoHelper.ToVector3(position);
    }

    /// <summary>
    /// Unlocks the hero if the server refuses a teleport. If the server accepts it, the hero stays locked until it has
    /// arrived.
    /// </summary>
    private void OnTransmitResponse(KxProto reply)
    {
        if (!reply.IsSuccess())
            mHeroData?.UnlockMovement();
    }

    private void OnSetVeteranMode(KxProto reply)
    {
        if (reply.IsSuccess() && reply.originObj?["mode"] is { } mode)
            mScene.oldAsynMode = mode.AsBoolean();
    }

    // Events for the camera.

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
