/*
 * Defines how a fighter switches between standing, moving, attacking, reacting to hits and dying.
 * Conditions test the parameters registered in InitParam, rules join conditions to a target state,
 * and mTransitions lists the rules of each source state by priority. Entities and states set the
 * parameters, and these decide which rule applies. InitState must run before InitTransition,
 * because AddTransitions silently skips a source state that hasn't been added.
 */
using Kestrun.Data;

namespace Kestrun.Entity;

/// <summary>
/// The states that all fighters have. While a fighter stands, walking comes before attacks and reactions to hits. A
/// fighter who was thrown into the air can't die before it lies on the ground. Staggering doesn't stop a running
/// fighter.
/// </summary>
public abstract class FightSM : EntitySM
{
    protected static readonly Condition COND_MOVE = Is(ParamConst.B_MOVE);
    protected static readonly Condition COND_CAN_MOVE = IsNot(ParamConst.B_LOCK_MOVE);
    protected static readonly Condition COND_STOP = IsNot(ParamConst.B_MOVE);
    protected static readonly Condition COND_MOTION_DONE = Is(ParamConst.B_MOTION_DONE);
    protected static readonly Condition COND_ROLL = Is(ParamConst.B_ROLL);
    protected static readonly Condition COND_ATTACK = Is(ParamConst.B_ATTACK);
    protected static readonly Condition COND_ATTACK_END = IsNot(ParamConst.B_ATTACK);
    protected static readonly Condition COND_SHOW = Is(ParamConst.B_SHOW);
    protected static readonly Condition COND_FLOAT = Is(ParamConst.B_FLOAT);
    protected static readonly Condition COND_FLY = Is(ParamConst.B_FLY);
    protected static readonly Condition COND_RIGIDITY = Is(ParamConst.B_RIGIDITY);
    protected static readonly Condition COND_RIGIDITY_SLIGHT = Is(ParamConst.B_RIGIDITY_SLIGHT);
    protected static readonly Condition COND_STUN_OVER = IsNot(ParamConst.B_STUN);
    protected static readonly Condition COND_FROZEN_OVER = IsNot(ParamConst.B_FROZEN);
    /// <summary>
    /// Health of exactly 0 counts as dead. COND_LIVE is the exact opposite.
    /// </summary>
    protected static readonly Condition COND_DIE = new(ParamConst.N_HP, 0, ConditionType.LessEquals);
    protected static readonly Condition COND_LIVE = new(ParamConst.N_HP, 0, ConditionType.Greater);
    protected static readonly Condition COND_CHECKDIE_FUNC = Passes(ParamConst.FUNC_DIE_CHECK);
    protected static readonly Condition COND_CHECKSTUN_FUNC = Passes(ParamConst.FUNC_STUN_CHECK);
    protected static readonly Condition COND_CHECKFROZEN_FUNC = Passes(ParamConst.FUNC_FROZEN_CHECK);

    protected static readonly TransitionRule Die = new(State.DIE, COND_DIE, COND_CHECKDIE_FUNC);
    /// <summary>
    /// A request to walk has no effect while B_LOCK_MOVE is set. AttackState sets it at its start,
    /// so walking can interrupt an attack only if the lock is cleared before the attack ends.
    /// </summary>
    protected static readonly TransitionRule Walk = new(State.RUN, COND_MOVE, COND_CAN_MOVE);
    protected static readonly TransitionRule Stand = new(State.STAND, COND_MOTION_DONE);
    /// <summary>
    /// If both are requested, the roll wins, and SprintState then cancels the request to attack.
    /// </summary>
    protected static readonly TransitionRule[] RollOrAttack = [new(State.SPRINT, COND_ROLL), new(State.SKILL, COND_ATTACK)];
    /// <summary>
    /// If both flags are set, RIGIDITY wins, and leaving it clears both. A pending request to walk
    /// prevents staggering even while walking is blocked.
    /// </summary>
    protected static readonly TransitionRule[] Stagger =
    [
        new(State.RIGIDITY, COND_RIGIDITY, COND_STOP),
        new(State.RigiditySlight, COND_RIGIDITY_SLIGHT, COND_STOP),
    ];
    /// <summary>
    /// Stun and freezing start through a check function but end through a flag: BuffState sets
    /// B_STUN or B_FROZEN on entry and clears it once the buff effect is gone.
    /// </summary>
    protected static readonly TransitionRule[] LoseControl =
    [
        new(State.FLOAT, COND_FLOAT),
        new(State.FLY, COND_FLY),
        new(State.STUN, COND_CHECKSTUN_FUNC),
        new(State.FROZEN, COND_CHECKFROZEN_FUNC),
    ];

