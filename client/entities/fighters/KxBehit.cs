using System.Numerics;
using Engine;
using Kestrun.Config;

namespace Kestrun.Com;

/// <summary>Makes of a blow all that is seen of it.</summary>
public sealed class KxBehit() : KxComponent(COM_BEHIT), IBehit
{
    public bool enabled => throw new NotImplementedException();
    public Bounds bound => throw new NotImplementedException();

    public void HandleEffects(long hitterId, HitBoxStruct? hitBox) => throw new NotImplementedException();
    public void SetBehitColor(Color color) => throw new NotImplementedException();
    public void UpdateCollider(Vector3 center, Vector3 size) => throw new NotImplementedException();
}
