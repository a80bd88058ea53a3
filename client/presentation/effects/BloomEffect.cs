using System.Numerics;
using Engine;

namespace Kestrun.Effect;

/// <summary>Adds a glow around the bright parts of the image.</summary>
public sealed class BloomEffect : ImageEffect
{
    // The shared values of DownSampleNum, ColorThreshold, BloomColor and BloomFactor.
    public static int ChangeValue;
    public static Color ChangeValue2;
    public static Color ChangeValue3;
    public static float ChangeValue4;

    // The passes of the shader.
    private const int EXTRACT_PASS = 0;
    private const int BLUR_PASS = 1;
    private const int COMBINE_PASS = 2;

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

    public override void OnValidate()
    {
        ChangeValue = DownSampleNum;
        ChangeValue2 = ColorThreshold;
        ChangeValue3 = BloomColor;
        ChangeValue4 = BloomFactor;
    }

    protected override void OnFrame()
    {
        DownSampleNum = ChangeValue;
        ColorThreshold = ChangeValue2;
        BloomColor = ChangeValue3;
        BloomFactor = ChangeValue4;
    }

    protected override void DrawEffect(RenderTexture source, RenderTexture? destination)
    {
        // Each step reads one of these textures and draws to the other.
        RenderTexture reduced = GetTemporaryLike(source, halvings: DownSampleNum);
        RenderTexture glow = GetTemporaryLike(source, halvings: DownSampleNum);
        Graphics.Blit(source, reduced);
        material.Set("_colorThreshold", ColorThreshold);
        Graphics.Blit(reduced, glow, material, EXTRACT_PASS);
        // Blur the glow vertically, and then horizontally.
        material.Set("_offsets", new Vector4(0, SamplerScale, 0, 0));
        Graphics.Blit(glow, reduced, material, BLUR_PASS);
        material.Set("_offsets", new Vector4(SamplerScale, 0, 0, 0));
        Graphics.Blit(reduced, glow, material, BLUR_PASS);

        material.Set("_BlurTex", glow);
        material.Set("_bloomColor", BloomColor);
        material.Set("_bloomFactor", BloomFactor);
        Graphics.Blit(source, destination, material, COMBINE_PASS);
        RenderTexture.ReturnTemporary(reduced);
        RenderTexture.ReturnTemporary(glow);
    }
}
