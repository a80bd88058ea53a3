using Kestrun.Data;

namespace Kestrun.Entity;

/// <summary>What a state does to its entity when it begins or ends. It happens in this order.</summary>
[Flags]
public enum StateActs
{
    None = 0,
    /// <summary>Walking and attacks end.</summary>
    Halt = 1 << 0,
    /// <summary>The wish to walk, to attack, and so on, is forgotten.</summary>
    EndMove = 1 << 1,
    EndAttack = 1 << 2,
    EndShow = 1 << 3,
    EndEmoji = 1 << 4,
    /// <summary>It can't walk, or can again.</summary>
    Hold = 1 << 5,
    Release = 1 << 6,
    /// <summary>What blows did to it is forgotten, and so is a roll.</summary>
    ForgetBlows = 1 << 7,
}

/// <summary>
/// A state of an entity. The tables of its machine say when it begins and ends, and the entity plays its motion; a state
/// itself only does what has to happen just then.
/// </summary>
public abstract class EntityState(int name, StateActs entering = StateActs.None, StateActs leaving = StateActs.None)
    : BaseState(name)
{
    /// <summary>The wishes and the lock, and what becomes of them.</summary>
    private static readonly (StateActs Act, int Param, bool Value)[] mParams =
    [
        (StateActs.EndMove, ParamConst.B_MOVE, false),
        (StateActs.EndAttack, ParamConst.B_ATTACK, false),
        (StateActs.EndShow, ParamConst.B_SHOW, false),
        (StateActs.EndEmoji, ParamConst.B_EMOJI, false),
        (StateActs.Hold, ParamConst.B_LOCK_MOVE, true),
        (StateActs.Release, ParamConst.B_LOCK_MOVE, false),
        (StateActs.ForgetBlows, ParamConst.B_RIGIDITY, false),
        (StateActs.ForgetBlows, ParamConst.B_RIGIDITY_SLIGHT, false),
        (StateActs.ForgetBlows, ParamConst.B_FLY, false),
        (StateActs.ForgetBlows, ParamConst.B_FLOAT, false),
        (StateActs.ForgetBlows, ParamConst.B_ROLL, false),
    ];

    public override void EnterState(StateMachine fsm) => Do(entering, fsm);
    public override void LeaveState(StateMachine fsm) => Do(leaving, fsm);
    public override void Excute(StateMachine fsm) { }

    /// <summary>The entity's data, which its owner hands to the machine.</summary>
    protected static EntityData? GetData(StateMachine fsm) => fsm.Blackboard.GetData<EntityData>(DataDefine.Root);

    private static void Do(StateActs acts, StateMachine fsm)
    {
        if (acts == StateActs.None)
            return;
        if (Has(acts, StateActs.Halt) && GetData(fsm) is FightData fighter)
        {
            fighter.moveHandler.StopMove();
            fighter.skillHandler.StopAttack();
        }
        foreach ((StateActs act, int param, bool value) in mParams)
            if (Has(acts, act))
                fsm.SetParamValue(param, value);
    }

    /// <summary>Enum.HasFlag makes an object of each side until the runtime knows the code to be hot.</summary>
    private static bool Has(StateActs acts, StateActs act) => (acts & act) != 0;
}
