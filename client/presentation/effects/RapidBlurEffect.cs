using Engine;

namespace Kestrun.Effect;

/// <summary>Blurs the whole image, for example the world behind a menu.</summary>
public sealed class RapidBlurEffect : ImageEffect
{
    // The shared values of DownSampleNum, BlurSpreadSize and BlurIterations.
    public static int ChangeValue;
    public static float ChangeValue2;
    public static int ChangeValue3;

    // The passes of the shader.
    private const int REDUCE_PASS = 0;
    private const int VERTICAL_PASS = 1;
    private const int HORIZONTAL_PASS = 2;

    /// <summary>How often the image is halved before it is blurred. Higher values are softer and faster.</summary>
    public int DownSampleNum = 2;
    public float BlurSpreadSize = 3;
    public int BlurIterations = 3;
    /// <summary>
    /// The factor by which each iteration changes the brightness. This setting isn't shared between instances.
    /// </summary>
    public float Brightness = 1;

    public RapidBlurEffect() => ShaderPath = "Shader/Kestrun/PostEffect/RapidBlurEffect.shader";

    public override void OnValidate()
    {
        ChangeValue = DownSampleNum;
        ChangeValue2 = BlurSpreadSize;
        ChangeValue3 = BlurIterations;
    }

    protected override void OnFrame()
    {
        DownSampleNum = ChangeValue;
        BlurSpreadSize = ChangeValue2;
        BlurIterations = ChangeValue3;
    }

    /// <summary>
    /// Makes the camera draw the world with fewer pixels, because the image is reduced for the blur anyway. In the
    /// first frame the shader isn't loaded yet. The camera then draws all pixels, because the large ones would be
    /// visible without the blur.
    /// </summary>
    protected override void OnBeforeRender(Camera camera) => camera.ResolutionDivisor = CurShader == null ? 1 : 1 << DownSampleNum;

    protected override void OnDisabled()
    {
        base.OnDisabled();
        Camera? camera = GetComponent<Camera>();
        if (camera != null)
            camera.ResolutionDivisor = 1;
    }

    protected override void DrawEffect(RenderTexture source, RenderTexture? destination)
    {
        float spread = BlurSpreadSize / (1 << DownSampleNum);
        // The camera has already drawn a reduced image, so these textures have the same size.
        RenderTexture result = GetTemporaryLike(source, halvings: 0);
        RenderTexture vertical = GetTemporaryLike(source, halvings: 0);
        material.Set("_DownSampleValue", spread);
        Graphics.Blit(source, result, material, REDUCE_PASS);
        for (int i = 0; i < BlurIterations; i++)
        {
            material.Set("_DownSampleValue", spread + i);
            material.Set("_Brightness", 1);
            Graphics.Blit(result, vertical, material, VERTICAL_PASS);
            material.Set("_Brightness", Brightness);
            Graphics.Blit(vertical, result, material, HORIZONTAL_PASS);
        }
        Graphics.Blit(result, destination);
        RenderTexture.ReturnTemporary(result);
        RenderTexture.ReturnTemporary(vertical);
    }
}
