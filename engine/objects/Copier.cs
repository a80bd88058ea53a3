namespace Engine;

/// <summary>Copies trees of objects. What points into the tree points into the copy afterwards.</summary>
internal static class Copier
{
    public static SceneObject Copy(SceneObject source, Transform? parent) => throw new NotImplementedException();
}
