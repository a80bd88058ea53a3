namespace Engine;

/// <summary>The parent and the children of a transform.</summary>
public partial class Transform
{
    /// <summary>
    /// An empty list that all transforms without children share, because there are many of them, such as half of all
    /// bones. Nothing may be added to it.
    /// </summary>
    private static readonly List<Transform> mNoChildren = [];

    private List<Transform> mChildren = mNoChildren;
    private Transform? mParent;

    [NotCopied]
    public Transform? Parent { get => mParent; set => SetParent(value); }

    public Transform Root
    {
        get
        {
            Transform root = this;
            while (root.mParent is not null)
                root = root.mParent;
            return root;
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
    /// Increases whenever a descendant is added, removed, renamed or moved within the tree, and whenever the visible
    /// components of a descendant change.
    /// </summary>
    internal int TreeVersion { get; private set; }

    private List<Transform> Siblings => mParent is null ? SceneTree.Roots : mParent.OwnChildren;
    /// <summary>The list of children for changes. If the transform still uses the shared list, it gets its own.</summary>
    private List<Transform> OwnChildren
    {
        get
        {
            if (ReferenceEquals(mChildren, mNoChildren))
                mChildren = [];
            return mChildren;
        }
    }

    /// <summary>
    /// Makes the object a child of another one, or a root if the parent is null. Its own children stay with it. If
    /// <paramref name="keepWorld"/> is true, its place in the world stays the same.
    /// </summary>
    public void SetParent(Transform? parent, bool keepWorld = true)
    {
        parent = parent.OrNull();
        if (ReferenceEquals(parent, mParent) || IsDestroyed)
            return;
        if (parent is not null && parent.IsChildOf(this))
            throw new ArgumentException($"\"{Name}\" can't become a child of itself or of one of its descendants");
        bool isPersistent = Root.SceneObject.IsPersistent;
        ChangeParent(parent, keepWorld);
        // Only roots have this flag. It also applies to their descendants.
        SceneObject.IsPersistent = parent is null && isPersistent;
        Activation.UpdateTree(SceneObject);
    }

    /// <summary>Returns true if this transform is the other one or a descendant of it.</summary>
    public bool IsChildOf(Transform other)
    {
        for (Transform? current = this; current is not null; current = current.mParent)
            if (ReferenceEquals(current, other))
                return true;
        return false;
    }

    /// <summary>
    /// Finds a child by name, or a descendant by its path from this object, such as "Bip001/Bip001 Spine". Finds
    /// inactive objects too.
    /// </summary>
    public Transform? Find(string nameOrPath) => nameOrPath == "" ? this : Find(nameOrPath.AsSpan());

    /// <summary>Reserves memory for a number of children that will be added.</summary>
    internal void ReserveChildren(int count)
    {
        if (count > 0)
            OwnChildren.Capacity = count;
    }

    /// <summary>Makes a copied object a child of its parent without running any hooks.</summary>
    internal void AttachTo(Transform parent)
    {
        MarkMoved();
        mParent = parent;
        parent.OwnChildren.Add(this);
        parent.MarkTreeChanged();
    }

    /// <summary>
    /// Removes a destroyed object from the tree. Its position in the world stays the same, because its last hooks may
    /// read it.
    /// </summary>
    internal void RemoveFromTree()
    {
        if (mParent is not null)
            ChangeParent(null, keepWorld: true);
        SceneTree.Roots.Remove(this);
    }

    /// <summary>
    /// Takes over the parent, the children and the local position, rotation and scale of another transform.
    /// </summary>
    internal void Replace(Transform other)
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

    /// <summary>Increases the <see cref="TreeVersion"/> of this transform and of all its ancestors.</summary>
    internal void MarkTreeChanged()
    {
        for (Transform? current = this; current is not null; current = current.mParent)
            current.TreeVersion++;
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

    private void ChangeParent(Transform? parent, bool keepWorld)
    {
        Matrix4x4 matrix = keepWorld ? LocalToWorld : default;
        Quaternion rotation = keepWorld ? Rotation : default;
        MarkMoved();
        // Siblings is a list of the current parent. After the change below, it is that of the new parent.
        Siblings.Remove(this);
        mParent?.MarkTreeChanged();
        mParent = parent;
        mParent?.MarkTreeChanged();
        // The root of a template doesn't belong to the roots of the scene.
        bool isTemplateRoot = SceneObject.IsInTemplate && parent is null;
        if (!isTemplateRoot)
            Siblings.Add(this);
        if (keepWorld)
            SetWorldTransform(matrix, rotation);
    }

    /// <summary>
    /// Sets the local position, rotation and scale so that the object gets a given place in the world. Doesn't change
    /// the scale if the difference is only a rounding error.
    /// </summary>
    private void SetWorldTransform(in Matrix4x4 world, Quaternion rotation)
    {
        Matrix4x4 local = mParent is null ? world : world * mParent.WorldToLocal;
        Rotation = rotation;
        LocalPosition = local.Translation;
        // If the object or a parent is scaled to zero, such as a closed window, the local scale can't be calculated. It
        // stays as it is.
        if (world.GetDeterminant() == 0)
            return;
        Vector3 scale = GetScale(local, LocalRotation);
        Vector3 change = Vector3.Abs(scale - LocalScale);
        Vector3 tolerance = Vector3.Abs(LocalScale) * ROUNDING;
        bool hasChanged = change.X > tolerance.X || change.Y > tolerance.Y || change.Z > tolerance.Z;
        if (hasChanged)
            LocalScale = scale;
    }
}
