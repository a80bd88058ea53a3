using Kestrun.Com;

namespace Kestrun.Entity;

/// <summary>
/// The base of all entities' state machines. They are tables: which states and parameters there are, and for each state
/// the ways out in the order in which they are tried. The first one that is open is taken, so the order is behaviour.
/// </summary>
public abstract class EntitySM : KxState
{
    /// <summary>A way out of a state, open while all conditions hold.</summary>
    protected readonly record struct Way(int Target, params Condition[] Conditions);

    /// <summary>The ways out of one state. All machines of a kind share them, for a crowd tests them in each frame.</summary>
    protected sealed class Exits(int source, params Way[] ways)
    {
        public int Source { get; } = source;
        public Transition[] Transitions { get; } = [.. ways.Select(way => Open(source, way))];

        private static Transition Open(int source, Way way)
        {
            var conditions = new Pipeline(source, way.Target);
            conditions.AddConditions(way.Conditions);
            var transition = new Transition(source, way.Target);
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

    /// <summary>Those that were added before are tried before.</summary>
    protected void AddExits(Exits[] table)
    {
        foreach (Exits exits in table)
            foreach (Transition transition in exits.Transitions)
                GetState(exits.Source)?.AddTransition(transition);
    }

    protected static Condition Is(int flag) => new(flag, true, ConditionType.Equals);
    protected static Condition IsNot(int flag) => new(flag, false, ConditionType.Equals);
    /// <summary>The entity answers it.</summary>
    protected static Condition Ask(int question) => new(question, null, ConditionType.Func);
}
