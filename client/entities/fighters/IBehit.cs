using System.Numerics;
using Engine;
using Kestrun.Config;

namespace Kestrun.Com;

/// <summary>Where a fighter can be hit, and what is seen when he is.</summary>
public interface IBehit : IComponent
{
    bool enabled { get; }
    Bounds bound { get; }
    void HandleEffects(long hitterId, HitBoxStruct? hitBox);
    void SetBehitColor(Color color);
    /// <summary>From now on it is this box, as the model stands.</summary>
    [Given] void UpdateCollider(Vector3 center, Vector3 size);
}
