using System.Numerics;

namespace Kestrun.Com;

/// <summary>Moves an entity along paths that come from tables or scripts.</summary>
public interface ITrack : IComponent
{
    /// <param name="path">JSON: [[path type, true if the entity doesn't turn], parameters of this type].</param>
    /// <param name="onEnd">Called without arguments when the path is over.</param>
    void GoPath(string? path, ParamsDelegate? onEnd);
    /// <summary>Follows several paths, one after another.</summary>
    void GoPath(string[]? paths, ParamsDelegate? onEnd);
    void Stop();
    void SetTargetPos(Vector3 position);
}
