namespace Engine;

/// <summary>The transform's place in the tree.</summary>
public partial class Transform
{
    /// <summary>Of all that have no children, as half of all bones. Nobody adds to it.</summary>
    private static readonly List<Transform> mNone = [];

    private List<Transform> mChildren = mNone;
    private Transform? mParent;

    [NotCopied]
    public Transform? Parent { get => mParent; set => SetParent(value); }

    public Transform Root
    {
        get
        {
            Transform at = this;
            while (at.mParent is not null)
                at = at.mParent;
            return at;
        }
    }

    public int ChildCount => mChildren.Count;
    public Transform GetChild(int index) => mChildren[index];

    [NotCopied]
    public int SiblingIndex
    {
        get => Siblings.IndexOf(this);
        set
        {
            List<Transform> siblings = Siblings;
            if (!siblings.Remove(this))
                return;
            siblings.Insert(Math.Clamp(value, 0, siblings.Count), this);
            mParent?.MarkTreeChanged();
        }
    }

    /// <summary>
    /// Grows whenever anything below comes, goes, moves within the tree or changes its name, and when a renderer comes.
    /// </summary>
    internal int TreeVersion { get; private set; }

    private List<Transform> Siblings => mParent is null ? SceneTree.Roots : mParent.OwnChildren;
    private List<Transform> OwnChildren => ReferenceEquals(mChildren, mNone) ? mChildren = [] : mChildren;

    /// <summary>Moves the object with its tree; a parent that is none makes it a root.</summary>
    public void SetParent(Transform? parent, bool keepWorld = true)
    {
        if (parent == null)
            parent = null;
        if (ReferenceEquals(parent, mParent) || IsDestroyed)
            return;
        if (parent is not null && parent.IsChildOf(this))
            throw new ArgumentException($"\"{Name}\" can't be put below itself or what hangs on it");
        bool persistent = Root.SceneObject.IsPersistent;
        Link(parent, keepWorld);
        SceneObject.IsPersistent = parent is null && persistent;
        Activation.Refresh(SceneObject);
    }

    /// <summary>Itself included.</summary>
    public bool IsChildOf(Transform other)
    {
        for (Transform? at = this; at is not null; at = at.mParent)
            if (ReferenceEquals(at, other))
                return true;
        return false;
    }

    /// <summary>
    /// A child by name, or a descendant by path from here ("Bip001/Bip001 Spine"); inactive ones too.
    /// </summary>
    public Transform? Find(string nameOrPath) => nameOrPath == "" ? this : Find(nameOrPath.AsSpan());

    /// <summary>So many are to come.</summary>
    internal void ReserveChildren(int count)
    {
        if (count > 0)
            OwnChildren.Capacity = count;
    }

    /// <summary>Hangs a copy that isn't awake yet below its parent.</summary>
    internal void Enter(Transform parent)
    {
        MarkMoved();
        mParent = parent;
        parent.OwnChildren.Add(this);
        parent.MarkTreeChanged();
    }

    /// <summary>Out of the tree for good, with the place in the world kept for what still asks.</summary>
    internal void LeaveTree()
    {
        if (mParent is not null)
            Link(null, keepWorld: true);
        SceneTree.Roots.Remove(this);
    }

    internal void TakePlaceOf(Transform other)
    {
        List<Transform> siblings = other.Siblings;
        int index = siblings.IndexOf(other);
        if (index >= 0)
            siblings[index] = this;
        mParent = other.mParent;
        foreach (Transform child in other.mChildren)
        {
            child.mParent = this;
            OwnChildren.Add(child);
        }
        other.mChildren.Clear();
        other.mParent = null;
        LocalRotation = other.LocalRotation;
        LocalScale = other.LocalScale;
        LocalPosition = other.LocalPosition;
        foreach (Transform child in mChildren)
            child.MarkMoved();
        MarkTreeChanged();
    }

    internal void MarkTreeChanged()
    {
        for (Transform? at = this; at is not null; at = at.mParent)
            at.TreeVersion++;
    }

    private Transform? Find(ReadOnlySpan<char> path)
    {
        int slash = path.IndexOf('/');
        ReadOnlySpan<char> name = slash < 0 ? path : path[..slash];
        foreach (Transform child in mChildren)
        {
            if (!name.SequenceEqual(child.Name))
                continue;
            if (slash < 0)
                return child;
            if (child.Find(path[(slash + 1)..]) is { } found)
                return found;
        }
        return null;
    }

    private void Link(Transform? parent, bool keepWorld)
    {
        Matrix4x4 matrix = keepWorld ? LocalToWorld : default;
        Quaternion rotation = keepWorld ? Rotation : default;
        MarkMoved();
        Siblings.Remove(this);
        mParent?.MarkTreeChanged();
        mParent = parent;
        mParent?.MarkTreeChanged();
        if (!SceneObject.IsDormant || parent is not null)
            Siblings.Add(this);
        if (keepWorld)
            Settle(matrix, rotation);
    }

    /// <summary>
    /// Finds the local values that lead to a place in the world; rounding doesn't creep into those that fit.
    /// </summary>
    private void Settle(in Matrix4x4 world, Quaternion rotation)
    {
        Matrix4x4 local = mParent is null ? world : world * mParent.WorldToLocal;
        Rotation = rotation;
        LocalPosition = local.Translation;
        // What was scaled to nothing, as windows are that close, has kept its own scale.
        if (world.GetDeterminant() == 0)
            return;
        Vector3 scale = ScaleOf(local, LocalRotation);
        Vector3 change = Vector3.Abs(scale - LocalScale);
        Vector3 margin = Vector3.Abs(LocalScale) * ROUNDING;
        if (change.X > margin.X || change.Y > margin.Y || change.Z > margin.Z)
            LocalScale = scale;
    }
}
