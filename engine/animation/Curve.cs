namespace Engine;

internal enum CurveKind { Position, Rotation, Scale }

/// <summary>How one value of one node goes through a clip: straight from key to key.</summary>
/// <param name="Path">From the object that plays, such as "Bip001/Bip001 Spine"; "" for that object itself.</param>
/// <param name="Times">In ascending order; two keys of the same time make a jump.</param>
internal sealed record Curve(string Path, CurveKind Kind, float[] Times, Vector4[] Values);
