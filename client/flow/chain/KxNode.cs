namespace Kestrun.Node;

/// <summary>
/// A step of a chain, or a group of steps. Nodes know one another only by name: a group asks for a child to run by
/// raising <see cref="KxEventType.OnFlowNodeExcute"/>, and hears that it has finished as
/// <see cref="KxEventType.OnFlowNodeDone"/>.
/// </summary>
public abstract class KxNode(string name, NodeType type)
{
    protected readonly List<string> mChilds = [];

    /// <summary>For a child that is itself a group without fixed children: what it is to run.</summary>
    protected readonly Dictionary<string, List<string>> mGrandSonDic = [];

    protected bool mIsDone;

    /// <summary>The work has begun, so that it doesn't begin again in the next frame.</summary>
    protected bool mLocked;
    protected int mCurIndex;

    /// <summary>What the node hears of while it is active.</summary>
    protected Listeners<KxEventType> events { get; } = EventDispatcher.NewListeners();

    public string name { get; } = name;
    public NodeType type { get; } = type;
    public bool isDone => mIsDone;

    /// <summary>The work has broken off: the step will never be done.</summary>
    public virtual bool HasFailed => false;

    /// <summary>The same child may be there more than once.</summary>
    public virtual void AddNode(string? child)
    {
        if (child is not null)
            mChilds.Add(child);
    }

    /// <summary>Adds a child that is told what to run. What a child of that name was given before stays.</summary>
    public virtual void AddNode(string? child, IEnumerable<string>? grandSons)
    {
        AddNode(child);
        if (child is null || grandSons is null)
            return;
        if (mGrandSonDic.TryGetValue(child, out List<string>? known))
            known.AddRange(grandSons.Except(known));
        else
            mGrandSonDic[child] = [.. grandSons];
    }

    /// <summary>The node becomes active. Here it begins to listen for what it waits for.</summary>
    public virtual void Enter() { }

    /// <summary>The node is no longer active: it is done, or its chain has been broken off.</summary>
    public virtual void Exit() { }

    /// <summary>Ends all that the node does while it is active.</summary>
    internal void Leave()
    {
        events.End();
        Exit();
    }

    /// <summary>Runs in every frame while the node is active.</summary>
    public abstract void Update();

    /// <summary>Makes the node, and everything below it, ready to run from the beginning.</summary>
    public virtual void Reset()
    {
        mIsDone = false;
        mLocked = false;
        mCurIndex = 0;
        foreach (string child in mChilds)
            GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeReset, 0, child);
    }

    public virtual void Excute() { }

    /// <summary>To be called when the work has finished. The node leaves the active ones before this returns.</summary>
    public virtual void Done()
    {
        mIsDone = true;
        Log("is done");
        GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeDone, 0, name);
    }

    protected void Log(string text) => LogHelper.Info($"{name} :: {text}");

    protected static void Start(string node) =>
        GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeExcute, [node]);

    protected static void Start(string node, List<string>? children) =>
        GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeExcute, [node, children]);
}
