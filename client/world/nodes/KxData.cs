namespace Kestrun.Data;

/// <summary>Hears that a node has changed.</summary>
public delegate void OnDataNotify(KxData data);

/// <summary>
/// All that the client knows of an entity is a tree of these. Whoever writes a node's data marks it changed; a node
/// that notifies at once has then called its handlers before the writer goes on, the others do so in the tree's next
/// loop. Movement, skills, hits and buffs all rest on that, so a notice must never wait in a queue.
/// </summary>
public class KxData(string name, bool isAtOnce, bool isUpNotify)
{
    /// <summary>From here on the client numbers the entities that it simulates itself.</summary>
    public const long FIRST_LOCAL_ID = 2147483648;

    /// <summary>A handler may change the very node that is notifying it, but not without end.</summary>
    private const int MAX_DEPTH = 16;

    private readonly bool mIsAtOnce = isAtOnce;
    private readonly bool mIsUpNotify = isUpNotify;
    private List<KxData>? mChilds;
    private List<OnDataNotify>? mNotify;
    /// <summary>Unbound while handlers are called. They keep their places until then, or others would lose their turn.</summary>
    private List<OnDataNotify>? mUnbound;
    private bool mIsDirty;
    private int mDepth;
    private bool mIsRestless;

    public string name { get; set; } = name;

    /// <summary>The entity's id. Children take it over when they are added, not later.</summary>
    public long id { get; set; }

    public KxData? parent { get; set; }

    /// <summary>The scene that the tree belongs to, given to its root by whoever makes it.</summary>
    public IDataScene scene { get; set; } = null!;

    public bool isCreate { get; private set; }

    protected IReadOnlyList<KxData> childs => mChilds ?? (IReadOnlyList<KxData>)[];

    /// <summary>The server named this entity, not the client.</summary>
    public bool IsServerObj() => id < FIRST_LOCAL_ID;

    public void DirtyData()
    {
        mIsDirty = true;
        if (mIsAtOnce)
            OnNotify();
    }

    /// <summary>Calls the handlers if the node has changed, those bound meanwhile included.</summary>
    public void OnNotify()
    {
        if (!mIsDirty || mIsRestless)
            return;
        if (mDepth == MAX_DEPTH)
        {
            mIsRestless = true;
            LogHelper.Error($"The handlers of \"{name}\" of entity {id} change it again and again.");
            return;
        }

        mDepth++;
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
            mDepth--;
            if (mDepth == 0 && mUnbound is not null)
                ForgetUnbound(mUnbound);
            mIsRestless &= mDepth > 0;
            // Also when a handler has failed: it would fail again in every frame.
            mIsDirty = false;
        }
        OnParentNotify();
    }

    public void OnParentNotify()
    {
        if (!mIsUpNotify || parent is null)
            return;
        parent.mIsDirty = true;
        if (parent.mIsAtOnce)
            parent.OnNotify();
    }

    /// <summary>The same method of the same object counts once.</summary>
    public void Bind(OnDataNotify handler)
    {
        mNotify ??= [];
        if (mUnbound?.Remove(handler) != true && !mNotify.Contains(handler))
            mNotify.Add(handler);
    }

    /// <summary>From now on it hears nothing more, not even of the change that is being told.</summary>
    public void UnBind(OnDataNotify handler)
    {
        if (mDepth == 0)
            mNotify?.Remove(handler);
        else if (mNotify?.Contains(handler) == true && mUnbound?.Contains(handler) != true)
            (mUnbound ??= []).Add(handler);
    }

    /// <summary>Attaches a child and creates it.</summary>
    public void AddData(KxData? child)
    {
        if (child is null)
            return;
        child.parent = this;
        child.id = id;
        child.scene = scene;
        (mChilds ??= []).Add(child);
        OnParentNotify();
        child.Create();
    }

    /// <summary>Detaches a child and destroys it.</summary>
    public bool RemoveData(KxData child)
    {
        if (mChilds?.Remove(child) != true)
            return false;
        child.Destroy();
        OnParentNotify();
        return true;
    }

    /// <summary>One step of the whole tree. A root counts as changed in every one.</summary>
    public virtual void Loop()
    {
        if (parent is null)
            mIsDirty = true;
        OnNotify();
        for (int i = 0; i < mChilds?.Count; i++)
            mChilds[i].Loop();
    }

    /// <summary>The first descendant of that name; never this node itself.</summary>
    public virtual KxData? GetData(string name)
    {
        for (int i = 0; i < mChilds?.Count; i++)
        {
            KxData child = mChilds[i];
            if ((child.name == name ? child : child.GetData(name)) is { } found)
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

    /// <summary>Where a node adds its children.</summary>
    public virtual void OnCreate() { }

    public virtual void Destroy()
    {
        ClearChildData();
        isCreate = false;
        parent = null;
    }

    public void ClearChildData()
    {
        for (int i = 0; i < mChilds?.Count; i++)
            mChilds[i].Destroy();
        mChilds?.Clear();
        if (mDepth == 0)
            mNotify?.Clear();
        else
            mNotify?.ForEach(UnBind);
    }

    private void ForgetUnbound(List<OnDataNotify> handlers)
    {
        foreach (OnDataNotify handler in handlers)
            mNotify?.Remove(handler);
        mUnbound = null;
    }

    public virtual void Log() =>
        LogHelper.Info(string.Concat(childs.Prepend(this).Select(node => node.ToStr() + "\n")));

    public virtual string ToStr() => $"id = {id} name = {name}";
}
