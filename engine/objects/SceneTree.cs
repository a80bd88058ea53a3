namespace Engine;

/// <summary>The roots of all trees in the scene, and the searches that begin there.</summary>
internal static class SceneTree
{
    /// <summary>Persistent ones included.</summary>
    public static List<Transform> Roots { get; } = [];

    /// <summary>Active objects first, then inactive ones.</summary>
    public static SceneObject? Find(string nameOrPath)
    {
        ReadOnlySpan<char> path = nameOrPath.AsSpan().TrimStart('/');
        if (path.IsEmpty)
            return null;
        return Find(path, active: true) ?? Find(path, active: false);
    }

    /// <summary>Only active objects count.</summary>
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

    /// <summary>Destroys all objects that a scene change doesn't spare, or really all of them.</summary>
    public static void Clear(bool persistentToo)
    {
        // Last hooks may create objects, which belong to the old scene too.
        for (int pass = 0; pass < 8; pass++)
        {
            List<Transform> going = Roots.FindAll(root => persistentToo || !root.SceneObject.IsPersistent);
            if (going.Count == 0)
                return;
            Roots.RemoveAll(root => persistentToo || !root.SceneObject.IsPersistent);
            foreach (Transform root in going)
                EngineObject.Destroy(root.SceneObject);
            Doomed.BuryAll();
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
