using Engine;

namespace Kestrun.Effect;

/// <summary>Everything but the middle of the picture streams away from there.</summary>
public sealed class RadialBlurEffect : ImageEffect
{
    public static int ChangeValue;
    public static float ChangeValue2;
    public static float ChangeValue3;

    /// <summary>How often the picture is halved before, which makes it cheaper.</summary>
    public int DownSampleNum = 1;
    public float SampleDist = 0.5f;
    public float SampleStrength = 3;

    public RadialBlurEffect() => ShaderPath = ResourceDefine.postEffectRadialBlurShader;

    public override void OnValidate() =>
        (ChangeValue, ChangeValue2, ChangeValue3) = (DownSampleNum, SampleDist, SampleStrength);

    protected override void OnFrame() =>
        (DownSampleNum, SampleDist, SampleStrength) = (ChangeValue, ChangeValue2, ChangeValue3);

    protected override void Draw(RenderTexture source, RenderTexture? destination)
    {
        if (SampleDist == 0 || SampleStrength == 0)
        {
            Graphics.Blit(source, destination);
            return;
        }
        material.Set("_SampleDist", SampleDist);
        material.Set("_SampleStrength", SampleStrength);
        RenderTexture smaller = Smaller(source, DownSampleNum);
        Graphics.Blit(source, smaller);
        Graphics.Blit(smaller, destination, material, 0);
        RenderTexture.ReturnTemporary(smaller);
    }
}
