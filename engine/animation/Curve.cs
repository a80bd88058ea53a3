namespace Engine;

internal enum CurveKind { Position, Rotation, Scale }

/// <summary>The values of one property of a node over time, interpolated linearly between the keys.</summary>
/// <param name="Path">
/// The node's path below the object that plays the clip, such as "Bip001/Bip001 Spine"; "" is that object itself.
/// </param>
/// <param name="Times">
/// The time of each key in seconds, in ascending order. Two keys with the same time make the value jump.
/// </param>
internal sealed record Curve(string Path, CurveKind Kind, float[] Times, Vector4[] Values);
