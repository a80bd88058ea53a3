using System.Numerics;
using Engine;

namespace Kestrun.Com;

/// <summary>Lines for developers: the path of an entity on the server, its path on this client, and a box.</summary>
public interface IDebugDraw : IComponent
{
    void SetServerDrawLineData(Vector3[]? verts);
    /// <param name="verts">
    /// The eight corners of the box. In the index of a corner, bit 0 stands for x, bit 1 for z and bit 2 for y.
    /// </param>
    void SetDrawBoxData(Vector3[]? verts);
    void AddLocalDrawLineVert(Vector3 vert);
    void CleanLocalDrawLine();
    [Given] void DrawBound(Bounds box);
}
