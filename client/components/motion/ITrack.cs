using System.Numerics;

namespace Kestrun.Com;

/// <summary>Moves an entity along paths that come from tables or scripts.</summary>
public interface ITrack : IComponent
{
    /// <param name="path">
    /// JSON: [[path type, follows the axes of the world], parameters of this type]. If the second value is false, the path
    /// follows the direction in which the entity looks.
    /// </param>
    /// <param name="onEnd">Called without arguments when the path is over.</param>
    void GoPath(string? path, ParamsDelegate? onEnd);
    /// <summary>Follows several paths, one after another.</summary>
    void GoPath(string[]? paths, ParamsDelegate? onEnd);
    void Stop();
    void SetTargetPos(Vector3 position);
}
