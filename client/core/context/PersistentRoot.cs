using Engine;

namespace Kestrun;

/// <summary>
/// Creates objects at the top of the scene that stay when the scene changes. Each one is identified by its name.
/// </summary>
internal static class PersistentRoot
{
    /// <summary>
    /// Returns the object with this name, and creates it if necessary. The components are only added to a new object.
    /// </summary>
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
