using Engine;
using Kestrun;

/// <summary>Creates the material with which all debug lines are drawn.</summary>
internal static class LineMaterial
{
    private const string SHADER = "Kestrun/Common/Color";

    private static readonly int mTint = Shader.GetPropertyId("_TintCol");

    /// <param name="original">A material from the scene, which is copied, or null for the default one.</param>
    /// <param name="defaultColor">The colour of the default material.</param>
    /// <returns>Null if the shader of the default material isn't loaded.</returns>
    public static Material? Create(Material? original, Color defaultColor)
    {
        if (original != null)
            return new Material(original);
        Shader? shader = Shader.Find(SHADER);
        if (shader == null)
        {
            LogHelper.Error($"Lines can't be drawn: the shader {SHADER} isn't loaded.");
            return null;
        }
        var material = new Material(shader);
        material.SetTint(defaultColor);
        return material;
    }

    public static void SetTint(this Material material, Color color) => material.Set(mTint, color);
}
