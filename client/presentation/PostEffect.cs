using Engine;
using Kestrun;

/// <summary>
/// Changes the brightness, contrast and saturation of a camera's image, and adds a radial blur. It is a tool for trying
/// out the look of a scene. The class has no namespace, because templates refer to it by this short name.
/// </summary>
public sealed class PostEffect : Behaviour
{
    public bool enableBCS;
    public bool enableRadialBlur;
    public float brightness = 1;
    public float contrast = 1;
    public float saturation = 1;
    public float sampleDist = 0.6f;
    public float sampleStrength = 2;

    private PostEffectPhase mEndPhase;
    private Material? mMaterialBCS;
    private Material? mMaterialRadialBlur;

    public enum PostEffectPhase
    {
        None = 0,
        BCS = 1,
        RadialBlur = 2,
    }

    /// <summary>
    /// Determines which of the enabled effects is the last one, because only the last effect draws to the destination.
    /// </summary>
    public void DeterminEndPhase()
    {
        mEndPhase = PostEffectPhase.None;
        if (enableBCS)
            mEndPhase = PostEffectPhase.BCS;
        if (enableRadialBlur)
            mEndPhase = PostEffectPhase.RadialBlur;
    }

    protected override void OnStart()
    {
        mMaterialBCS = Load("Shader/Kestrun/ImageEffect/EditorBCS.shader");
        mMaterialRadialBlur = Load("Shader/Kestrun/ImageEffect/EditorRadialBlur.shader");

        static Material? Load(string path)
        {
            Shader? shader = ResourceHelper.LoadResource<Shader>(path);
            return shader == null ? null : new Material(shader);
        }
    }

    protected override void OnImage(RenderTexture source, RenderTexture? destination)
    {
        // Find the last enabled effect. Only this one draws to the destination.
        DeterminEndPhase();
        if (mEndPhase == PostEffectPhase.None || mMaterialBCS == null || mMaterialRadialBlur == null)
        {
            Graphics.Blit(source, destination);
            return;
        }

        // If both effects are enabled, the second one continues with the result of the first one.
        RenderTexture? firstResult = null;
        if (enableBCS)
        {
            if (mEndPhase != PostEffectPhase.BCS)
                firstResult = RenderTexture.GetTemporary(source.Width, source.Height);
            mMaterialBCS.Set("_Brightness", brightness);
            mMaterialBCS.Set("_Contrast", contrast);
            mMaterialBCS.Set("_Saturation", saturation);
            Graphics.Blit(source, firstResult == null ? destination : firstResult, mMaterialBCS);
        }
        if (!enableRadialBlur)
            return;

        mMaterialRadialBlur.Set("_SampleDist", sampleDist);
        mMaterialRadialBlur.Set("_SampleStrength", sampleStrength);
        Graphics.Blit(firstResult == null ? source : firstResult, destination, mMaterialRadialBlur);
        if (firstResult != null)
            RenderTexture.ReturnTemporary(firstResult);
    }
}
