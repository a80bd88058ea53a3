using System.Numerics;
using Engine;

namespace Kestrun.Com;

/// <summary>Lines that show those who build the game where an entity is for the server, and where it went.</summary>
public interface IDebugDraw : IComponent
{
    void SetServerDrawLineData(Vector3[]? verts);
    /// <param name="verts">A box's eight corners: bit 0 of the index for x, bit 1 for z, bit 2 for y.</param>
    void SetDrawBoxData(Vector3[]? verts);
    void AddLocalDrawLineVert(Vector3 vert);
    void CleanLocalDrawLine();
    [Given] void DrawBound(Bounds box);
}
