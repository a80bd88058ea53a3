using Engine;

namespace Kestrun.Node;

/// <summary>
/// The reconnect chain: restores a lost session without leaving the scene. If a step fails, another login begins.
/// </summary>
public sealed class ReConnectNode : RootNode
{
    /// <summary>Seconds that the whole chain may take. The player sees only the wait circle meanwhile.</summary>
    private const double OVER_TIME = 60;

    private double mStartTime;

    public ReConnectNode() : base(NodeDefine.ReConnect)
    {
        AddNode(NodeDefine.GetServerMD5);
        AddNode(NodeDefine.VersionCheck);
        AddNode(NodeDefine.ConnectLoginServer);
        AddNode(NodeDefine.CennectLogicServer);
        AddNode(NodeDefine.CennectLogicServerSuccess);
        AddNode(NodeDefine.LoadSceneConfig);
        AddNode(NodeDefine.ReEnterGame);
    }

    public override void Enter()
    {
        mStartTime = Time.RealNow;
        base.Enter();
    }

    /// <summary>
    /// Runs the chain, but starts another login after the time limit. Otherwise a server that doesn't answer, or
    /// refuses the scene, would block the player forever.
    /// </summary>
    public override void Excute()
    {
        if (ConnectHelper.IsTimeOut(mStartTime, OVER_TIME))
            GlobalContext.appMgr.Relogin(bReset: false);
        else
            base.Excute();
    }
}
