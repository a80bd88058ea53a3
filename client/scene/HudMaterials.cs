using Engine;

namespace Kestrun;

/// <summary>One material for each texture that a shader shows, drawn in the order in which they were first asked for.</summary>
internal sealed class HudMaterials(string shaderPath, int firstQueue)
{
    private readonly Dictionary<Texture, Material> mMaterials = [];
    private Shader? mShader;

    public Material Get(Texture texture)
    {
        if (mMaterials.TryGetValue(texture, out Material? known))
            return known;
        if (mShader == null)
            mShader = ResourceHelper.LoadResource<Shader>(shaderPath);
        if (mShader == null)
            LogHelper.Error($"load shader failed.({shaderPath})");
        return mMaterials[texture] = new(mShader) { MainTexture = texture, Queue = firstQueue + mMaterials.Count };
    }

    public void Clear() => mMaterials.Clear();
}
