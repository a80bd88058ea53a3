namespace Kestrun;

/// <summary>Builds the transitions between a machine's states.</summary>
public static class SMHelper
{
    public static void TransitionTo(StateMachine fsm, int srcStateName, int targetStateName,
        params Condition[] conditions) =>
        TransitionTo(fsm, srcStateName, targetStateName, conditions, true);

    /// <summary>Lets the source state give way to the target when all conditions hold.</summary>
    /// <param name="addInSameStateNameTransition">
    /// True adds the conditions to those that the pair already has, so that all of them must hold. False opens a second
    /// way beside them.
    /// </param>
    public static void TransitionTo(StateMachine fsm, int srcStateName, int targetStateName,
        IReadOnlyList<Condition>? conditions, bool addInSameStateNameTransition = true)
    {
        if (conditions == null || conditions.Count == 0)
            return;

        GetTransitionAndPipeline(fsm, srcStateName, targetStateName, addInSameStateNameTransition, out _,
            out Pipeline? pipeline);
        pipeline?.AddConditions(conditions);
    }

    /// <summary>
    /// Finds or makes the transition and the pipeline of a pair; none when the source state is unknown.
    /// </summary>
    public static void GetTransitionAndPipeline(StateMachine fsm, int srcStateName, int targetName,
        bool addInSameStateNameTransition, out Transition? transition, out Pipeline? pipeline)
    {
        transition = null;
        pipeline = null;
        if (fsm.GetState(srcStateName) is not { } state)
            return;

        if (addInSameStateNameTransition)
        {
            transition = state.GetTransition(srcStateName, targetName).FirstOrDefault();
            pipeline = transition?.GetPipeline(srcStateName, targetName).FirstOrDefault();
        }
        if (transition == null)
        {
            transition = new Transition(srcStateName, targetName);
            state.AddTransition(transition);
        }
        if (pipeline == null)
        {
            pipeline = new Pipeline(srcStateName, targetName);
            transition.AddPipeline(pipeline);
        }
    }
}
