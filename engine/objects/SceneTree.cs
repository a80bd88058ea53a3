namespace Engine;

/// <summary>The root objects of the scene, and methods that search the whole scene.</summary>
internal static class SceneTree
{
    /// <summary>The transforms of all root objects, including those that stay when the scene changes.</summary>
    public static List<Transform> Roots { get; } = [];

    /// <summary>
    /// Finds an object by name, or by path from a root. Active objects take precedence over inactive ones.
    /// </summary>
    public static SceneObject? Find(string nameOrPath)
    {
        ReadOnlySpan<char> path = nameOrPath.AsSpan().TrimStart('/');
        if (path.IsEmpty)
            return null;
        return Find(path, active: true) ?? Find(path, active: false);
    }

    /// <summary>Finds the first active object with a tag.</summary>
    public static SceneObject? FindTagged(string tag)
    {
        foreach (Transform root in Roots)
            if (FindTagged(root, tag) is { } found)
                return found;
        return null;
    }

    public static T? FindComponent<T>() where T : class
    {
        foreach (Transform root in Roots)
            if (root.SceneObject.GetInChildren<T>() is { } found)
                return found;
        return null;
    }

    public static void Reset() => Clear(includePersistent: true);

    /// <summary>
    /// Destroys all objects of the scene. Objects that stay when the scene changes are destroyed only if
    /// <paramref name="includePersistent"/> is true.
    /// </summary>
    public static void Clear(bool includePersistent)
    {
        const int MAX_PASSES = 8;
        // Last hooks can create new objects. These belong to the old scene too, so destroy them in the next pass.
        for (int pass = 0; pass < MAX_PASSES; pass++)
        {
            List<Transform> destroyed = Roots.FindAll(root => includePersistent || !root.SceneObject.IsPersistent);
            if (destroyed.Count == 0)
                return;
            Roots.RemoveAll(root => includePersistent || !root.SceneObject.IsPersistent);
            foreach (Transform root in destroyed)
                EngineObject.Destroy(root.SceneObject);
            DestructionQueue.RunLastHooks();
        }
        Log.Error("The scene can't be cleared: destroyed objects create new ones again and again.");
    }

    /// <param name="active">True to search only active objects, false to search all.</param>
    private static SceneObject? Find(ReadOnlySpan<char> path, bool active)
    {
        bool isPath = path.Contains('/');
        foreach (Transform root in Roots)
        {
            SceneObject? found = isPath ? FindPath(root, path, active) : FindName(root, path, active);
            if (found is not null)
                return found;
        }
        return null;
    }

    /// <summary>Searches an object and all its descendants for a name.</summary>
    private static SceneObject? FindName(Transform root, ReadOnlySpan<char> name, bool active)
    {
        if (active && !root.SceneObject.ActiveInHierarchy)
            return null;
        if (name.SequenceEqual(root.Name))
            return root.SceneObject;
        for (int i = 0; i < root.ChildCount; i++)
            if (FindName(root.GetChild(i), name, active) is { } found)
                return found;
        return null;
    }

    /// <summary>Follows a path whose first part must be the name of the given object.</summary>
    private static SceneObject? FindPath(Transform start, ReadOnlySpan<char> path, bool active)
    {
        if (active && !start.SceneObject.ActiveInHierarchy)
            return null;
        int slash = path.IndexOf('/');
        ReadOnlySpan<char> firstName = slash < 0 ? path : path[..slash];
        if (!firstName.SequenceEqual(start.Name))
            return null;
        if (slash < 0)
            return start.SceneObject;
        ReadOnlySpan<char> rest = path[(slash + 1)..];
        for (int i = 0; i < start.ChildCount; i++)
            if (FindPath(start.GetChild(i), rest, active) is { } found)
                return found;
        return null;
    }

    private static SceneObject? FindTagged(Transform root, string tag)
    {
        if (!root.SceneObject.ActiveInHierarchy)
            return null;
        if (root.SceneObject.Tag == tag)
            return root.SceneObject;
        for (int i = 0; i < root.ChildCount; i++)
            if (FindTagged(root.GetChild(i), tag) is { } found)
                return found;
        return null;
    }
}
