using Engine;

namespace Kestrun.Effect;

/// <summary>
/// The base of what changes a camera's picture after it was drawn. Most settings are those of a kind: who starts last gives
/// his to all others, and what is written into one of them later is gone with the next frame, unless it is validated.
/// </summary>
public class PostEffect : Behaviour
{
    public string ShaderPath = "";
    public Shader? CurShader;
    public Material? CurMaterial;

    public Material material => CurMaterial == null ? CurMaterial = new Material(CurShader) : CurMaterial;

    /// <summary>From now on all of the kind have the settings of this one.</summary>
    public virtual void OnValidate() { }

    protected override void OnStart()
    {
        OnValidate();
        CurShader = ResourceHelper.LoadResource<Shader>(ShaderPath);
    }

    protected override void OnDisabled()
    {
        DestroyNow(CurMaterial);
        CurMaterial = null;
    }
}
