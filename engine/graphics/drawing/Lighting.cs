namespace Engine;

/// <summary>
/// The light that can reach a part of an object. The less light there is, the less the shaders have to compute.
/// </summary>
internal enum Lighting
{
    Full,
    /// <summary>Shadows may fall on the part.</summary>
    Shadowed,
    /// <summary>The sun never reaches the part.</summary>
    Sunless,
    /// <summary>The sun never reaches the part, and no keyword of <see cref="KeywordAreas"/> applies there.</summary>
    Dark,
}
