namespace Kestrun;

/// <summary>A way from one state to another, open as soon as one of its pipelines passes.</summary>
public sealed class Transition(int srcStateName, int targetStateName)
{
    private readonly List<Pipeline> mPipelines = [];

    public int SrcStateName { get; } = srcStateName;
    public int TargetStateName { get; } = targetStateName;
    [Given] public IReadOnlyList<Pipeline> Pipelines => mPipelines;

    public List<Pipeline> GetPipeline(int srcStateName, int targetStateName) =>
        mPipelines.FindAll(p => p.SrcStateName == srcStateName && p.TargetStateName == targetStateName);

    /// <summary>Adds a pipeline that isn't in the list yet.</summary>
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
    /// Switches the machine to the target of the first pipeline that passes, and says whether one did.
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
