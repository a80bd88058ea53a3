using System.Numerics;

namespace Kestrun.Com;

/// <summary>The plate with an entity's name.</summary>
public interface IName : IComponent
{
    void UpdatePos(Vector3 position);
    void SetVisible(bool isShow);
}
