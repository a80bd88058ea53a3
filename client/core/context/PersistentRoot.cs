using Engine;

namespace Kestrun;

/// <summary>Objects at the top of the scene that outlive scene changes, known by their name.</summary>
internal static class PersistentRoot
{
    /// <summary>One that a scene brought along is used as it is.</summary>
    public static SceneObject FindOrCreate(string name, params Type[] components)
    {
        SceneObject? root = SceneObject.Find(name);
        if (root != null)
            return root;
        root = new SceneObject(name, components);
        EngineObject.Persist(root);
        return root;
    }
}
