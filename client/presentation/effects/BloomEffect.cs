using System.Numerics;
using Engine;

namespace Kestrun.Effect;

/// <summary>Adds a glow around the bright parts of the image.</summary>
public sealed class BloomEffect : ImageEffect
{
    public static int ChangeValue;
    public static Color ChangeValue2;
    public static Color ChangeValue3;
    public static float ChangeValue4;

    /// <summary>
    /// How often the image is halved before the glow is calculated. Higher values make the glow wider and faster to draw.
    /// </summary>
    public int DownSampleNum = 5;
    /// <summary>Colours that are darker than this don't glow.</summary>
    public Color ColorThreshold = Color.Black;
    public Color BloomColor = Color.White;
    public float BloomFactor = 0.5f;
    /// <summary>The distance between the samples of the blur, in pixels of the reduced image.</summary>
    public int SamplerScale = 1;

    public BloomEffect() => ShaderPath = ResourceDefine.postEffectBloomShader;

    public override void OnValidate() => (ChangeValue, ChangeValue2, ChangeValue3, ChangeValue4) =
        (DownSampleNum, ColorThreshold, BloomColor, BloomFactor);

    protected override void OnFrame() => (DownSampleNum, ColorThreshold, BloomColor, BloomFactor) =
        (ChangeValue, ChangeValue2, ChangeValue3, ChangeValue4);

    protected override void DrawEffect(RenderTexture source, RenderTexture? destination)
    {
        RenderTexture a = GetReducedTexture(source, DownSampleNum), b = GetReducedTexture(source, DownSampleNum);
        Graphics.Blit(source, a);
        material.Set("_colorThreshold", ColorThreshold);
        Graphics.Blit(a, b, material, 0);
        material.Set("_offsets", new Vector4(0, SamplerScale, 0, 0));
        Graphics.Blit(b, a, material, 1);
        material.Set("_offsets", new Vector4(SamplerScale, 0, 0, 0));
        Graphics.Blit(a, b, material, 1);

        material.Set("_BlurTex", b);
        material.Set("_bloomColor", BloomColor);
        material.Set("_bloomFactor", BloomFactor);
        Graphics.Blit(source, destination, material, 2);
        RenderTexture.ReturnTemporary(a);
        RenderTexture.ReturnTemporary(b);
    }
}
