using Kestrun.Data;

namespace Kestrun.Entity;

/// <summary>Walks, stands and shows something now and then. Nobody fights with him.</summary>
public sealed class NpcSM : EntitySM
{
    private static readonly Condition COND_MOVE = Is(ParamConst.B_MOVE);
    private static readonly Condition COND_CAN_MOVE = IsNot(ParamConst.B_LOCK_MOVE);
    private static readonly Condition COND_STOP = IsNot(ParamConst.B_MOVE);
    private static readonly Condition COND_SHOW = Is(ParamConst.B_SHOW);
    private static readonly Condition COND_MOTION_DONE = Is(ParamConst.B_MOTION_DONE);

    private static readonly Exits[] mExits =
    [
        new(State.APPEAR, new Way(State.STAND, COND_MOTION_DONE)),
        new(State.STAND, new(State.RUN, COND_MOVE, COND_CAN_MOVE), new(State.SHOW, COND_SHOW)),
        new(State.SHOW, new Way(State.STAND, COND_MOTION_DONE)),
        new(State.RUN, new Way(State.STAND, COND_STOP)),
    ];

    protected override void InitState() =>
        AddStates(new AppearState(), new IdleState(), new RunState(), new ShowState());

    protected override void InitParam() => AddParams(ParamType.Boolean,
        ParamConst.B_SHOW, ParamConst.B_MOVE, ParamConst.B_LOCK_MOVE, ParamConst.B_MOTION_DONE);

    protected override void InitTransition() => AddExits(mExits);
}
