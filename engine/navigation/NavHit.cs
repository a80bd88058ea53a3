namespace Engine;

/// <summary>The result of a search on the navigation mesh.</summary>
/// <param name="Normal">The direction away from the wall that was hit; up if there is no wall.</param>
/// <param name="Area">The index of the kind of ground. It is always 0, because the whole surface is of one
/// kind.</param>
public record struct NavHit(Vector3 Position, Vector3 Normal, float Distance, int Area, bool Hit);
