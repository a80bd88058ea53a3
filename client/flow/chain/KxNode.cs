namespace Kestrun.Node;

/// <summary>
/// A step of a chain, or a group of steps. Nodes know one another only by name: a group starts a child with the event
/// <see cref="KxEventType.OnFlowNodeExcute"/>, and receives <see cref="KxEventType.OnFlowNodeDone"/> when the child has
/// finished.
/// </summary>
public abstract class KxNode(string name, NodeType type)
{
    protected readonly List<string> mChilds = [];

    /// <summary>
    /// The names of the nodes that a child must run, if the child is a <see cref="CommonTNode"/>. The key is the
    /// child's name.
    /// </summary>
    protected readonly Dictionary<string, List<string>> mGrandSonDic = [];

    protected bool mIsDone;

    /// <summary>True once the node's work has begun, so that it doesn't begin again in the next frame.</summary>
    protected bool mLocked;
    /// <summary>The index of the child that starts next, in nodes that run their children one after another.</summary>
    protected int mCurIndex;

    /// <summary>The events that the node receives while it is active.</summary>
    protected Listeners<KxEventType> events { get; } = EventDispatcher.CreateListeners();

    public string name { get; } = name;
    public NodeType type { get; } = type;
    public bool isDone => mIsDone;

    /// <summary>True if the node's work has failed, so that the node will never be done.</summary>
    public virtual bool HasFailed => false;

    /// <summary>Adds a child. The same child may be added more than once.</summary>
    public virtual void AddNode(string? child)
    {
        if (child is not null)
            mChilds.Add(child);
    }

    /// <summary>
    /// Adds a child and the names of the nodes that it must run. They are added to the names from earlier calls for
    /// this child.
    /// </summary>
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

    /// <summary>Called when the node becomes active. This is the place to register for events.</summary>
    public virtual void Enter() { }

    /// <summary>Called when the node becomes inactive, because it is done or its chain was interrupted.</summary>
    public virtual void Exit() { }

    /// <summary>Removes the node's event listeners and calls <see cref="Exit"/>.</summary>
    internal void Deactivate()
    {
        events.RemoveAll();
        Exit();
    }

    /// <summary>Called in every frame while the node is active.</summary>
    public abstract void Update();

    /// <summary>Makes the node and all nodes below it ready to run from the beginning.</summary>
    public virtual void Reset()
    {
        mIsDone = false;
        mLocked = false;
        mCurIndex = 0;
        foreach (string child in mChilds)
            GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeReset, 0, child);
    }

    public virtual void Excute() { }

    /// <summary>Must be called when the node's work has finished. The node is inactive before this call returns.</summary>
    public virtual void Done()
    {
        mIsDone = true;
        Log("is done");
        GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeDone, 0, name);
    }

    protected void Log(string text) => LogHelper.Info($"{name} :: {text}");

    protected static void StartNode(string node) =>
        GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeExcute, [node]);

    protected static void StartNode(string node, List<string>? children) =>
        GlobalContext.eventDispatcher.Execute(KxEventType.OnFlowNodeExcute, [node, children]);
}
