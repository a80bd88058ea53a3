using System.Numerics;

namespace Kestrun.Com;

/// <summary>The name above an entity.</summary>
public interface IName : IComponent
{
    void UpdatePos(Vector3 position);
    void SetVisible(bool isShow);
}
