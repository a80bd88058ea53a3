using System.Numerics;

namespace Kestrun.Com;

/// <summary>The texts and images above entities, each with a number. The implementation draws them.</summary>
public interface IHudMeshes
{
    /// <returns>False if there is no text or image with this number any more.</returns>
    bool TryMoveHudMesh(int instanceId, Vector3 anchor);
    void SetHudMeshActive(int instanceId, bool isActive);
}