    /// <summary>
    /// Static fields are initialized from top to bottom, so this table must stay below the
    /// conditions and rules that it copies. Example: a fighter whose health drops to 0 in FLOAT
    /// still goes to FLOORDOWN when the motion is done. It can't climb up from there, because
    /// CLIMBUP needs COND_LIVE.
    /// </summary>
    private static readonly StateTransitions[] mTransitions =
    [
        new(State.STAND, [Die, Walk, new(State.SHOW, COND_SHOW), .. Stagger, .. RollOrAttack, .. LoseControl]),
        new(State.SHOW, [Die, Walk, Stand, .. Stagger, .. RollOrAttack, .. LoseControl]),
        new(State.RUN, [Die, new(State.STAND, COND_STOP), .. LoseControl]),
        new(State.SKILL, [Die, new(State.STAND, COND_ATTACK_END), new(State.SPRINT, COND_ROLL), Walk, .. LoseControl]),
        new(State.SPRINT, Die, Stand, new(State.FLY, COND_FLY)),
        new(State.RIGIDITY, [Die, Stand, Walk, .. RollOrAttack, .. LoseControl]),
        new(State.RigiditySlight, [Die, Stand, Walk, .. RollOrAttack, .. LoseControl]),
        new(State.FLOAT, new(State.FLOORDOWN, COND_MOTION_DONE), new(State.FLY, COND_FLY)),
        new(State.FLY, new TransitionRule(State.FLOORDOWN, COND_MOTION_DONE)),
        new(State.FLOORDOWN, [new(State.CLIMBUP, COND_MOTION_DONE, COND_LIVE), .. LoseControl]),
        new(State.CLIMBUP, [Die, Stand, .. LoseControl]),
        new(State.STUN, Die, new(State.STAND, COND_STUN_OVER), new(State.FLOAT, COND_FLOAT), new(State.FLY, COND_FLY)),
        new(State.FROZEN, Die, new(State.STAND, COND_FROZEN_OVER)),
        new(State.DIE, new TransitionRule(State.CLIMBUP, COND_LIVE)),
    ];

    protected override void InitState() => AddStates(
        new IdleState(), new AttackState(), new ClimbupState(), new DieState(), new SprintState(), new FloatState(),
        new FloorDownState(), new FlyState(), new RigiditySlightState(), new RigidityState(), new RunState(),
        new StunState(), new FrozenState(), new ShowState());

    protected override void InitParam()
    {
        // Is and IsNot compare with true or false, so the parameters they test belong in this
        // list.
        AddParams(ParamType.Boolean, ParamConst.B_MOVE, ParamConst.B_LOCK_MOVE, ParamConst.B_MOTION_DONE,
            ParamConst.B_ROLL, ParamConst.B_ATTACK, ParamConst.B_SHOW, ParamConst.B_FLOAT, ParamConst.B_FLY,
            ParamConst.B_RIGIDITY, ParamConst.B_RIGIDITY_SLIGHT, ParamConst.B_STUN, ParamConst.B_FROZEN);
        AddParams(ParamType.Func, ParamConst.FUNC_DIE_CHECK, ParamConst.FUNC_STUN_CHECK, ParamConst.FUNC_FROZEN_CHECK);
        AddParams(ParamType.Long, ParamConst.N_HP);
    }

    /// <summary>
    /// CompanionSM calls this before it adds its own rules, so a revived pet in DIE matches CLIMBUP
    /// before DISAPPEAR.
    /// </summary>
    protected override void InitTransition() => AddTransitions(mTransitions);
}
