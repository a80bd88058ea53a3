using System.Numerics;
using Engine;

namespace Kestrun.Effect;

/// <summary>
/// Shows a ring of water that moves across the image and distorts it. The ring starts when the component is enabled.
/// </summary>
public sealed class WaterWaveEffect : ImageEffect
{
    // The shared values of DistanceFactor, TimeFactor, TotalFactor, WaveWidth and WaveSpeed.
    public static float ChangeValue;
    public static float ChangeValue2;
    public static float ChangeValue3;
    public static float ChangeValue4;
    public static float ChangeValue5;

    /// <summary>The number of waves within the ring. Higher values put them closer together.</summary>
    public float DistanceFactor = 40;
    /// <summary>How fast the waves move within the ring.</summary>
    public float TimeFactor = 25;
    /// <summary>How much the waves distort the image.</summary>
    public float TotalFactor = 0.7f;
    public float WaveWidth = 0.4f;
    public float WaveSpeed = 0.7f;
    /// <summary>
    /// The position where the ring starts: (0, 0) is the lower left corner of the screen, (1, 1) the upper right one.
    /// </summary>
    public Vector4 startPos = new(0.5f, 0.5f, 0, 0);
    private double waveStartTime;

    public WaterWaveEffect() => ShaderPath = ResourceDefine.postEffectWaterWaveShader;

    public override void OnValidate()
    {
        ChangeValue = DistanceFactor;
        ChangeValue2 = TimeFactor;
        ChangeValue3 = TotalFactor;
        ChangeValue4 = WaveWidth;
        ChangeValue5 = WaveSpeed;
    }

    protected override void OnEnabled() => waveStartTime = Time.ExactNow;

    protected override void OnFrame()
    {
        DistanceFactor = ChangeValue;
        TimeFactor = ChangeValue2;
        TotalFactor = ChangeValue3;
        WaveWidth = ChangeValue4;
        WaveSpeed = ChangeValue5;
    }

    protected override void DrawEffect(RenderTexture source, RenderTexture? destination)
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
