using System.Collections;
using Kestrun.Node;

namespace Kestrun.Game;

/// <summary>
/// Runs the chains of steps for start-up, login, scene changes and reconnects. It creates each node when its name is
/// first used, keeps it, and updates all active nodes once a frame.
/// </summary>
public sealed class ChainNodeManager : KxSingleton<ChainNodeManager>
{
    private const string START_FAILED_TEXT =
        "The game can't load its files.\n\nPlease try again. If that doesn't help, install the game again.";

    private readonly Dictionary<string, Func<KxNode>> mNodeFactories = new(NodeTable.Factories);
    private readonly Dictionary<string, KxNode> mNodeDic = [];
    private readonly List<KxNode> mActiveNodeList = [];
    /// <summary>The times at which the nodes began, in milliseconds, by the nodes' names.</summary>
    private readonly Dictionary<string, long> mTimeDic = [];
    private string mCurrentNoteName = NodeDefine.InitLoad;

    public ChainScheme curChainScheme { get; private set; } = ChainScheme.StartGame;

    /// <summary>The names of the active nodes, in the order in which they began.</summary>
    public IEnumerable<string> activeNodes => mActiveNodeList.Select(node => node.name);

    private bool isStarting => activeNodes.Contains(NodeDefine.InitLoad);

    public override void Init()
    {
        base.Init();
        // Register this listener first, so that a finished node becomes inactive before its group continues.
        events.Listen(KxEventType.OnFlowNodeDone, OnFlowNodeDone);
        events.Listen(KxEventType.OnFlowNodeExcute, OnFlowNodeExcute);
        events.Listen(KxEventType.OnFlowNodeReset, OnFlowNodeReset);
        events.Listen(KxEventType.OnChangeSceneStart, OnChangeSceneStart);
        events.Listen(KxEventType.OnFlowNodeBreak, BreakChainNode);
    }

    /// <summary>
    /// Updates all active nodes. A child is updated before the group that waits for it, so that the group can start its
    /// next child in the same frame.
    /// </summary>
    public override void Loop()
    {
        for (int i = mActiveNodeList.Count - 1; i >= 0; i--)
        {
            // The last update may have ended other nodes, so the list can be shorter now.
            if (i < mActiveNodeList.Count)
                Update(mActiveNodeList[i]);
        }
        base.Loop();
    }

    /// <summary>Starts the start-up chain.</summary>
    public void Run() => OnFlowNodeExcute([NodeDefine.InitLoad]);

    /// <summary>Ends all chains, forgets their state and returns to the loading scene.</summary>
    public void Relogin()
    {
        GlobalContext.progressInfo.Clear();
        Clear();
        OnFlowNodeExcute([NodeDefine.LoginOutGame]);
    }

    /// <summary>Ends all active nodes, and removes all nodes so that they are created again when they are needed.</summary>
    public void Clear()
    {
        BreakChainNode(nouse: 0);
        mNodeDic.Clear();
    }

    /// <summary>
    /// Sets the function that creates the node with this name. If the node already exists, it is kept until <see
    /// cref="Clear"/> is called.
    /// </summary>
    public void SetFactory(string name, Func<KxNode> factory) => mNodeFactories[name] = factory;

    /// <summary>Returns the node with this name, and creates it if necessary. Null if the name is unknown.</summary>
    /// <param name="children">The nodes that a <see cref="CommonTNode"/> must run. Other nodes ignore them.</param>
    public KxNode? GetNode(string name, IEnumerable<string>? children)
    {
        if (!mNodeDic.TryGetValue(name, out KxNode? node))
        {
            if (!mNodeFactories.TryGetValue(name, out Func<KxNode>? factory))
            {
                LogHelper.Error($"ChainNodeManager can't find node .. name = {name}");
                return null;
            }

            node = factory();
            mNodeDic[name] = node;
        }

        if (node is CommonTNode commonNode)
            commonNode.Init(children);
        return node;
    }

