namespace Engine;

/// <summary>A thing in the scene: a name, a place in the tree, and the components that make it what it is.</summary>
public sealed class SceneObject : EngineObject
{
    public SceneObject(string name, params Type[] components) => throw new NotImplementedException();

    public Transform Transform => throw new NotImplementedException();

    /// <summary>0 to 31, see <see cref="Layers"/>; cameras, lights and queries choose by it.</summary>
    public int Layer { get; set; }
    public string Tag { get; set; } = "";
    public bool ActiveSelf => throw new NotImplementedException();
    public bool ActiveInHierarchy => throw new NotImplementedException();
    public void SetActive(bool active) => throw new NotImplementedException();

    /// <summary>Its creation hook has run when this returns (and its enabled hook, where the object is active).</summary>
    public T AddComponent<T>() where T : Component => (T)AddComponent(typeof(T));
    public Component AddComponent(Type type) => throw new NotImplementedException();

    /// <summary>The first component of a type (interfaces count too) that isn't doomed.</summary>
    public T? GetComponent<T>() where T : class => throw new NotImplementedException();
    public Component? GetComponent(Type type) => throw new NotImplementedException();
    public T GetOrAdd<T>() where T : Component => throw new NotImplementedException();
    public T[] GetComponents<T>() where T : class => throw new NotImplementedException();
    public void GetComponents<T>(List<T> into) where T : class => throw new NotImplementedException();

    /// <summary>Depth first, this object included; what was in the list goes.</summary>
    public void GetInChildren<T>(List<T> into, bool inactive = false) where T : class => throw new NotImplementedException();
    public T? GetInChildren<T>(bool inactive = false) where T : class => throw new NotImplementedException();
    /// <summary>On this object or its nearest ancestor that has one.</summary>
    public T? GetInParents<T>() where T : class => throw new NotImplementedException();

    /// <summary>By name, or by path from a root ("Canvas/Panel"); active objects first, then inactive ones.</summary>
    public static SceneObject? Find(string nameOrPath) => throw new NotImplementedException();
    public static SceneObject? FindTagged(string tag) => throw new NotImplementedException();
    public static List<SceneObject> FindAllTagged(string tag) => throw new NotImplementedException();
    public static T? FindComponent<T>() where T : class => throw new NotImplementedException();

    /// <summary>A copy of an object with its whole tree, as a root or below a parent.</summary>
    public static SceneObject Copy(SceneObject source, Transform? parent = null) => throw new NotImplementedException();
}
