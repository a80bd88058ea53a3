using Kestrun.Com;

namespace Kestrun.Entity;

/// <summary>
/// The base class for the state machines of entities. They consist of tables: the states, the parameters, and the
/// transitions from each state. The transitions are checked in order and the first possible one is taken, so their
/// order matters.
/// </summary>
public abstract class EntitySM : KxState
{
    /// <summary>A transition to another state. It is possible if all conditions are met.</summary>
    protected readonly record struct TransitionRule(int Target, params Condition[] Conditions);

    /// <summary>
    /// The transitions from one state. All entities with the same state machine share them, because they are checked in
    /// each frame.
    /// </summary>
    protected sealed class StateTransitions(int source, params TransitionRule[] rules)
    {
        public int Source { get; } = source;
        public Transition[] Transitions { get; } = [.. rules.Select(rule => CreateTransition(source, rule))];

        private static Transition CreateTransition(int source, TransitionRule rule)
        {
            var conditions = new Pipeline(source, rule.Target);
            conditions.AddConditions(rule.Conditions);
            var transition = new Transition(source, rule.Target);
            transition.AddPipeline(conditions);
            return transition;
        }
    }

    protected void AddStates(params ReadOnlySpan<BaseState> states)
    {
        foreach (BaseState state in states)
            AddState(state);
    }

    protected void AddParams(ParamType type, params ReadOnlySpan<int> ids)
    {
        foreach (int id in ids)
            AddParam(id, type);
    }

    /// <summary>Adds transitions. They are checked after those that were added before.</summary>
    protected void AddTransitions(StateTransitions[] table)
    {
        foreach (StateTransitions exits in table)
            foreach (Transition transition in exits.Transitions)
                GetState(exits.Source)?.AddTransition(transition);
    }

    protected static Condition Is(int flag) => new(flag, true, ConditionType.Equals);
    protected static Condition IsNot(int flag) => new(flag, false, ConditionType.Equals);
    /// <summary>Creates a condition that is met if the entity's function for this parameter returns true.</summary>
    protected static Condition Passes(int check) => new(check, null, ConditionType.Func);
}
