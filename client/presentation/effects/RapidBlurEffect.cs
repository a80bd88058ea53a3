using Engine;

namespace Kestrun.Effect;

/// <summary>Blurs all of the picture, such as the world behind a menu.</summary>
public sealed class RapidBlurEffect : ImageEffect
{
    public static int ChangeValue;
    public static float ChangeValue2;
    public static int ChangeValue3;

    /// <summary>How often the picture is halved before: the more, the softer and the cheaper.</summary>
    public int DownSampleNum = 2;
    public float BlurSpreadSize = 3;
    public int BlurIterations = 3;
    /// <summary>Counts anew with each iteration. All instances have their own.</summary>
    public float Brightness = 1;

    public RapidBlurEffect() => ShaderPath = "Shader/Kestrun/PostEffect/RapidBlurEffect.shader";

    public override void OnValidate() =>
        (ChangeValue, ChangeValue2, ChangeValue3) = (DownSampleNum, BlurSpreadSize, BlurIterations);

    protected override void OnFrame() =>
        (DownSampleNum, BlurSpreadSize, BlurIterations) = (ChangeValue, ChangeValue2, ChangeValue3);

    /// <summary>
    /// What is made smaller needn't be drawn large. In the frame in which it comes it has no shader yet: nothing would blur the squares.
    /// </summary>
    protected override void OnBeforeRender(Camera camera) => camera.Coarseness = CurShader == null ? 1 : 1 << DownSampleNum;

    protected override void OnDisabled()
    {
        base.OnDisabled();
        Camera? camera = GetComponent<Camera>();
        if (camera != null)
            camera.Coarseness = 1;
    }

    protected override void Draw(RenderTexture source, RenderTexture? destination)
    {
        float spread = BlurSpreadSize / (1 << DownSampleNum);
        RenderTexture a = Smaller(source, 0), b = Smaller(source, 0);
        material.Set("_DownSampleValue", spread);
        Graphics.Blit(source, a, material, 0);
        for (int i = 0; i < BlurIterations; i++)
        {
            material.Set("_DownSampleValue", spread + i);
            material.Set("_Brightness", 1);
            Graphics.Blit(a, b, material, 1);
            material.Set("_Brightness", Brightness);
            Graphics.Blit(b, a, material, 2);
        }
        Graphics.Blit(a, destination);
        RenderTexture.ReturnTemporary(a);
        RenderTexture.ReturnTemporary(b);
    }
}
