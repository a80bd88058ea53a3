using Engine;

namespace Kestrun.Effect;

/// <summary>
/// The base class of effects that change a camera's finished image. Most settings are shared by all effects of the same
/// type: the effect that starts last copies its settings to all others. If a setting of one effect is changed later, the
/// next frame overwrites it, unless <see cref="OnValidate"/> is called.
/// </summary>
public class PostEffect : Behaviour
{
    public string ShaderPath = "";
    public Shader? CurShader;
    public Material? CurMaterial;

    public Material material
    {
        get
        {
            if (CurMaterial == null)
                CurMaterial = new Material(CurShader);
            return CurMaterial;
        }
    }

    /// <summary>Copies the settings of this effect to all effects of the same type.</summary>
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
