namespace Engine;

/// <summary>
/// Tells components what became of their objects: active or not, created, switched on. Each component compares what it
/// was told last with what holds now, so hooks may switch, move and destroy whatever they like: whoever tells first
/// tells everybody, and those who come later find nothing left to say.
/// </summary>
internal static class Activation
{
    private static readonly Stack<List<Component>> mSpare = [];

    /// <summary>To be called after anything that may change whether an object is active in the hierarchy.</summary>
    public static void Refresh(SceneObject root)
    {
        List<Component> parts = Rent();
        bool parentActive = root.Transform.Parent is not { } parent || parent.SceneObject.ActiveInHierarchy;
        UpdateTree(root, parentActive, parts);
        Settle(parts);
        Return(parts);
    }

    /// <summary>Wakes a component that was just added.</summary>
    public static void Begin(Component component)
    {
        if (component.SceneObject.IsDestroyed)
            component.IsDestroyed = true;
        component.SettleLive();
        component.Create();
        component.SettleEnabled();
    }

    /// <summary>
    /// Wakes a tree that was copied: first all are created, then those that are active are switched on.
    /// </summary>
    public static void Begin(SceneObject root)
    {
        List<Component> parts = Collect(root);
        foreach (Component part in parts)
            part.SceneObject.LeaveTemplate();
        Return(parts);

        parts = Rent();
        bool parentActive = root.Transform.Parent is not { } parent || parent.SceneObject.ActiveInHierarchy;
        UpdateTree(root, parentActive, parts);
        foreach (Component part in parts)
            part.SettleLive();
        Return(parts);

        parts = Collect(root);
        foreach (Component part in parts)
            if (!part.IsDestroyed)
                part.Create();
        foreach (Component part in parts)
            part.SettleEnabled();
        Return(parts);
    }

    /// <summary>
    /// All components of a tree, depth first, as they are now: hooks may change the tree while they are visited. Give
    /// the list back when done.
    /// </summary>
    public static List<Component> Collect(SceneObject root)
    {
        List<Component> parts = Rent();
        Append(root, parts);
        return parts;
    }

    public static void Return(List<Component> parts)
    {
        parts.Clear();
        mSpare.Push(parts);
    }

    private static List<Component> Rent() => mSpare.TryPop(out List<Component>? parts) ? parts : [];

    private static void Append(SceneObject thing, List<Component> into)
    {
        into.AddRange(thing.Components);
        Transform transform = thing.Transform;
        for (int i = 0; i < transform.ChildCount; i++)
            Append(transform.GetChild(i).SceneObject, into);
    }

    private static void UpdateTree(SceneObject thing, bool parentActive, List<Component> changed)
    {
        if (!thing.UpdateActive(parentActive))
            return;
        changed.AddRange(thing.Components);
        Transform transform = thing.Transform;
        for (int i = 0; i < transform.ChildCount; i++)
            UpdateTree(transform.GetChild(i).SceneObject, thing.ActiveInHierarchy, changed);
    }

    private static void Settle(List<Component> parts)
    {
        foreach (Component part in parts)
            part.SettleLive();
        foreach (Component part in parts)
            part.SettleEnabled();
    }
}
