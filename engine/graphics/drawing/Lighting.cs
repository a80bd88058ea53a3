namespace Engine;

/// <summary>What light may get to a part of a thing; the less, the less pixels have to do there.</summary>
internal enum Lighting
{
    Full,
    /// <summary>Shadows may fall there.</summary>
    Shadowed,
    /// <summary>The sun never gets there.</summary>
    Sunless,
    /// <summary>Nor does what the keywords of <see cref="KeywordReach"/> stand for.</summary>
    Dark,
}
