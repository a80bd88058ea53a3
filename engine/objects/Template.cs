namespace Engine;

/// <summary>An object tree kept as an asset, to be copied into the scene as often as needed.</summary>
public sealed class Template : EngineObject
{
    private static int mBuilders;

    private Template(string name, SceneObject root)
    {
        Name = name;
        Root = root;
    }

    /// <summary>
    /// The tree as it is kept, to look things up in, such as the clips of a file of motions. No hook ran in it, and
    /// nothing in the scene finds it. Whoever changes it changes all copies to come.
    /// </summary>
    public SceneObject Root { get; }
    internal static bool IsBuilding => mBuilders > 0;

    /// <summary>Keeps what is built inside as a template: objects made there sleep until they are copied.</summary>
    internal static Template Build(string name, Func<SceneObject> build) => new(name, Dormant(build));

    /// <summary>Builds objects that sleep for now.</summary>
    internal static SceneObject Dormant(Func<SceneObject> build)
    {
        mBuilders++;
        try
        {
            return build();
        }
        finally
        {
            mBuilders--;
        }
    }

    /// <summary>Copies objects, components and flags; meshes, materials and other assets stay shared.</summary>
    public SceneObject Instantiate(Transform? parent = null) => Copier.Copy(Root, parent);
}
