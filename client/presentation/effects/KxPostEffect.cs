using System.Numerics;
using Engine;

namespace Kestrun.Effect;

/// <summary>
/// Takes the picture of its camera through up to three effects at once. A camera that draws into a texture finds it changed
/// there; any other one draws into a texture of this component, which then shows it on the screen.
/// </summary>
public sealed partial class KxPostEffect : Behaviour
{
    public const string megaShaderPath = "Shader/Kestrun/PostEffect/PostEffectMega.shader";
    public const string bloomObjectShaderPath = "Shader/Kestrun/Scene/Fx/BloomObject.shader";

    private const int FINAL = 0, COPY = 1, SOFT = 2;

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
    private bool mIsBlitToScreen = true;
    private bool mIsExternalRT;

    public void EnableBloom(bool enable) => bloomParams.enable = enable;

    public bool IsAnyPostEffectEnabled() => radialBlurParams.enable || waterWaveParams.enable || bloomParams.enable;

    /// <summary>The camera is to draw into this one, which stays its owner's.</summary>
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
        mIsBlitToScreen = mCamera.Target == null;
        if (!mIsBlitToScreen)
            mCameraRT = mCamera.Target;
        else if (mCameraRT == null)
            mCameraRT = new RenderTexture(mCamera.PixelWidth, mCamera.PixelHeight, 16) { Name = $"PostEffect RT({Name})" };
    }

    /// <summary>
    /// The camera draws to the screen again, or goes on into its own texture, which stays as it is. Somebody else may have given it
    /// one just now.
    /// </summary>
    public void DestroyCameraRT()
    {
        if (mIsBlitToScreen)
        {
            if (mCamera != null && mCamera.Target == mCameraRT)
                mCamera.Target = null;
            mCameraRT.OrNull()?.Release();
        }
        mCameraRT = null;
    }

    public Material GetMegaMaterial() => mMegaMat == null ? mMegaMat = new Material(LoadShader(megaShaderPath)) : mMegaMat;

    public Material GetPostEffectMaterial(PostEffectType type)
    {
        if (!mPostEffectMats.TryGetValue(type, out Material? material) || material == null)
            mPostEffectMats[type] = material = new Material(LoadShader(type));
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
        if (!mIsExternalRT && (IsTurned(camera) || IsOutgrown(camera)))
        {
            if (mIsBlitToScreen)
                mCameraRT.OrNull()?.Release();
            mCameraRT = null;
            GetOrCreateCameraRT();
        }
        if (mCameraRT == null)
            return;
        camera.Target = mCameraRT;
    }

    protected override void OnAfterRender(Camera camera)
    {
        if (mCameraRT == null)
            return;
        Material mega = GetMegaMaterial();
        SetRadialBlur(mega);
        SetWaterWave(mega);
        mega.SetKeyword("BLOOM", bloomParams.enable && DrawBloom(mega, mCameraRT));

        if (mIsBlitToScreen)
        {
            camera.Target = null;
            Graphics.Blit(mCameraRT, null, mega, FINAL);
        }
        else if (IsAnyPostEffectEnabled())
        {
            RenderTexture copy = RenderTexture.GetTemporary(mCameraRT.Width, mCameraRT.Height);
            Graphics.Blit(mCameraRT, copy, mega, COPY);
            Graphics.Blit(copy, mCameraRT, mega, FINAL);
            RenderTexture.ReturnTemporary(copy);
        }
        ReturnTemporaries();
    }

    /// <summary>Its owner has given the camera another texture, or the screen.</summary>
    private bool IsTurned(Camera camera) => camera.Target != mCameraRT && !(mIsBlitToScreen && camera.Target == null);

    /// <summary>Its own has the screen's size.</summary>
    private bool IsOutgrown(Camera camera) => mIsBlitToScreen && mCameraRT != null &&
        (mCameraRT.Width, mCameraRT.Height) != (camera.PixelWidth, camera.PixelHeight);

    private void SetRadialBlur(Material mega)
    {
        mega.SetKeyword("RADIAL_BLUR", radialBlurParams.enable);
        mega.Set("_RB_SampleDist", radialBlurParams.sampleDist);
        mega.Set("_RB_SampleStrength", radialBlurParams.sampleStrength);
    }

    /// <summary>Switched on, it begins anew.</summary>
    private void SetWaterWave(Material mega)
    {
        WaterWaveParams wave = waterWaveParams;
        if (wave.enable && !mega.HasKeyword("WATER_WAVE"))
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
