namespace Kestrun;

/// <summary>Creates the transitions between the states of a machine.</summary>
public static class SMHelper
{
    public static void TransitionTo(StateMachine fsm, int srcStateName, int targetStateName,
        params Condition[] conditions) =>
        TransitionTo(fsm, srcStateName, targetStateName, conditions, addInSameStateNameTransition: true);

    /// <summary>Makes a machine change from the source state to the target state when all conditions are met.</summary>
    /// <param name="addInSameStateNameTransition">
    /// True to add the conditions to the existing ones for these two states, so that all must be met. False to add an
    /// alternative: the state changes if either the old or the new conditions are met.
    /// </param>
    public static void TransitionTo(StateMachine fsm, int srcStateName, int targetStateName,
        IReadOnlyList<Condition>? conditions, bool addInSameStateNameTransition = true)
    {
        if (conditions == null || conditions.Count == 0)
            return;

        // A pipeline is the group of conditions under which the machine changes from one state to another.
        GetTransitionAndPipeline(fsm, srcStateName, targetStateName, addInSameStateNameTransition, out _,
            out Pipeline? pipeline);
        pipeline?.AddConditions(conditions);
    }

    /// <summary>
    /// Finds the transition between two states and its pipeline, which is a group of conditions. Creates them if
    /// necessary. Both are null if the source state is unknown.
    /// </summary>
    public static void GetTransitionAndPipeline(StateMachine fsm, int srcStateName, int targetName,
        bool addInSameStateNameTransition, out Transition? transition, out Pipeline? pipeline)
    {
        transition = null;
        pipeline = null;
        BaseState? state = fsm.GetState(srcStateName);
        if (state == null)
            return;

        // Use the existing transition between these two states and its pipeline, a group of conditions. Then the new
        // conditions must be met in addition to the existing ones.
        if (addInSameStateNameTransition)
        {
            transition = state.GetTransition(srcStateName, targetName).FirstOrDefault();
            pipeline = transition?.GetPipeline(srcStateName, targetName).FirstOrDefault();
        }

        // Create the transition and the pipeline if none were found, or if the new conditions are an alternative to the
        // existing ones.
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
