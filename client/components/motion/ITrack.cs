using System.Numerics;

namespace Kestrun.Com;

/// <summary>An entity's way along a path that a table or a script draws.</summary>
public interface ITrack : IComponent
{
    /// <param name="path">JSON: [[path type, ignore face], the path's own value].</param>
    /// <param name="onEnd">Called with no arguments when the path is over.</param>
    void GoPath(string? path, ParamsDelegate? onEnd);
    /// <summary>One path after another.</summary>
    void GoPath(string[]? paths, ParamsDelegate? onEnd);
    void Stop();
    void SetTargetPos(Vector3 position);
}
