/*
 * Adds five activities to the states of a fighter, each started by its own boolean parameter. The
 * Init methods register the states, parameters and transitions of these activities in addition to
 * those of the base class. Four activities return to STAND once their parameter is false. A
 * gesture has no such rule and ends only when another action takes over.
 */
using Kestrun.Data;

namespace Kestrun.Entity;

/// <summary>
/// The states of a player: those of all fighters, and activities such as gestures. While a player stands, activities
/// come before everything else, even before death.
/// </summary>
public sealed class PlayerSM : FightSM
{
    private static readonly Condition COND_COLLECT = Is(ParamConst.B_COLLECT);
    private static readonly Condition COND_COLLECT_OVER = IsNot(ParamConst.B_COLLECT);
    private static readonly Condition COND_MEDIT = Is(ParamConst.B_MEDIT);
    private static readonly Condition COND_MEDIT_OVER = IsNot(ParamConst.B_MEDIT);
    private static readonly Condition COND_EMOJI = Is(ParamConst.B_EMOJI);
    private static readonly Condition COND_JUMP = Is(ParamConst.B_JUMP);
    private static readonly Condition COND_JUMP_OVER = IsNot(ParamConst.B_JUMP);
    private static readonly Condition COND_DANCEID = Is(ParamConst.B_DANCEID);
    private static readonly Condition COND_DANCEID_OVER = IsNot(ParamConst.B_DANCEID);

    /// <summary>
    /// Static fields are initialized from top to bottom, so these rules must stay above the tables
    /// that use them. If they stood below, the tables would pick up null.
    /// </summary>
    private static readonly TransitionRule mCollect = new(State.COLLECT, COND_COLLECT);
    private static readonly TransitionRule mMeditate = new(State.MEDITATION, COND_MEDIT);
    private static readonly TransitionRule mJump = new(State.JUMP, COND_JUMP);
    private static readonly TransitionRule[] mActivities =
        [mCollect, mJump, mMeditate, new(State.DANCEID, COND_DANCEID), new(State.EMOJI, COND_EMOJI)];

    /// <summary>
    /// Of the activities, only a jump can start from RUN. Its end needs two conditions: if B_JUMP
    /// is already false but the motion is still playing, the player stays in JUMP.
    /// </summary>
    private static readonly StateTransitions[] mTransitions =
    [
        new(State.STAND, mActivities),
        new(State.SHOW, mActivities),
        new(State.RUN, mJump),
        new(State.FLOORDOWN, new TransitionRule(State.DIE, COND_MOTION_DONE, COND_DIE, COND_CHECKDIE_FUNC)),
        new(State.COLLECT, new TransitionRule(State.STAND, COND_COLLECT_OVER)),
        new(State.JUMP, new TransitionRule(State.STAND, COND_JUMP_OVER, COND_MOTION_DONE)),
        new(State.MEDITATION, new TransitionRule(State.STAND, COND_MEDIT_OVER)),
        new(State.DANCEID, new TransitionRule(State.STAND, COND_DANCEID_OVER)),
        // A gesture lasts until the player does something else.
        new(State.EMOJI, [Walk, .. Stagger, mCollect, mMeditate, .. RollOrAttack, .. LoseControl]),
    ];

    protected override void InitState()
    {
        base.InitState();
        AddStates(new CollectState(), new MeditationState(), new EmojiState(), new JumpState(), new DanceState());
    }

    protected override void InitParam()
    {
        base.InitParam();
        AddParams(ParamType.Boolean, ParamConst.B_COLLECT, ParamConst.B_MEDIT, ParamConst.B_EMOJI, ParamConst.B_JUMP,
            ParamConst.B_DANCEID);
    }

    protected override void InitTransition()
    {
        // The player's rules must be added before the fighter's, because this order gives
        // activities their precedence in STAND. After the base call, the fighter's rules would
        // come first.
        AddTransitions(mTransitions);
        base.InitTransition();
    }
}
