using System.Numerics;

namespace Kestrun.Game;

/// <summary>Leads through every change of scene, and tells those who take part in logins and changes.</summary>
public sealed class FlowManager : KxSingleton<FlowManager>
{
    private readonly List<IKxFlow> mFlows = [];

    /// <summary>The player has been in no scene since he logged in.</summary>
    public bool isFirstChangeScene { get; set; }

    public bool isRunning { get; set; }

    /// <summary>One that is known already is not added again.</summary>
    public void AddFlowMgr(IKxFlow flow)
    {
        if (!mFlows.Contains(flow))
            mFlows.Add(flow);
    }

    /// <summary>There is no scene to go to yet.</summary>
    public void ChangeScene(int sceneId, Vector3 position, int type, long dungeonId) =>
        LogHelper.Warning($"the scene {sceneId} can't be entered yet");

    public void LoginFlow()
    {
        isFirstChangeScene = true;
        foreach (IKxFlow flow in mFlows)
            flow.DoLogin();
    }

    public void LogoutFlow()
    {
        foreach (IKxFlow flow in mFlows)
            flow.DoLogout();
    }

    /// <summary>The server has heard that the player is there: the events that waited for it may come.</summary>
    public void ChangeComplete()
    {
        if (!GlobalConstant.IS_NETWORK)
            return;
        GlobalContext.protoManager.specialPaused = false;
        GlobalContext.protoManager.StartSpecialProto();
        GlobalContext.appMgr.isLoadComplete = true;
    }

    public void Stop() => isRunning = false;

    public override void DoClean() => mFlows.Clear();
}
