using System.Collections;
using Kestrun.Node;

namespace Kestrun.Game;

/// <summary>
/// Runs the chains of steps that lead through start-up, login, changes of scene and lost connections. It makes each
/// node when its name is first asked for, keeps it, and steps the active ones once a frame.
/// </summary>
public sealed class ChainNodeManager : KxSingleton<ChainNodeManager>
{
    private const string BROKEN_START =
        "The game can't start with its files.\n\nIf another try doesn't help, please install it again.";

    private readonly Dictionary<string, Func<KxNode>> mMakers = new(NodeTable.Makers);
    private readonly Dictionary<string, KxNode> mNodeDic = [];
    private readonly List<KxNode> mActiveNodeList = [];
    private readonly Dictionary<string, long> mTimeDic = [];
    private string mCurrentNoteName = NodeDefine.InitLoad;

    public ChainScheme curChainScheme { get; private set; } = ChainScheme.StartGame;

    /// <summary>The names of the active nodes, in the order in which they began.</summary>
    public IEnumerable<string> activeNodes => mActiveNodeList.Select(node => node.name);

    private bool isStarting => activeNodes.Contains(NodeDefine.InitLoad);

    public override void Init()
    {
        base.Init();
        // The first to hear that a node is done, before the groups that wait for it.
        events.Listen(KxEventType.OnFlowNodeDone, OnFlowNodeDone);
        events.Listen(KxEventType.OnFlowNodeExcute, OnFlowNodeExcute);
        events.Listen(KxEventType.OnFlowNodeReset, OnFlowNodeReset);
        events.Listen(KxEventType.OnChangeSceneStart, OnChangeSceneStart);
        events.Listen(KxEventType.OnFlowNodeBreak, BreakChainNode);
    }

    /// <summary>Steps children before the nodes that wait for them, so that these go on in the same frame.</summary>
    public override void Loop()
    {
        for (int i = mActiveNodeList.Count - 1; i >= 0; i--)
        {
            // A step may have ended others, or all.
            if (i < mActiveNodeList.Count)
                Update(mActiveNodeList[i]);
        }
        base.Loop();
    }

    /// <summary>Begins the start-up chain.</summary>
    public void Run() => OnFlowNodeExcute([NodeDefine.InitLoad]);

    /// <summary>Forgets all that was under way and leads back to the first scene.</summary>
    public void Relogin()
    {
        GlobalContext.progressInfo.Clear();
        Clear();
        OnFlowNodeExcute([NodeDefine.LoginOutGame]);
    }

    /// <summary>Ends the active nodes and forgets all.</summary>
    public void Clear()
    {
        BreakChainNode(0);
        mNodeDic.Clear();
    }

    /// <summary>Adds a kind of node, or replaces one from its next use on.</summary>
    public void Define(string name, Func<KxNode> maker) => mMakers[name] = maker;

    /// <summary>The one node of a name.</summary>
    /// <param name="children">What a group without fixed children is to run.</param>
    public KxNode? GetNode(string name, IEnumerable<string>? children)
    {
        if (!mNodeDic.TryGetValue(name, out KxNode? node))
        {
            if (!mMakers.TryGetValue(name, out Func<KxNode>? maker))
            {
                LogHelper.Error($"ChainNodeManager can't find node .. name = {name}");
                return null;
            }
            mNodeDic[name] = node = maker();
        }
        (node as CommonTNode)?.Init(children);
        return node;
    }

    private void Update(KxNode node)
    {
        try
        {
            node.Update();
            if (!node.HasFailed || !isStarting)
                return;
        }
        catch (Exception e) when (isStarting)
        {
            LogHelper.Exception(e);
        }
        BreakChainNode(0);
        KxCoroutine.Execute(EndBrokenStart());
    }

    /// <summary>Nobody can play without any of its steps. Mostly an update has brought what one of them can't use.</summary>
    private IEnumerator EndBrokenStart()
    {
        // Where only the disk has damaged a file, that leads to another login.
        yield return GlobalContext.resMgr.WaitForChecks();
        if (mActiveNodeList.Count > 0)
            yield break;
        string? fault = DataFolder.FindFault();
        if (fault is not null || !GlobalContext.verMgr.TryAnotherStart())
            StartNotice.Show(fault ?? BROKEN_START, again: () => GlobalContext.appMgr.Relogin(false));
    }

    /// <param name="args">The node's name, and perhaps the names of what it is to run.</param>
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
        node.Leave();
        mActiveNodeList.Remove(node);
        if (GlobalConstant.IS_SHOW_LOG && mTimeDic.TryGetValue(name, out long began))
            LogHelper.Info($"finish node:{name} expend:{Environment.TickCount64 - began} milliseconds");
    }

    private void OnFlowNodeReset(long nouse, string name)
    {
        if (mNodeDic.TryGetValue(name, out KxNode? node))
            node.Reset();
    }

    private void OnChangeSceneStart(long nouse) => OnFlowNodeExcute([NodeDefine.StartChangeSceneFlow]);

    /// <summary>Ends every active node, the last first. They keep their state until somebody resets them.</summary>
    private void BreakChainNode(long nouse)
    {
        for (int i = mActiveNodeList.Count - 1; i >= 0; i--)
            mActiveNodeList[i].Leave();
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
        float end = ProgressTable.Ends.GetValueOrDefault(name, info.nextProgress);
        info.Set(tips, info.progress, GlobalContext.ProgressType.LoadRes, end);
    }
}
