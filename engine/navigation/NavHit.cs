namespace Engine;

/// <param name="Normal">Away from the wall that was hit; up where there is none.</param>
/// <param name="Area">The number of the surface's kind. All of it is of the first one, 0.</param>
public record struct NavHit(Vector3 Position, Vector3 Normal, float Distance, int Area, bool Hit);
