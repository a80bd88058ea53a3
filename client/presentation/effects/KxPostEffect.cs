using System.Numerics;
using Engine;

namespace Kestrun.Effect;

/// <summary>
/// Applies up to three effects to the image of its camera. If the camera draws into a texture, the effects change that
/// texture. Otherwise the camera draws into a texture of this component, which is then drawn to the screen.
/// </summary>
public sealed partial class KxPostEffect : Behaviour
{
    public const string megaShaderPath = "Shader/Kestrun/PostEffect/PostEffectMega.shader";
    public const string bloomObjectShaderPath = "Shader/Kestrun/Scene/Fx/BloomObject.shader";

    // The passes of the shader that combines all effects ("mega").
    private const int FINAL_PASS = 0;
    private const int COPY_PASS = 1;
    private const int SMOOTH_PASS = 2;

    public RadialBlurParams radialBlurParams = RadialBlurParams.Default();
    public WaterWaveParams waterWaveParams = WaterWaveParams.Default();
    public BloomParams bloomParams = BloomParams.Default();

    private readonly Dictionary<PostEffectType, Material> mPostEffectMats = [];
    private readonly Dictionary<PostEffectType, string> mPostEffectShaderPaths = new()
    {
        [PostEffectType.Bloom] = "Shader/Kestrun/PostEffect/PostEffectBloom.shader",
    };

    private Camera? mCamera;
    private RenderTexture? mCameraRT;
    private Material? mMegaMat;
    private double mWaveStartTime;
    /// <summary>True if the camera had no texture, so that this component has created one and draws it to the screen.</summary>
    private bool mIsBlitToScreen = true;
    private bool mIsExternalRT;

    public void EnableBloom(bool enable) => bloomParams.enable = enable;

    public bool IsAnyPostEffectEnabled() => radialBlurParams.enable || waterWaveParams.enable || bloomParams.enable;

    /// <summary>Makes the camera draw into a texture that belongs to the caller.</summary>
    [Given]
    public void SetCameraRT(RenderTexture rt)
    {
        mCameraRT = rt;
        mIsExternalRT = true;
    }

    public void GetOrCreateCameraRT()
    {
        if (mCamera == null)
            mCamera = GetComponent<Camera>();
        if (mCamera == null)
            return;
        // A camera without a target draws to the screen. It then needs a texture, which the effects can read.
        mIsBlitToScreen = mCamera.Target == null;
        if (!mIsBlitToScreen)
            mCameraRT = mCamera.Target;
        else if (mCameraRT == null)
        {
            string name = $"PostEffect RT({Name})";
            mCameraRT = new RenderTexture(mCamera.PixelWidth, mCamera.PixelHeight, depthBits: 16) { Name = name };
        }
    }

    /// <summary>
    /// Releases this component's own texture, and lets the camera draw to the screen again. If other code has given the
    /// camera a texture, the camera keeps that texture.
    /// </summary>
    public void DestroyCameraRT()
    {
        // If the texture isn't drawn to the screen, it belongs to other code.
        if (mIsBlitToScreen)
        {
            if (mCamera != null && mCamera.Target == mCameraRT)
                mCamera.Target = null;
            mCameraRT.OrNull()?.Release();
        }
        mCameraRT = null;
    }

    public Material GetMegaMaterial()
    {
        if (mMegaMat == null)
            mMegaMat = new Material(LoadShader(megaShaderPath));
        return mMegaMat;
    }

    public Material GetPostEffectMaterial(PostEffectType type)
    {
        if (!mPostEffectMats.TryGetValue(type, out Material? material) || material == null)
        {
            material = new Material(LoadShader(type));
            mPostEffectMats[type] = material;
        }
        return material;
    }

    public Shader? LoadShader(string shaderPath) => ResourceHelper.LoadResource<Shader>(shaderPath);

    public Shader? LoadShader(PostEffectType type) =>
        mPostEffectShaderPaths.TryGetValue(type, out string? path) ? LoadShader(path) : null;

