using System.Numerics;

namespace Kestrun.Com;

/// <summary>Moves an entity along paths.</summary>
public sealed class KxTrack() : KxComponent(COM_TRACK), ITrack
{
    public void GoPath(string? path, ParamsDelegate? onEnd) => throw new NotImplementedException();
    public void GoPath(string[]? paths, ParamsDelegate? onEnd) => throw new NotImplementedException();
    public void Stop() => throw new NotImplementedException();
    public void SetTargetPos(Vector3 position) => throw new NotImplementedException();

    /// <summary>How paths of a type are held to the ground, in place of the usual way.</summary>
    public void SetLimitToMesh(PathType type, bool x, bool y, bool z, bool isYLimitToMeshUp) =>
        throw new NotImplementedException();
    public void Pause() => throw new NotImplementedException();
    public void Restore() => throw new NotImplementedException();
}
