namespace Kestrun;

/// <summary>
/// The conditions for a change of state. All of them must be met. States are identified by numbers, although the members
/// are called names.
/// </summary>
public sealed class Pipeline(int srcStateName, int targetStateName)
{
    /// <summary>If all of these are met, the machine changes from the source state to the target state.</summary>
    private readonly List<Condition> mConditions = [];

    // A state is identified by a number, which is called its name.
    public int SrcStateName { get; set; } = srcStateName;
    public int TargetStateName { get; set; } = targetStateName;

    public Condition AddCondition(int name, object? args, ConditionType type)
    {
        var condition = new Condition(name, args, type);
        mConditions.Add(condition);
        return condition;
    }

    /// <summary>Adds a condition, unless the pipeline already has it.</summary>
    public void AddCondition(Condition condition)
    {
        if (!mConditions.Contains(condition))
            mConditions.Add(condition);
    }

    public void AddConditions(IReadOnlyList<Condition> conditions)
    {
        foreach (Condition condition in conditions)
            AddCondition(condition);
    }

    [Given] public void RemoveCondition(int idx) => mConditions.RemoveAt(idx);

    [Given] public void RemoveCondition(Condition condition) => mConditions.Remove(condition);

    public bool Check(StateMachine fsm)
    {
        foreach (Condition condition in mConditions)
        {
            if (!condition.Check(fsm))
                return false;
        }
        return true;
    }
}