    /// <summary>Updates a node. If it fails during the start-up chain, this ends the chain.</summary>
    private void Update(KxNode node)
    {
        bool hasStartFailed;
        try
        {
            node.Update();
            hasStartFailed = node.HasFailed && isStarting;
        }
        catch (Exception e) when (isStarting)
        {
            LogHelper.Exception(e);
            hasStartFailed = true;
        }

        if (!hasStartFailed)
            return;
        BreakChainNode(nouse: 0);
        KxCoroutine.Execute(HandleFailedStart());
    }

    /// <summary>
    /// Handles a failed start-up chain. The usual cause is an update with unusable files, so the game starts again
    /// without it if possible. Otherwise the player gets a message.
    /// </summary>
    private IEnumerator HandleFailedStart()
    {
        // This check may find a damaged file on the disk. Then it starts another login, and there are active nodes
        // again.
        yield return GlobalContext.resMgr.WaitForFileChecks();
        if (mActiveNodeList.Count > 0)
            yield break;

        string? problem = DataFolder.FindProblem();
        if (problem is null)
        {
            bool isRestarting = GlobalContext.verMgr.TryRestartWithoutUpdate();
            if (isRestarting)
                yield break;
        }

        StartNotice.Show(problem ?? START_FAILED_TEXT, retry: () => GlobalContext.appMgr.Relogin(bReset: false));
    }

    /// <param name="args">The name of the node, and optionally the names of the children that it must run.</param>
    private void OnFlowNodeExcute(object?[] args)
    {
        string name = args.ElementAtOrDefault(0) as string ?? "";
        KxNode? node = GetNode(name, args.ElementAtOrDefault(1) as IEnumerable<string>);
        if (node is { isDone: false } && !mActiveNodeList.Contains(node))
        {
            mActiveNodeList.Add(node);
            mTimeDic[name] = Environment.TickCount64;
            SetCurrentChainScheme(name);
            node.Enter();
        }

        SetProgressInfo(name);
    }

    private void OnFlowNodeDone(long nouse, string name)
    {
        if (!mNodeDic.TryGetValue(name, out KxNode? node))
            return;
        node.Deactivate();
        mActiveNodeList.Remove(node);
        if (GlobalConstant.IS_SHOW_LOG && mTimeDic.TryGetValue(name, out long startTime))
            LogHelper.Info($"finish node:{name} expend:{Environment.TickCount64 - startTime} milliseconds");
    }

    private void OnFlowNodeReset(long nouse, string name)
    {
        if (mNodeDic.TryGetValue(name, out KxNode? node))
            node.Reset();
    }

    private void OnChangeSceneStart(long nouse) => OnFlowNodeExcute([NodeDefine.StartChangeSceneFlow]);

    /// <summary>Ends all active nodes, the newest first. They keep their state until they are reset.</summary>
    private void BreakChainNode(long nouse)
    {
        for (int i = mActiveNodeList.Count - 1; i >= 0; i--)
            mActiveNodeList[i].Deactivate();
        mActiveNodeList.Clear();
    }

    private void SetCurrentChainScheme(string name)
    {
        if (name == mCurrentNoteName)
            return;
        mCurrentNoteName = name;
        curChainScheme = name switch
        {
            NodeDefine.InitLoad => ChainScheme.StartGame,
            NodeDefine.LoginGame => ChainScheme.LoginGame,
            NodeDefine.EnterGame => ChainScheme.EnterGame,
            NodeDefine.LoginOutGame => ChainScheme.Relogin,
            NodeDefine.ReConnect => ChainScheme.Reconnect,
            _ => curChainScheme,
        };
    }

    private static void SetProgressInfo(string name)
    {
        ref GlobalContext.ProgressInfo info = ref GlobalContext.progressInfo;
        string tips = GlobalContext.langManager.GetText(MessageCode.COMMON_LOAD_RESOURCES);
        float end = ProgressTable.EndProgress.GetValueOrDefault(name, info.nextProgress);
        info.Set(tips, info.progress, GlobalContext.ProgressType.LoadRes, end);
    }
}
