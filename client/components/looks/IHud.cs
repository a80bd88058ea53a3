using System.Numerics;

namespace Kestrun.Com;

/// <summary>The texts and images that scripts show above an entity.</summary>
public interface IHud : IComponent
{
    void AddRelation(int hudInstanceId);
    void ClearRelations();
    void UpdatePos(Vector3 position);
    void SetVisible(bool isShow);
}
