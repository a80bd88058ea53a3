using System.Reflection;

namespace Engine;

/// <summary>A thing in the scene: a name, a place in the tree, and the components that make it what it is.</summary>
public sealed class SceneObject : EngineObject
{
    private readonly List<Component> mComponents = [];
    private bool mActiveInHierarchy;
    private bool mIsBuried;
    private string mName = "";

    public SceneObject(string name, params Type[] components)
        : this(name, components.FirstOrDefault() == typeof(RectTransform) ? new RectTransform() : new Transform())
    {
        foreach (Type type in components)
            AddComponent(type);
    }

    /// <param name="transform">A new one that belongs to nobody yet.</param>
    internal SceneObject(string name, Transform transform)
    {
        Name = name;
        IsDormant = Template.IsBuilding;
        Transform = transform;
        Transform.SceneObject = this;
        mComponents.Add(Transform);
        if (!IsDormant)
            SceneTree.Roots.Add(Transform);
        Activation.Refresh(this);
    }

    public override string Name
    {
        get => mName;
        set
        {
            mName = value ?? "";
            Transform?.Parent?.MarkTreeChanged();
        }
    }

    public Transform Transform { get; private set; }

    /// <summary>0 to 31, see <see cref="Layers"/>; cameras, lights and queries choose by it.</summary>
    public int Layer { get; set; }
    public string Tag { get; set; } = "";
    public bool ActiveSelf { get; private set; } = true;
    public bool ActiveInHierarchy => mActiveInHierarchy && !IsDestroyed;

    /// <summary>Set on roots that outlive a scene change.</summary>
    internal bool IsPersistent { get; set; }
    /// <summary>Part of a template: no hook runs, and nothing finds it.</summary>
    internal bool IsDormant { get; private set; }
    /// <summary>Those that are doomed included.</summary>
    internal List<Component> Components => mComponents;

    public void SetActive(bool active)
    {
        if (ActiveSelf == active)
            return;
        ActiveSelf = active;
        Activation.Refresh(this);
    }

    /// <summary>
    /// Its creation hook has run when this returns (and its enabled hook, where the object is active).
    /// </summary>
    public T AddComponent<T>() where T : Component => (T)AddComponent(typeof(T));

    public Component AddComponent(Type type)
    {
        if (!type.IsAssignableTo(typeof(Component)) || type.IsAbstract)
            throw new ArgumentException($"{type} can't be added to \"{Name}\": it isn't a component that can be made");
        if (mIsBuried)
            throw new InvalidOperationException($"{type} can't be added to \"{Name}\": it was destroyed");
        if (type.IsAssignableTo(typeof(Transform)))
            return AddTransform(type);
        if (type.IsAssignableTo(typeof(IInterfaceElement)))
            AddTransform(typeof(RectTransform));
        Component component = Attach(type);
        if (!IsDormant)
            Activation.Begin(component);
        return component;
    }

    /// <summary>The first component of a type (interfaces count too) that isn't doomed.</summary>
    public T? GetComponent<T>() where T : class
    {
        foreach (Component component in mComponents)
            if (component is T found && !component.IsDestroyed)
                return found;
        return null;
    }

    public Component? GetComponent(Type type)
    {
        foreach (Component component in mComponents)
            if (type.IsInstanceOfType(component) && !component.IsDestroyed)
                return component;
        return null;
    }

    public T GetOrAdd<T>() where T : Component => GetComponent<T>() ?? AddComponent<T>();

    public T[] GetComponents<T>() where T : class
    {
        var found = new List<T>();
        GetComponents(found);
        return [.. found];
    }

    public void GetComponents<T>(List<T> into) where T : class
    {
        into.Clear();
        AppendComponents(into);
    }

    /// <summary>Depth first, this object included; what was in the list goes.</summary>
    public void GetInChildren<T>(List<T> into, bool inactive = false) where T : class
    {
        into.Clear();
        AppendInChildren(into, inactive);
    }

