using System.Numerics;

namespace Kestrun.Com;

/// <summary>Keeps the plate with an entity's name above it.</summary>
public sealed class KxName() : KxComponent(COM_NAME), IName
{
    public void UpdatePos(Vector3 position) => throw new NotImplementedException();
    public void SetVisible(bool isShow) => throw new NotImplementedException();
}
