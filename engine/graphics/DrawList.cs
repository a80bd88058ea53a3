namespace Engine;

/// <summary>
/// What one camera is about to draw. A renderer puts its parts in when it is in view (<see cref="Renderer.Collect"/>);
/// the list sorts them and draws alike ones in one call.
/// </summary>
internal sealed class DrawList
{
    /// <summary>Adds a run of a buffer's indices, such as particles, a band or a canvas that stands in the world.</summary>
    /// <param name="transform">From the vertices' space to the world.</param>
    /// <param name="center">A point in the world by whose distance transparent parts are sorted.</param>
    /// <param name="order">Comes before the distance among transparent parts of one queue; higher is drawn later.</param>
    /// <param name="texture">Takes the place of the material's "_MainTex"; null keeps it.</param>
    /// <param name="scissor">In pixels of the target; null for all of it.</param>
    public void Add(DrawBuffer buffer, int first, int count, in Matrix4x4 transform, Vector3 center, Material? material,
        int order = 0, Texture? texture = null, Rect? scissor = null) => throw new NotImplementedException();
}
