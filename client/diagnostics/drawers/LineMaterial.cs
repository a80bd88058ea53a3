using Engine;
using Kestrun;

/// <summary>What all drawers draw with.</summary>
internal static class LineMaterial
{
    private const string SHADER = "Kestrun/Common/Color";

    private static readonly int mTint = Shader.PropertyId("_TintCol");

    /// <param name="given">What the scene says; the drawer gets a copy for itself.</param>
    /// <returns>None where nobody has brought the shader.</returns>
    public static Material? Make(Material? given, Color color)
    {
        if (given != null)
            return new Material(given);
        Shader? shader = Shader.Find(SHADER);
        if (shader == null)
        {
            LogHelper.Error($"Lines can't be drawn: the shader {SHADER} isn't loaded.");
            return null;
        }
        var material = new Material(shader);
        material.Tint(color);
        return material;
    }

    public static void Tint(this Material material, Color color) => material.Set(mTint, color);
}
