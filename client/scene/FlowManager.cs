namespace Kestrun.Game;

/// <summary>Leads through every change of scene, and tells those who take part in logins and changes.</summary>
public sealed class FlowManager : KxSingleton<FlowManager>
{
    private readonly List<IKxFlow> mFlows = [];

    /// <summary>One that is known already is not added again.</summary>
    public void AddFlowMgr(IKxFlow flow)
    {
        if (!mFlows.Contains(flow))
            mFlows.Add(flow);
    }

    public void LogoutFlow()
    {
        foreach (IKxFlow flow in mFlows)
            flow.DoLogout();
    }

    public override void DoClean() => mFlows.Clear();
}
