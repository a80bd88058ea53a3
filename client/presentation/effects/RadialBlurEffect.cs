using Engine;

namespace Kestrun.Effect;

/// <summary>Adds a radial blur, which stretches the image away from its center.</summary>
public sealed class RadialBlurEffect : ImageEffect
{
    // The shared values of DownSampleNum, SampleDist and SampleStrength.
    public static int ChangeValue;
    public static float ChangeValue2;
    public static float ChangeValue3;

    /// <summary>How often the image is halved before it is blurred. Higher values are faster.</summary>
    public int DownSampleNum = 1;
    public float SampleDist = 0.5f;
    public float SampleStrength = 3;

    public RadialBlurEffect() => ShaderPath = ResourceDefine.postEffectRadialBlurShader;

    public override void OnValidate()
    {
        ChangeValue = DownSampleNum;
        ChangeValue2 = SampleDist;
        ChangeValue3 = SampleStrength;
    }

    protected override void OnFrame()
    {
        DownSampleNum = ChangeValue;
        SampleDist = ChangeValue2;
        SampleStrength = ChangeValue3;
    }

    protected override void DrawEffect(RenderTexture source, RenderTexture? destination)
    {
        if (SampleDist == 0 || SampleStrength == 0)
        {
            Graphics.Blit(source, destination);
            return;
        }

        material.Set("_SampleDist", SampleDist);
        material.Set("_SampleStrength", SampleStrength);
        RenderTexture smaller = GetTemporaryLike(source, halvings: DownSampleNum);
        Graphics.Blit(source, smaller);
        Graphics.Blit(smaller, destination, material, pass: 0);
        RenderTexture.ReturnTemporary(smaller);
    }
}
