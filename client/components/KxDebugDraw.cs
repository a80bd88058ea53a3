using System.Numerics;
using Engine;

namespace Kestrun.Com;

/// <summary>Keeps lines around an entity and draws them when asked.</summary>
public sealed class KxDebugDraw() : KxComponent(COM_DEBUG_DRAW), IDebugDraw
{
    public void SetServerDrawLineData(Vector3[]? verts) => throw new NotImplementedException();
    public void SetDrawBoxData(Vector3[]? verts) => throw new NotImplementedException();
    public void AddLocalDrawLineVert(Vector3 vert) => throw new NotImplementedException();
    public void CleanLocalDrawLine() => throw new NotImplementedException();
    public void DrawBound(Bounds box) => throw new NotImplementedException();
    public void DrawPathLine() => throw new NotImplementedException();
    public void DrawBox() => throw new NotImplementedException();
}
