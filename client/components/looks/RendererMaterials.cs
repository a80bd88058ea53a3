using Engine;

namespace Kestrun.Com;

/// <summary>
/// The materials of one renderer. They are shared with other renderers until this one gets its own look, so that many
/// equal models are drawn with few calls.
/// </summary>
internal sealed class RendererMaterials
{
    private readonly Renderer mRenderer;
    private readonly bool mIsBody;
    /// <summary>The original materials of the renderer, one for each part of the mesh. An entry can be null.</summary>
    private readonly Material?[] mInitial;
    /// <summary>The materials to which <see cref="Reset"/> returns.</summary>
    private readonly Material?[] mDefault;
    /// <summary>The materials that are visible now.</summary>
    private readonly Material?[] mVisible;

    /// <param name="isBody">True for the body itself, false for additional objects such as the shadow.</param>
    public RendererMaterials(Renderer renderer, bool isBody)
    {
        mRenderer = renderer;
        mIsBody = isBody;
        mInitial = renderer.SharedMaterials;
        mDefault = [.. mInitial];
        mVisible = [.. mInitial];
    }

    /// <summary>
    /// Returns whether one of the default materials has one of these types. If the list is empty, any material counts.
    /// </summary>
    public bool HasMaterialOfType(List<ShaderType> types) => Array.Exists(mDefault, defaultMaterial => Matches(defaultMaterial, types));

    /// <summary>
    /// Gives a look to the materials that have one of these types by default. If the list is empty, all materials get
    /// the look.
    /// </summary>
    /// <param name="property">A shader property. Materials that have it keep their shader. Empty to replace all shaders.</param>
    /// <param name="setParameters">Sets the parameters of the shader.</param>
    /// <param name="becomesDefault">True if <see cref="Reset"/> returns to this look from now on.</param>
    /// <param name="looks">Receives the new materials.</param>
    public void SetLook(
        List<ShaderType> types, Shader shader, string property, Action<Material>? setParameters, bool becomesDefault, List<Material> looks)
    {
        for (int i = 0; i < mDefault.Length; i++)
        {
            Material? defaultMaterial = mDefault[i];
            if (defaultMaterial == null || !Matches(defaultMaterial, types))
                continue;
            // A material that has the property can show the look with its own shader.
            bool needsShader = !defaultMaterial.Has(property);
            // Only the body can get another shader, not the shadow.
            if (needsShader && !mIsBody)
                continue;
            Material look = new(defaultMaterial);
            if (needsShader)
            {
                look.Shader = shader;
                // Use the queue of the new shader.
                look.Queue = -1;
            }
            setParameters?.Invoke(look);
            mVisible[i] = look;
            looks.Add(look);
            if (becomesDefault)
                mDefault[i] = look;
        }
        UpdateRenderer();
    }

    public void Reset()
    {
        mDefault.CopyTo(mVisible, 0);
        UpdateRenderer();
    }

    /// <summary>Removes these looks, unless others have already replaced them.</summary>
    public void RemoveLooks(List<Material> looks)
    {
        for (int i = 0; i < mVisible.Length; i++)
        {
            Material? visible = mVisible[i];
            if (visible != null && looks.Contains(visible))
                mVisible[i] = mDefault[i];
        }
        UpdateRenderer();
    }

    /// <summary>
    /// Restores the original materials of the renderer, unless other code has replaced them in the meantime.
    /// </summary>
    public void Restore()
    {
        if (mRenderer != null && mRenderer.SharedMaterials.AsSpan().SequenceEqual(mVisible))
            mRenderer.SharedMaterials = mInitial;
    }

    private static bool Matches(Material? material, List<ShaderType> types) =>
        material != null && (types.Count == 0 || types.Contains(ShaderTypes.GetShaderType(material)));

    private void UpdateRenderer()
    {
        if (mRenderer != null)
            mRenderer.SharedMaterials = mVisible;
    }
}
