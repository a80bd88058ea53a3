using Engine;

namespace Kestrun.Node;

/// <summary>
/// The reconnect chain: takes up a lost session again without leaving the scene. Whatever fails on the way ends in
/// another login.
/// </summary>
public sealed class ReConnectNode : RootNode
{
    /// <summary>Seconds for all of it. The player sees nothing but the wait circle.</summary>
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
    /// A server that is there but says nothing, or refuses the scene, would hold the player for ever.
    /// </summary>
    public override void Excute()
    {
        if (ConnectHelper.IsTimeOut(mStartTime, OVER_TIME))
            GlobalContext.appMgr.Relogin(false);
        else
            base.Excute();
    }
}
