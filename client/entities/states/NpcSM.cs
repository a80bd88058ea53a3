/*
 * Moves an NPC between states by testing boolean parameters against one table of rules. STAND is
 * the hub: APPEAR, SHOW and RUN lead only back to it, so an NPC that is told to move during a show
 * motion finishes the motion first. IdleState sets B_SHOW, which starts that motion.
 */
using Kestrun.Data;

namespace Kestrun.Entity;

/// <summary>The states of an NPC: it walks, stands, and sometimes plays a show motion. It can't fight.</summary>
public sealed class NpcSM : EntitySM
{
    private static readonly Condition COND_MOVE = Is(ParamConst.B_MOVE);
    private static readonly Condition COND_CAN_MOVE = IsNot(ParamConst.B_LOCK_MOVE);
    private static readonly Condition COND_STOP = IsNot(ParamConst.B_MOVE);
    private static readonly Condition COND_SHOW = Is(ParamConst.B_SHOW);
    private static readonly Condition COND_MOTION_DONE = Is(ParamConst.B_MOTION_DONE);

    /// <summary>
    /// RUN doesn't test B_LOCK_MOVE. The lock keeps a standing NPC from setting off, but a walk
    /// that has begun ends only when B_MOVE becomes false.
    /// </summary>
    private static readonly StateTransitions[] mTransitions =
    [
        new(State.APPEAR, new TransitionRule(State.STAND, COND_MOTION_DONE)),
        new(State.STAND, new(State.RUN, COND_MOVE, COND_CAN_MOVE), new(State.SHOW, COND_SHOW)),
        new(State.SHOW, new TransitionRule(State.STAND, COND_MOTION_DONE)),
        new(State.RUN, new TransitionRule(State.STAND, COND_STOP)),
    ];

    protected override void InitState() =>
        AddStates(new AppearState(), new IdleState(), new RunState(), new ShowState());

    protected override void InitParam() => AddParams(ParamType.Boolean,
        ParamConst.B_SHOW, ParamConst.B_MOVE, ParamConst.B_LOCK_MOVE, ParamConst.B_MOTION_DONE);

    protected override void InitTransition() => AddTransitions(mTransitions);
}
