using Engine;

namespace Kestrun.Com;

/// <summary>
/// The materials of one renderer. It shares them with others of its kind until it gets a look of its own: a crowd that
/// nobody touches is drawn in few calls.
/// </summary>
internal sealed class Surface
{
    private readonly Renderer mRenderer;
    private readonly bool mIsBody;
    /// <summary>One for each part of the mesh, as are the others; some may have none.</summary>
    private readonly Material?[] mInitial;
    private readonly Material?[] mDefault;
    private readonly Material?[] mShown;

    /// <param name="isBody">Not just something that belongs to one, such as his shadow.</param>
    public Surface(Renderer renderer, bool isBody)
    {
        mRenderer = renderer;
        mIsBody = isBody;
        mInitial = renderer.SharedMaterials;
        mDefault = [.. mInitial];
        mShown = [.. mInitial];
    }

    /// <summary>Whether a material shows one of these types by default; without any, whether there is one.</summary>
    public bool Has(List<ShaderType> types) => Array.Exists(mDefault, basis => Matches(basis, types));

    /// <summary>Gives a look to the materials that show one of these types by default, or to all.</summary>
    /// <param name="value">What has this one already shows the look with the shader that it has.</param>
    /// <param name="write">Sets what the shader wants to know.</param>
    /// <param name="isDefault">It is what <see cref="Reset"/> leads back to from now on.</param>
    /// <param name="looks">Gets the new ones.</param>
    public void Show(
        List<ShaderType> types, Shader shader, string value, Action<Material>? write, bool isDefault, List<Material> looks)
    {
        for (int i = 0; i < mDefault.Length; i++)
        {
            Material? basis = mDefault[i];
            if (basis == null || !Matches(basis, types) || !basis.Has(value) && !mIsBody)
                continue;
            Material look = new(basis);
            if (!basis.Has(value))
                (look.Shader, look.Queue) = (shader, -1);
            write?.Invoke(look);
            looks.Add(mShown[i] = look);
            if (isDefault)
                mDefault[i] = look;
        }
        Apply();
    }

    public void Reset()
    {
        mDefault.CopyTo(mShown, 0);
        Apply();
    }

    /// <summary>Takes back these looks, where no other one has taken their place.</summary>
    public void End(List<Material> looks)
    {
        for (int i = 0; i < mShown.Length; i++)
            if (mShown[i] != null && looks.Contains(mShown[i]!))
                mShown[i] = mDefault[i];
        Apply();
    }

    /// <summary>The renderer goes on as if nobody had touched it, unless it has got others meanwhile.</summary>
    public void Leave()
    {
        if (mRenderer != null && mRenderer.SharedMaterials.AsSpan().SequenceEqual(mShown))
            mRenderer.SharedMaterials = mInitial;
    }

    private static bool Matches(Material? material, List<ShaderType> types) =>
        material != null && (types.Count == 0 || types.Contains(ShaderTypes.TypeOf(material)));

    private void Apply()
    {
        if (mRenderer != null)
            mRenderer.SharedMaterials = mShown;
    }
}
