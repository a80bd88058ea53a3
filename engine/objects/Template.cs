namespace Engine;

/// <summary>An object tree kept as an asset, to be copied into the scene as often as needed.</summary>
public sealed class Template : EngineObject
{
    /// <summary>Copies objects, components and flags; meshes, materials and other assets stay shared.</summary>
    public SceneObject Instantiate(Transform? parent = null) => throw new NotImplementedException();
}
