namespace Kestrun;

/// <summary>
/// A possible change from one state to another. A transition has several pipelines, which are groups of conditions. The
/// state changes when all conditions of one pipeline are met. States are identified by numbers, although the members are
/// called names.
/// </summary>
public sealed class Transition(int srcStateName, int targetStateName)
{
    private readonly List<Pipeline> mPipelines = [];

    public int SrcStateName { get; } = srcStateName;
    public int TargetStateName { get; } = targetStateName;
    [Given] public IReadOnlyList<Pipeline> Pipelines => mPipelines;

    public List<Pipeline> GetPipeline(int srcStateName, int targetStateName) =>
        mPipelines.FindAll(p => p.SrcStateName == srcStateName && p.TargetStateName == targetStateName);

    /// <summary>Adds a pipeline, unless the transition already has it.</summary>
    public void AddPipeline(Pipeline pipeline)
    {
        if (!mPipelines.Contains(pipeline))
            mPipelines.Add(pipeline);
    }

    [Given]
    public void AddPipelines(IReadOnlyList<Pipeline> pipelines)
    {
        foreach (Pipeline pipeline in pipelines)
            AddPipeline(pipeline);
    }

    [Given] public void RemovePipeline(Pipeline pipeline) => mPipelines.Remove(pipeline);

    [Given] public void ClearPipelines() => mPipelines.Clear();

    /// <summary>
    /// Changes the machine to the target state of the first pipeline whose conditions are met. Returns false if there
    /// is no such pipeline.
    /// </summary>
    public bool Update(StateMachine fsm)
    {
        foreach (Pipeline pipeline in mPipelines)
        {
            if (!pipeline.Check(fsm))
                continue;
            fsm.SetCurState(pipeline.TargetStateName);
            return true;
        }
        return false;
    }
}
