using Engine;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <summary>
/// The state of a standing entity. From time to time the entity plays a show motion (a short idle animation), unless it
/// is riding or fighting. Players near an NPC don't play show motions, because they may be talking to the NPC.
/// </summary>
public sealed class IdleState() : EntityState(State.STAND)
{
    private const int ALWAYS = 100;
    private const int NEVER = -1;
    /// <summary>
    /// If an NPC is within this distance of a player, in metres, they may be talking to each other. The distance is a
    /// little longer than necessary.
    /// </summary>
    private const float TALK_DISTANCE = 3;

    /// <summary>
    /// The time when the entity began to stand, or when it last decided whether to play a show motion.
    /// </summary>
    private double mStandTime;
    /// <summary>Seconds until the entity decides again whether to play a show motion.</summary>
    private float mShowInterval = 10;
    /// <summary>The chance of a show motion in percent. Never if it is 0 or less.</summary>
    private int mShowPro = NEVER;

    /// <summary>
    /// Chooses the interval and the chance of show motions. An entity that gets this state machine from the pool keeps
    /// both values.
    /// </summary>
    public override void Init(StateMachine fsm)
    {
        if (GetData(fsm) is not { config: { } config })
            return;
        // How many seconds pass between two decisions for or against a show motion, and the chance of one in percent.
        (mShowInterval, mShowPro) = config switch
        {
            MonsterConfig monster => (RandomHelper.RandomFloat(max: 8, min: 5), monster.showProbability),
            NpcConfig npc => (RandomHelper.RandomFloat(max: 8, min: 5), npc.showProbability),
            PetConfig pet => (RandomHelper.RandomFloat(max: 8, min: 5), pet.showProbability),
            PlayerConfig => (RandomHelper.RandomFloat(max: 12, min: 6), ALWAYS),
            _ => (mShowInterval, mShowPro),
        };
    }

    public override void EnterState(StateMachine fsm)
    {
        mStandTime = Time.ExactNow;
        fsm.SetParamValue(ParamConst.B_LOCK_MOVE, false);
        fsm.SetParamValue(ParamConst.B_RIGIDITY, false);
        fsm.SetParamValue(ParamConst.B_RIGIDITY_SLIGHT, false);
        // Walking was blocked until now. If the player is still holding the joystick, the hero walks on.
        (GetData(fsm) as HeroData)?.ResumeWalk();
    }

    public override void Excute(StateMachine fsm)
    {
        if (mShowPro <= 0 || Time.ExactNow - mStandTime < mShowInterval || !IsShowMotionAllowed(GetData(fsm)))
            return;
        mStandTime = Time.ExactNow;
        if (GetData(fsm) is PlayerData player && player.scene.IsAnyNear<NpcData>(player, TALK_DISTANCE))
            return;
        // The chance is 1 % higher than the table says. That is intended.
        if (mShowPro == ALWAYS || RandomHelper.RandomInt(100) <= mShowPro)
            fsm.SetParamValue(ParamConst.B_SHOW, true);
    }

    private static bool IsShowMotionAllowed(EntityData? data) => data switch
    {
        null or PlayerData { isRide: true } => false,
        FightData fighter => !fighter.IsFightState(),
        _ => true,
    };
}
