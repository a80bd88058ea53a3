namespace Kestrun.Data;

/// <summary>Called after a node has changed.</summary>
public delegate void OnDataNotify(KxData data);

/// <summary>
/// A node in the data tree of an entity. Code that changes a node calls <see cref="DirtyData"/>. Most nodes call their
/// handlers before that method returns. The others call them in the next loop of the tree. Movement, skills, hits and
/// buffs rely on immediate calls, so never delay them.
/// </summary>
/// <param name="isAtOnce">True if a change calls the handlers at once, false to call them in the next loop.</param>
/// <param name="isUpNotify">True if a change of this node also counts as a change of its parent.</param>
public class KxData(string name, bool isAtOnce, bool isUpNotify)
{
    /// <summary>The lowest ID of entities that the client creates itself. The server's IDs are below it.</summary>
    public const long FIRST_LOCAL_ID = 2147483648;

    /// <summary>
    /// A handler may change the node that called it, which calls all handlers again. This is the maximum depth of such
    /// calls. It prevents an endless loop.
    /// </summary>
    private const int MAX_DEPTH = 16;

    private readonly bool mIsAtOnce = isAtOnce;
    private readonly bool mIsUpNotify = isUpNotify;
    private List<KxData>? mChilds;
    private List<OnDataNotify>? mNotify;
    /// <summary>
    /// Handlers that were removed while the node calls its handlers. They stay in the main list until all calls are
    /// done, because the loop would otherwise skip others.
    /// </summary>
    private List<OnDataNotify>? mUnbound;
    private bool mIsDirty;
    /// <summary>The number of calls of <see cref="OnNotify"/> that are calling handlers now. See <see cref="MAX_DEPTH"/>.</summary>
    private int mNotifyDepth;
    private bool mIsEndlessLoop;

    public string name { get; set; } = name;

    /// <summary>
    /// The ID of the entity. A child gets the ID of its parent when it is added. If the parent's ID changes later, the
    /// child keeps the old one.
    /// </summary>
    public long id { get; set; }

    public KxData? parent { get; set; }

    /// <summary>The scene that the tree belongs to. The code that creates the root sets it.</summary>
    public IDataScene scene { get; set; } = null!;

    public bool isCreate { get; private set; }

    protected IReadOnlyList<KxData> childs => mChilds ?? (IReadOnlyList<KxData>)[];

    /// <summary>Returns whether the ID comes from the server, not from the client.</summary>
    public bool IsServerObj() => id < FIRST_LOCAL_ID;

    public void DirtyData()
    {
        mIsDirty = true;
        if (mIsAtOnce)
            OnNotify();
    }

    /// <summary>
    /// Calls the handlers if the node has changed. A handler that is added during these calls is called, too.
    /// </summary>
    public void OnNotify()
    {
        if (!mIsDirty || mIsEndlessLoop)
            return;
        if (mNotifyDepth == MAX_DEPTH)
        {
            mIsEndlessLoop = true;
            LogHelper.Error($"The handlers of \"{name}\" of entity {id} change it again and again.");
            return;
        }

        mNotifyDepth++;
        try
        {
            for (int i = 0; i < mNotify?.Count; i++)
            {
                if (mUnbound?.Contains(mNotify[i]) != true)
                    mNotify[i](this);
            }
        }
        finally
        {
            mNotifyDepth--;
            if (mNotifyDepth == 0)
            {
                RemoveUnboundHandlers();
                mIsEndlessLoop = false;
            }
            // Reset even after an error in a handler. Otherwise the handler would fail again in every frame.
            mIsDirty = false;
        }
        OnParentNotify();
    }

    /// <summary>Marks the parent as changed, if changes of this node also count as changes of the parent.</summary>
    public void OnParentNotify()
    {
        if (!mIsUpNotify || parent is null)
            return;
        parent.mIsDirty = true;
        if (parent.mIsAtOnce)
            parent.OnNotify();
    }

    /// <summary>Adds a handler. The same method of the same object is added only once.</summary>
    public void Bind(OnDataNotify handler)
    {
        mNotify ??= [];
        // A handler that was removed during the current calls is still in the main list.
        bool isRestored = mUnbound?.Remove(handler) == true;
        if (!isRestored && !mNotify.Contains(handler))
            mNotify.Add(handler);
    }

    /// <summary>Removes a handler. It isn't called any more, even if other handlers are being called at the moment.</summary>
    public void UnBind(OnDataNotify handler)
    {
        bool isCallingHandlers = mNotifyDepth > 0;
        if (!isCallingHandlers)
        {
            mNotify?.Remove(handler);
            return;
        }
        // The loop in OnNotify would skip a handler if the list became shorter now. So only mark this one.
        bool isBound = mNotify?.Contains(handler) == true && mUnbound?.Contains(handler) != true;
        if (!isBound)
            return;
        mUnbound ??= [];
        mUnbound.Add(handler);
    }

    /// <summary>Adds a child and creates it.</summary>
    public void AddData(KxData? child)
    {
        if (child is null)
            return;
        child.parent = this;
        child.id = id;
        child.scene = scene;
        mChilds ??= [];
        mChilds.Add(child);
        // A new child is a change of this node.
        OnParentNotify();
        child.Create();
    }

    /// <summary>Removes a child and destroys it.</summary>
    /// <returns>False if the node isn't a child of this one.</returns>
    public bool RemoveData(KxData child)
    {
        bool isRemoved = mChilds?.Remove(child) == true;
        if (!isRemoved)
            return false;
        child.Destroy();
        OnParentNotify();
        return true;
    }

    /// <summary>
    /// Updates this node and all its descendants. The handlers of a root are called in every loop, even if nothing has
    /// changed.
    /// </summary>
    public virtual void Loop()
    {
        if (parent is null)
            mIsDirty = true;
        OnNotify();
        for (int i = 0; i < mChilds?.Count; i++)
            mChilds[i].Loop();
    }

    /// <summary>Returns the first descendant with this name, or null.</summary>
    public virtual KxData? GetData(string name)
    {
        for (int i = 0; i < mChilds?.Count; i++)
        {
            KxData child = mChilds[i];
            KxData? found = child.name == name ? child : child.GetData(name);
            if (found is not null)
                return found;
        }
        return null;
    }

    public virtual void Create()
    {
        if (isCreate)
            return;
        for (int i = 0; i < mChilds?.Count; i++)
            mChilds[i].Create();
        isCreate = true;
        OnCreate();
    }

    /// <summary>Called when the node is created. Override it to add the node's children.</summary>
    public virtual void OnCreate() { }

    public virtual void Destroy()
    {
        ClearChildData();
        isCreate = false;
        parent = null;
    }

    /// <summary>Removes and destroys all children, and removes all handlers of this node.</summary>
    public void ClearChildData()
    {
        for (int i = 0; i < mChilds?.Count; i++)
            mChilds[i].Destroy();
        mChilds?.Clear();
        if (mNotifyDepth == 0)
            mNotify?.Clear();
        else
        {
            // The handlers are being called at this moment. UnBind then only marks them, and they are removed later.
            mNotify?.ForEach(UnBind);
        }
    }

    private void RemoveUnboundHandlers()
    {
        if (mUnbound is null)
            return;
        foreach (OnDataNotify handler in mUnbound)
            mNotify?.Remove(handler);
        mUnbound = null;
    }

    public virtual void Log() =>
        LogHelper.Info(string.Concat(childs.Prepend(this).Select(node => node.ToStr() + "\n")));

    public virtual string ToStr() => $"id = {id} name = {name}";
}