    public T? GetInChildren<T>(bool inactive = false) where T : class
    {
        if (!inactive && !ActiveInHierarchy)
            return null;
        if (GetComponent<T>() is { } own)
            return own;
        for (int i = 0; i < Transform.ChildCount; i++)
            if (Transform.GetChild(i).SceneObject.GetInChildren<T>(inactive) is { } found)
                return found;
        return null;
    }

    /// <summary>On this object or its nearest ancestor that has one.</summary>
    public T? GetInParents<T>() where T : class
    {
        for (Transform? at = Transform; at is not null; at = at.Parent)
            if (at.SceneObject.GetComponent<T>() is { } found)
                return found;
        return null;
    }

    /// <summary>By name, or by path from a root ("Canvas/Panel"); active objects first, then inactive ones.</summary>
    public static SceneObject? Find(string nameOrPath) => SceneTree.Find(nameOrPath);
    public static SceneObject? FindTagged(string tag) => SceneTree.FindTagged(tag);

    /// <summary>The first one on an active object.</summary>
    public static T? FindComponent<T>() where T : class => SceneTree.FindComponent<T>();

    /// <summary>A copy of an object with its whole tree, as a root or below a parent.</summary>
    public static SceneObject Copy(SceneObject source, Transform? parent = null) => Copier.Copy(source, parent);

    /// <summary>Adds a component without waking it.</summary>
    internal Component Attach(Type type)
    {
        const BindingFlags ANY = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic
            | BindingFlags.DoNotWrapExceptions;
        var component = (Component)Activator.CreateInstance(type, ANY, null, null, null)!;
        component.SceneObject = this;
        mComponents.Add(component);
        return component;
    }

    internal void Forget(Component component) => mComponents.Remove(component);

    /// <summary>Takes part in the scene from now on; the caller wakes its components.</summary>
    internal void LeaveTemplate() => IsDormant = false;

    /// <summary>Sets whether it counts as active, and says whether that changed.</summary>
    internal bool UpdateActive(bool parentActive)
    {
        bool active = parentActive && ActiveSelf && !IsDormant;
        if (active == mActiveInHierarchy)
            return false;
        mActiveInHierarchy = active;
        return true;
    }

    internal override void Doom()
    {
        Transform.LeaveTree();
        List<Component> parts = Activation.Collect(this);
        // The whole tree tests as none before anything is told.
        foreach (Component part in parts)
            part.SceneObject.IsDestroyed = part.IsDestroyed = true;
        foreach (Component part in parts)
            part.Withdraw();
        Activation.Return(parts);
    }

    internal override void Bury()
    {
        List<Component> parts = Activation.Collect(this);
        foreach (Component part in parts)
            part.RunDisabled();
        foreach (Component part in parts)
            part.SceneObject.mIsBuried = true;
        foreach (Component part in parts)
            part.RunDestroyed();
        Activation.Return(parts);
    }

    /// <summary>The transform of another kind takes over the place, parent and children of the one before.</summary>
    private Transform AddTransform(Type type)
    {
        if (type.IsInstanceOfType(Transform))
            return Transform;
        Transform before = Transform;
        Transform = (Transform)Attach(type);
        mComponents.RemoveAt(mComponents.Count - 1);
        mComponents[0] = Transform;
        Transform.TakePlaceOf(before);
        before.Doom();
        if (!IsDormant)
            Transform.SettleLive();
        return Transform;
    }

    private void AppendComponents<T>(List<T> into) where T : class
    {
        foreach (Component component in mComponents)
            if (component is T found && !component.IsDestroyed)
                into.Add(found);
    }

    private void AppendInChildren<T>(List<T> into, bool inactive) where T : class
    {
        if (!inactive && !ActiveInHierarchy)
            return;
        AppendComponents(into);
        for (int i = 0; i < Transform.ChildCount; i++)
            Transform.GetChild(i).SceneObject.AppendInChildren(into, inactive);
    }
}
