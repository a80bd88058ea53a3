using System.Reflection;

namespace Engine;

/// <summary>
/// An object in the scene: a name, a place in the tree, and components that define what it is and does.
/// </summary>
public sealed class SceneObject : EngineObject
{
    private readonly List<Component> mComponents = [];
    private bool mActiveInHierarchy;
    private bool mHasRunLastHooks;
    private string mName = "";

    public SceneObject(string name, params Type[] components)
        : this(name, components.FirstOrDefault() == typeof(RectTransform) ? new RectTransform() : new Transform())
    {
        foreach (Type type in components)
            AddComponent(type);
    }

    /// <param name="transform">A new transform that doesn't belong to an object yet.</param>
    internal SceneObject(string name, Transform transform)
    {
        Name = name;
        IsInTemplate = Template.IsBuilding;
        Transform = transform;
        Transform.SceneObject = this;
        mComponents.Add(Transform);
        if (!IsInTemplate)
            SceneTree.Roots.Add(Transform);
        Activation.UpdateTree(this);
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

    /// <summary>
    /// The number of the object's layer, from 0 to 31; see <see cref="Layers"/>. Cameras, lights and ray casts select
    /// objects by their layers.
    /// </summary>
    public int Layer { get; set; }
    public string Tag { get; set; } = "";
    public bool ActiveSelf { get; private set; } = true;
    public bool ActiveInHierarchy => mActiveInHierarchy && !IsDestroyed;

    /// <summary>True for root objects that stay when the scene changes.</summary>
    internal bool IsPersistent { get; set; }
    /// <summary>
    /// True if the object belongs to a template. Its hooks don't run then, and searches don't find it.
    /// </summary>
    internal bool IsInTemplate { get; private set; }
    /// <summary>All components, including those that are destroyed but haven't run their last hooks yet.</summary>
    internal List<Component> Components => mComponents;

    public void SetActive(bool active)
    {
        if (ActiveSelf == active)
            return;
        ActiveSelf = active;
        Activation.UpdateTree(this);
    }

    /// <summary>
    /// Adds a component. Its creation hook has run when this method returns, and its enabled hook too if the object is
    /// active.
    /// </summary>
    public T AddComponent<T>() where T : Component => (T)AddComponent(typeof(T));

    public Component AddComponent(Type type)
    {
        if (!type.IsAssignableTo(typeof(Component)) || type.IsAbstract)
            throw new ArgumentException($"{type} can't be added to \"{Name}\": it isn't a component that can be made");
        if (mHasRunLastHooks)
            throw new InvalidOperationException($"{type} can't be added to \"{Name}\": it was destroyed");
        if (type.IsAssignableTo(typeof(Transform)))
            return AddTransform(type);
        if (type.IsAssignableTo(typeof(IInterfaceElement)))
            AddTransform(typeof(RectTransform));
        Component component = AddWithoutHooks(type);
        if (!IsInTemplate)
            Activation.RunCreatedAndEnabledHooks(component);
        return component;
    }

    /// <summary>Returns the first component of a class or interface. Ignores destroyed components.</summary>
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

    /// <summary>
    /// Replaces the content of a list with all components of a type on this object and its descendants, depth first.
    /// Searches inactive objects only if <paramref name="inactive"/> is true.
    /// </summary>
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

    /// <summary>
    /// Returns the first component of a type on this object, or on the nearest ancestor that has one.
    /// </summary>
    public T? GetInParents<T>() where T : class
    {
        for (Transform? current = Transform; current is not null; current = current.Parent)
            if (current.SceneObject.GetComponent<T>() is { } found)
                return found;
        return null;
    }

    /// <summary>
    /// Finds an object by name, or by path from a root ("Canvas/Panel"). Active objects take precedence over inactive
    /// ones.
    /// </summary>
    public static SceneObject? Find(string nameOrPath) => SceneTree.Find(nameOrPath);
    public static SceneObject? FindTagged(string tag) => SceneTree.FindTagged(tag);

    /// <summary>Returns the first component of a type on an active object.</summary>
    public static T? FindComponent<T>() where T : class => SceneTree.FindComponent<T>();

    /// <summary>
    /// Copies an object with all its descendants. The copy becomes a child of the parent, or a root if the parent is
    /// null.
    /// </summary>
    public static SceneObject Copy(SceneObject source, Transform? parent = null) => Copier.Copy(source, parent);

    /// <summary>Adds a component without running its hooks.</summary>
    internal Component AddWithoutHooks(Type type)
    {
        const BindingFlags ANY = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic
            | BindingFlags.DoNotWrapExceptions;
        var component = (Component)Activator.CreateInstance(type, ANY, null, null, null)!;
        component.SceneObject = this;
        mComponents.Add(component);
        return component;
    }

    internal void RemoveComponent(Component component) => mComponents.Remove(component);

    /// <summary>
    /// Marks a copied object as a part of the scene. Until then, it counts as a part of a template. The caller then
    /// runs the hooks of its components.
    /// </summary>
    internal void ClearTemplateFlag() => IsInTemplate = false;

    /// <summary>Updates <see cref="ActiveInHierarchy"/>. Returns true if the value has changed.</summary>
    internal bool UpdateActive(bool parentActive)
    {
        bool active = parentActive && ActiveSelf && !IsInTemplate;
        if (active == mActiveInHierarchy)
            return false;
        mActiveInHierarchy = active;
        return true;
    }

    internal override void MarkDestroyed()
    {
        Transform.RemoveFromTree();
        List<Component> components = Activation.CollectComponents(this);
        // All objects of the tree must equal null before the first hook runs.
        foreach (Component component in components)
            component.SceneObject.IsDestroyed = component.IsDestroyed = true;
        foreach (Component component in components)
            component.Unregister();
        Activation.ReturnList(components);
    }

    internal override void RunLastHooks()
    {
        List<Component> components = Activation.CollectComponents(this);
        foreach (Component component in components)
            component.RunDisabledHook();
        // From here on, no component can be added to these objects.
        foreach (Component component in components)
            component.SceneObject.mHasRunLastHooks = true;
        foreach (Component component in components)
            component.FinishDestruction();
        Activation.ReturnList(components);
    }

    /// <summary>
    /// Replaces the transform with one of another class, which takes over its position, parent and children.
    /// </summary>
    private Transform AddTransform(Type type)
    {
        if (type.IsInstanceOfType(Transform))
            return Transform;
        Transform previous = Transform;
        Transform = (Transform)AddWithoutHooks(type);
        // The transform is always the first component, so move it from the end of the list to the start.
        mComponents.RemoveAt(mComponents.Count - 1);
        mComponents[0] = Transform;
        Transform.Replace(previous);
        previous.MarkDestroyed();
        if (!IsInTemplate)
            Transform.UpdateActivated();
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
