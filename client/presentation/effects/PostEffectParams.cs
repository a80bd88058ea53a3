using System.Numerics;

namespace Kestrun.Effect;

/// <summary>The effects of a <see cref="KxPostEffect"/>.</summary>
public enum PostEffectType
{
    Bloom = 0,
    WaterWave = 1,
    RadialBlur = 2,
}

/// <summary>Everything but the middle streams away from there.</summary>
[Serializable]
public sealed class RadialBlurParams
{
    public bool enable;
    public float sampleDist = 0.5f;
    public float sampleStrength = 2;

    public static RadialBlurParams Default() => new();
}

/// <summary>A ring of water runs over the picture.</summary>
[Serializable]
public sealed class WaterWaveParams
{
    public bool enable;
    public float distanceFactor = 40;
    public float timeFactor = 25;
    public float totalFactor = 0.7f;
    public float waveWidth = 0.4f;
    public float waveSpeed = 0.7f;
    /// <summary>0 to 1 from the lower left.</summary>
    public Vector2 startPos = new(0.5f, 0.5f);

    public static WaterWaveParams Default() => new();
}

/// <summary>Things whose shaders have the tag "Bloom" glow.</summary>
[Serializable]
public sealed class BloomParams
{
    public bool enable;
    /// <summary>How often the glow is made smaller, and so wider.</summary>
    public int iterations = 2;
    public float startDownSampleScale = 0.25f;
    public float downSampleScale = 0.5f;
    public float threshold = 0.2f;
    public float intensity = 0.8f;
    public bool upSample;
    public bool boxSample;

    public static BloomParams Default() => new();
}
