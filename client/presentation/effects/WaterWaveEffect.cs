using System.Numerics;
using Engine;

namespace Kestrun.Effect;

/// <summary>A ring of water runs over the picture, from the moment at which this is switched on.</summary>
public sealed class WaterWaveEffect : ImageEffect
{
    public static float ChangeValue;
    public static float ChangeValue2;
    public static float ChangeValue3;
    public static float ChangeValue4;
    public static float ChangeValue5;

    /// <summary>How close the waves of the ring lie.</summary>
    public float DistanceFactor = 40;
    /// <summary>How fast they run through it.</summary>
    public float TimeFactor = 25;
    /// <summary>How far they move the picture.</summary>
    public float TotalFactor = 0.7f;
    public float WaveWidth = 0.4f;
    public float WaveSpeed = 0.7f;
    /// <summary>Where it begins; 0 to 1 from the lower left.</summary>
    public Vector4 startPos = new(0.5f, 0.5f, 0, 0);
    private double waveStartTime;

    public WaterWaveEffect() => ShaderPath = ResourceDefine.postEffectWaterWaveShader;

    public override void OnValidate() => (ChangeValue, ChangeValue2, ChangeValue3, ChangeValue4, ChangeValue5) =
        (DistanceFactor, TimeFactor, TotalFactor, WaveWidth, WaveSpeed);

    protected override void OnEnabled() => waveStartTime = Time.ExactNow;

    protected override void OnFrame() => (DistanceFactor, TimeFactor, TotalFactor, WaveWidth, WaveSpeed) =
        (ChangeValue, ChangeValue2, ChangeValue3, ChangeValue4, ChangeValue5);

    protected override void Draw(RenderTexture source, RenderTexture? destination)
    {
        material.Set("_distanceFactor", DistanceFactor);
        material.Set("_timeFactor", TimeFactor);
        material.Set("_totalFactor", TotalFactor);
        material.Set("_waveWidth", WaveWidth);
        material.Set("_curWaveDis", (float)(Time.ExactNow - waveStartTime) * WaveSpeed);
        material.Set("_startPos", startPos);
        Graphics.Blit(source, destination, material);
    }
}
