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

    public static void Reset() => Clear(persistentToo: true);

    /// <summary>
    /// Destroys all objects of the scene. Objects that stay when the scene changes are destroyed only if
    /// <paramref name="persistentToo"/> is set.
    /// </summary>
    public static void Clear(bool persistentToo)
    {
        // Last hooks can create new objects. These belong to the old scene too, so destroy them in the next pass.
        for (int pass = 0; pass < 8; pass++)
        {
            List<Transform> going = Roots.FindAll(root => persistentToo || !root.SceneObject.IsPersistent);
            if (going.Count == 0)
                return;
            Roots.RemoveAll(root => persistentToo || !root.SceneObject.IsPersistent);
            foreach (Transform root in going)
                EngineObject.Destroy(root.SceneObject);
            DestructionQueue.RunLastHooks();
        }
        Log.Error("Objects go on creating others when they are destroyed.");
    }

    private static SceneObject? Find(ReadOnlySpan<char> path, bool active)
    {
        bool isPath = path.Contains('/');
        foreach (Transform root in Roots)
            if ((isPath ? FindPath(root, path, active) : FindName(root, path, active)) is { } found)
                return found;
        return null;
    }

    private static SceneObject? FindName(Transform at, ReadOnlySpan<char> name, bool active)
    {
        if (active && !at.SceneObject.ActiveInHierarchy)
            return null;
        if (name.SequenceEqual(at.Name))
            return at.SceneObject;
        for (int i = 0; i < at.ChildCount; i++)
            if (FindName(at.GetChild(i), name, active) is { } found)
                return found;
        return null;
    }

    private static SceneObject? FindPath(Transform at, ReadOnlySpan<char> path, bool active)
    {
        if (active && !at.SceneObject.ActiveInHierarchy)
            return null;
        int slash = path.IndexOf('/');
        if (!(slash < 0 ? path : path[..slash]).SequenceEqual(at.Name))
            return null;
        if (slash < 0)
            return at.SceneObject;
        for (int i = 0; i < at.ChildCount; i++)
            if (FindPath(at.GetChild(i), path[(slash + 1)..], active) is { } found)
                return found;
        return null;
    }

    private static SceneObject? FindTagged(Transform at, string tag)
    {
        if (!at.SceneObject.ActiveInHierarchy)
            return null;
        if (at.SceneObject.Tag == tag)
            return at.SceneObject;
        for (int i = 0; i < at.ChildCount; i++)
            if (FindTagged(at.GetChild(i), tag) is { } found)
                return found;
        return null;
    }
}
