using System.Numerics;
using Engine;
using Kestrun.Config;

namespace Kestrun.Com;

/// <summary>The collider with which a fighter can be hit, and the effects that hits show.</summary>
public interface IBehit : IComponent
{
    bool enabled { get; }
    Bounds bound { get; }
    void HandleEffects(long attackerId, HitBoxStruct? hitBox);
    void SetBehitColor(Color color);
    /// <summary>Replaces the collider with a box in the model's space.</summary>
    [Given] void UpdateCollider(Vector3 center, Vector3 size);
}