    protected override void OnEnabled() => GetOrCreateCameraRT();

    protected override void OnDisabled()
    {
        if (!mIsExternalRT)
            DestroyCameraRT();
    }

    protected override void OnDestroyed() => DestroyPrePassCamera();

    protected override void OnBeforeRender(Camera camera)
    {
        bool needsNewTexture = !mIsExternalRT && (HasOtherTarget(camera) || HasOldSize(camera));
        if (needsNewTexture)
        {
            // This class has only created the texture if it is drawn to the screen. Otherwise the texture belongs to the
            // camera's owner.
            if (mIsBlitToScreen)
                mCameraRT.OrNull()?.Release();
            mCameraRT = null;
            GetOrCreateCameraRT();
        }
        if (mCameraRT != null)
            camera.Target = mCameraRT;
    }

    protected override void OnAfterRender(Camera camera)
    {
        if (mCameraRT == null)
            return;
        Material mega = GetMegaMaterial();
        SetRadialBlur(mega);
        SetWaterWave(mega);
        bool hasGlow = bloomParams.enable && DrawBloom(mega, mCameraRT);
        mega.SetKeyword("BLOOM", hasGlow);

        if (mIsBlitToScreen)
        {
            camera.Target = null;
            Graphics.Blit(mCameraRT, null, mega, FINAL_PASS);
        }
        else if (IsAnyPostEffectEnabled())
        {
            // The effects can't read a texture while they draw to it.
            RenderTexture copy = RenderTexture.GetTemporary(mCameraRT.Width, mCameraRT.Height);
            Graphics.Blit(mCameraRT, copy, mega, COPY_PASS);
            Graphics.Blit(copy, mCameraRT, mega, FINAL_PASS);
            RenderTexture.ReturnTemporary(copy);
        }
        ReturnTemporaries();
    }

    /// <summary>True if other code has given the camera another texture, or has made it draw to the screen.</summary>
    private bool HasOtherTarget(Camera camera)
    {
        // Between two frames, a camera that draws to the screen has no target.
        bool isExpected = camera.Target == mCameraRT || (mIsBlitToScreen && camera.Target == null);
        return !isExpected;
    }

    /// <summary>True if this component's own texture no longer has the size of the screen.</summary>
    private bool HasOldSize(Camera camera) => mIsBlitToScreen && mCameraRT != null &&
        (mCameraRT.Width, mCameraRT.Height) != (camera.PixelWidth, camera.PixelHeight);

    private void SetRadialBlur(Material mega)
    {
        mega.SetKeyword("RADIAL_BLUR", radialBlurParams.enable);
        mega.Set("_RB_SampleDist", radialBlurParams.sampleDist);
        mega.Set("_RB_SampleStrength", radialBlurParams.sampleStrength);
    }

    /// <summary>
    /// Updates the shader's values for the water wave. The wave starts from the beginning each time it is enabled.
    /// </summary>
    private void SetWaterWave(Material mega)
    {
        WaterWaveParams wave = waterWaveParams;
        // The material still has the keyword of the previous frame.
        bool isNewWave = wave.enable && !mega.HasKeyword("WATER_WAVE");
        if (isNewWave)
            mWaveStartTime = Time.ExactNow;
        mega.SetKeyword("WATER_WAVE", wave.enable);
        if (!wave.enable)
            return;
        mega.Set("_WW_StartPos", new Vector4(wave.startPos, 0, 0));
        mega.Set("_WW_DistanceFactor", wave.distanceFactor);
        mega.Set("_WW_TimeFactor", wave.timeFactor);
        mega.Set("_WW_TotalFactor", wave.totalFactor);
        mega.Set("_WW_WaveWidth", wave.waveWidth);
        mega.Set("_WW_CurWaveDis", (float)(Time.ExactNow - mWaveStartTime) * wave.waveSpeed);
    }
}
