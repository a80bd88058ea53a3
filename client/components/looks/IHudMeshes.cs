using System.Numerics;

namespace Kestrun.Com;

/// <summary>What keeps the texts and pictures that hang above entities, each by its number.</summary>
public interface IHudMeshes
{
    /// <returns>False when there is none of that number any more.</returns>
    bool TryMoveHudMesh(int instanceId, Vector3 anchor);
    void SetHudMeshActive(int instanceId, bool isActive);
}
