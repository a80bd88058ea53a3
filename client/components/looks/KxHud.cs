using System.Numerics;

namespace Kestrun.Com;

/// <summary>Moves and shows texts and pictures with the entity that they belong to.</summary>
public sealed class KxHud() : KxComponent(COM_HUD), IHud
{
    public void AddRelation(int hudInstanceId) => throw new NotImplementedException();
    public void ClearRelations() => throw new NotImplementedException();
    public void UpdatePos(Vector3 position) => throw new NotImplementedException();
    public void SetVisible(bool isShow) => throw new NotImplementedException();
}
