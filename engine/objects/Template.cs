namespace Engine;

/// <summary>A tree of objects that is stored as an asset. The scene can contain any number of copies of it.</summary>
public sealed class Template : EngineObject
{
    private static int mBuildDepth;

    private Template(string name, SceneObject root)
    {
        Name = name;
        Root = root;
    }

    /// <summary>
    /// The root of the original tree. Code can look up data in the tree, such as the clips of an animation file. The
    /// hooks of the original objects never run, and searches in the scene don't find them. If one of them is changed,
    /// all later copies have the change too.
    /// </summary>
    public SceneObject Root { get; }
    internal static bool IsBuilding => mBuildDepth > 0;

    /// <summary>
    /// Creates a template from the objects that a function creates. The hooks of these objects don't run, only those of
    /// their copies.
    /// </summary>
    internal static Template Build(string name, Func<SceneObject> build) => new(name, BuildWithoutHooks(build));

    /// <summary>Calls a function that creates objects, without running the hooks of these objects.</summary>
    internal static SceneObject BuildWithoutHooks(Func<SceneObject> build)
    {
        mBuildDepth++;
        try
        {
            return build();
        }
        finally
        {
            mBuildDepth--;
        }
    }

    /// <summary>
    /// Copies the objects into the scene. The copies share meshes, materials and other assets with the original.
    /// </summary>
    public SceneObject Instantiate(Transform? parent = null) => Copier.Copy(Root, parent);
}
