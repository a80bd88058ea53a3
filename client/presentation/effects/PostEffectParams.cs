using System.Numerics;

namespace Kestrun.Effect;

/// <summary>The effects that a <see cref="KxPostEffect"/> can apply.</summary>
public enum PostEffectType
{
    Bloom = 0,
    WaterWave = 1,
    RadialBlur = 2,
}

/// <summary>Settings of the radial blur, which stretches the image away from its center.</summary>
[Serializable]
public sealed class RadialBlurParams
{
    public bool enable;
    public float sampleDist = 0.5f;
    public float sampleStrength = 2;

    public static RadialBlurParams Default() => new();
}

/// <summary>Settings of the water wave, a ring that moves across the image and distorts it.</summary>
[Serializable]
public sealed class WaterWaveParams
{
    public bool enable;
    public float distanceFactor = 40;
    public float timeFactor = 25;
    public float totalFactor = 0.7f;
    public float waveWidth = 0.4f;
    public float waveSpeed = 0.7f;
    /// <summary>
    /// The position where the wave starts: (0, 0) is the lower left corner of the screen, (1, 1) the upper right one.
    /// </summary>
    public Vector2 startPos = new(0.5f, 0.5f);

    public static WaterWaveParams Default() => new();
}

/// <summary>Settings of the glow around objects whose shaders have the tag "Bloom".</summary>
[Serializable]
public sealed class BloomParams
{
    public bool enable;
    /// <summary>How often the image of the glow is reduced. Higher values make the glow wider.</summary>
    public int iterations = 2;
    public float startDownSampleScale = 0.25f;
    public float downSampleScale = 0.5f;
    public float threshold = 0.2f;
    public float intensity = 0.8f;
    public bool upSample;
    public bool boxSample;

    public static BloomParams Default() => new();
}
