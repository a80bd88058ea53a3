using Kestrun.Data;

namespace Kestrun.Entity;

/// <summary>What a state does to its entity when it starts or ends. The actions run in this order.</summary>
[Flags]
public enum StateActions
{
    None = 0,
    /// <summary>Stops walking and attacks.</summary>
    StopActions = 1 << 0,
    /// <summary>Cancels a request to walk.</summary>
    CancelMove = 1 << 1,
    /// <summary>Cancels a request to attack.</summary>
    CancelAttack = 1 << 2,
    /// <summary>Cancels a request to play a show motion.</summary>
    CancelShow = 1 << 3,
    /// <summary>Cancels a request to play a gesture.</summary>
    CancelEmoji = 1 << 4,
    /// <summary>Blocks walking.</summary>
    BlockWalking = 1 << 5,
    /// <summary>Allows walking again.</summary>
    AllowWalking = 1 << 6,
    /// <summary>Cancels the reactions to hits, and a roll.</summary>
    CancelReactions = 1 << 7,
}

/// <summary>
/// A state of an entity. The tables of the state machine decide when it starts and ends, and the entity plays its
/// motion. The state itself only does what is necessary at its start and its end.
/// </summary>
public abstract class EntityState(int name, StateActions onEnter = StateActions.None, StateActions onLeave = StateActions.None)
    : BaseState(name)
{
    /// <summary>The parameter that each action sets, and its new value.</summary>
    private static readonly (StateActions Action, int Param, bool Value)[] mActionParams =
    [
        (StateActions.CancelMove, ParamConst.B_MOVE, false),
        (StateActions.CancelAttack, ParamConst.B_ATTACK, false),
        (StateActions.CancelShow, ParamConst.B_SHOW, false),
        (StateActions.CancelEmoji, ParamConst.B_EMOJI, false),
        (StateActions.BlockWalking, ParamConst.B_LOCK_MOVE, true),
        (StateActions.AllowWalking, ParamConst.B_LOCK_MOVE, false),
        (StateActions.CancelReactions, ParamConst.B_RIGIDITY, false),
        (StateActions.CancelReactions, ParamConst.B_RIGIDITY_SLIGHT, false),
        (StateActions.CancelReactions, ParamConst.B_FLY, false),
        (StateActions.CancelReactions, ParamConst.B_FLOAT, false),
        (StateActions.CancelReactions, ParamConst.B_ROLL, false),
    ];

    public override void EnterState(StateMachine fsm) => Apply(onEnter, fsm);
    public override void LeaveState(StateMachine fsm) => Apply(onLeave, fsm);
    public override void Excute(StateMachine fsm) { }

    /// <summary>Returns the entity's data, which the entity has stored in the state machine.</summary>
    protected static EntityData? GetData(StateMachine fsm) => fsm.Blackboard.GetData<EntityData>(DataDefine.Root);

    private static void Apply(StateActions actions, StateMachine fsm)
    {
        if (actions == StateActions.None)
            return;
        if (HasAction(actions, StateActions.StopActions) && GetData(fsm) is FightData fighter)
        {
            fighter.moveHandler.StopMove();
            fighter.skillHandler.StopAttack();
        }
        foreach ((StateActions action, int param, bool value) in mActionParams)
            if (HasAction(actions, action))
                fsm.SetParamValue(param, value);
    }

    /// <summary>
    /// Does the same as Enum.HasFlag, but never allocates memory. HasFlag does until the runtime has optimized it.
    /// </summary>
    private static bool HasAction(StateActions actions, StateActions action) => (actions & action) != 0;
}
