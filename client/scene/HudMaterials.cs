using Engine;

namespace Kestrun;

/// <summary>
/// The materials of one shader, one for each texture. Materials that were created first are drawn first.
/// </summary>
internal sealed class HudMaterials(string shaderPath, int firstQueue)
{
    private readonly Dictionary<Texture, Material> mMaterials = [];
    private Shader? mShader;

    public Material GetOrCreate(Texture texture)
    {
        if (mMaterials.TryGetValue(texture, out Material? existing))
            return existing;
        if (mShader == null)
            mShader = ResourceHelper.LoadResource<Shader>(shaderPath);
        if (mShader == null)
            LogHelper.Error($"load shader failed.({shaderPath})");
        var material = new Material(mShader) { MainTexture = texture, Queue = firstQueue + mMaterials.Count };
        mMaterials[texture] = material;
        return material;
    }

    public void Clear() => mMaterials.Clear();
}
