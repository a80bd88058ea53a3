namespace Engine;

/// <summary>
/// Calls the hooks of behaviours when they are created, enabled or disabled. Each component stores the state for which
/// it last ran its hooks. So a hook may itself activate, move or destroy any object: the hooks that follow from this
/// run at once, and none runs twice.
/// </summary>
internal static class Activation
{
    private static readonly Stack<List<Component>> mListPool = [];

    /// <summary>
    /// Updates whether an object and its descendants are active in the hierarchy, and runs the hooks that follow from
    /// this. Must be called after every change that can make an object active or inactive.
    /// </summary>
    public static void UpdateTree(SceneObject root)
    {
        List<Component> components = RentList();
        UpdateActiveStates(root, IsParentActive(root), components);
        RunDueHooks(components);
        ReturnList(components);
    }

    /// <summary>
    /// Runs the creation hook of a component that was just added, and its enabled hook if it is active.
    /// </summary>
    public static void RunCreatedAndEnabledHooks(Component component)
    {
        // Until the end of the frame, code can still add components to a destroyed object.
        if (component.SceneObject.IsDestroyed)
            component.IsDestroyed = true;
        component.UpdateActivated();
        component.FinishCreation();
        component.RunHookIfEnabledChanged();
    }

    /// <summary>
    /// Runs the first hooks of a copied tree: the creation hooks of all components, then the enabled hooks of those
    /// that are active.
    /// </summary>
    public static void RunCreatedAndEnabledHooks(SceneObject root)
    {
        List<Component> components = CollectComponents(root);
        foreach (Component component in components)
            component.SceneObject.ClearTemplateFlag();
        ReturnList(components);

        components = RentList();
        UpdateActiveStates(root, IsParentActive(root), components);
        foreach (Component component in components)
            component.UpdateActivated();
        ReturnList(components);

        // Collect the components again, because the steps above may have added or removed some.
        components = CollectComponents(root);
        foreach (Component component in components)
            if (!component.IsDestroyed)
                component.FinishCreation();
        foreach (Component component in components)
            component.RunHookIfEnabledChanged();
        ReturnList(components);
    }

    /// <summary>
    /// Returns the components of an object and all its descendants, depth first. The list is a copy, because hooks may
    /// change the tree while the caller loops over the list. Pass the list to <see cref="ReturnList"/> afterwards.
    /// </summary>
    public static List<Component> CollectComponents(SceneObject root)
    {
        List<Component> components = RentList();
        AppendComponents(root, components);
        return components;
    }

    public static void ReturnList(List<Component> components)
    {
        components.Clear();
        mListPool.Push(components);
    }

    private static List<Component> RentList() => mListPool.TryPop(out List<Component>? components) ? components : [];

    private static void AppendComponents(SceneObject sceneObject, List<Component> into)
    {
        into.AddRange(sceneObject.Components);
        Transform transform = sceneObject.Transform;
        for (int i = 0; i < transform.ChildCount; i++)
            AppendComponents(transform.GetChild(i).SceneObject, into);
    }

    private static bool IsParentActive(SceneObject sceneObject)
    {
        Transform? parent = sceneObject.Transform.Parent;
        return parent is null || parent.SceneObject.ActiveInHierarchy;
    }

    /// <summary>
    /// Updates whether an object and its descendants are active in the hierarchy. Adds the components of the objects
    /// for which this has changed to a list.
    /// </summary>
    private static void UpdateActiveStates(SceneObject sceneObject, bool parentActive, List<Component> changed)
    {
        if (!sceneObject.UpdateActive(parentActive))
            return;
        changed.AddRange(sceneObject.Components);
        Transform transform = sceneObject.Transform;
        for (int i = 0; i < transform.ChildCount; i++)
            UpdateActiveStates(transform.GetChild(i).SceneObject, sceneObject.ActiveInHierarchy, changed);
    }

    /// <summary>Runs the hooks of all components whose state has changed since they last ran one.</summary>
    private static void RunDueHooks(List<Component> components)
    {
        foreach (Component component in components)
            component.UpdateActivated();
        foreach (Component component in components)
            component.RunHookIfEnabledChanged();
    }
}
