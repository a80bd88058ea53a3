/*
 * Connects shader types with shaders in both directions, through two separate tables. To show a
 * look, KxMaterial passes a type to LoadShader, which builds a resource path from it. To apply a
 * filter, RendererMaterials passes a default material to GetShaderType, which goes by the name of
 * its current shader.
 */
using Engine;

namespace Kestrun.Com;

/// <summary>The types of materials. Each has its own shader.</summary>
public enum ShaderType
{
    Default = 0,
    Color = 1,
    Texture = 2,
    TextureForceTransparent = 3,
    Rim = 4,
    TransparentXray = 5,
    Xray = 6,
    UIPlayer = 7,
    KxPlayer = 8,
    KxPlayerUltimate = 9,
    KxCharacter = 10,
    KxCharacterTransparent = 11,
    KxCharacterCubemap = 12,
    KxCharacterCubemapXray = 13,
    Others = 14,
}

internal static class ShaderTypes
{
    private const string FOLDER = "Shader/Kestrun/";

    /// <summary>
    /// Rim and KxCharacter load the same file, so only the parameters that the look sets tell them
    /// apart.
    /// </summary>
    private static readonly Dictionary<ShaderType, string> mShaderFiles = new()
    {
        [ShaderType.Color] = "Common/Color",
        [ShaderType.Texture] = "Common/Texture",
        [ShaderType.TextureForceTransparent] = "Common/TextureForceTransparent",
        [ShaderType.Rim] = "Role/KxCharacter",
        [ShaderType.TransparentXray] = "Role/KxCharacterTransparentXray",
        [ShaderType.Xray] = "Role/KxPlayerXray",
        [ShaderType.UIPlayer] = "Role/KxPlayerUI",
        [ShaderType.KxPlayer] = "Role/KxPlayer",
        [ShaderType.KxPlayerUltimate] = "Role/KxPlayerUltimate",
        [ShaderType.KxCharacter] = "Role/KxCharacter",
        [ShaderType.KxCharacterTransparent] = "Role/KxCharacterTransparent",
    };

    /// <summary>
    /// The keys are shader names, not file paths: Xray loads Role/KxPlayerXray but is recognized as
    /// Kestrun/Role/KxPlayer(Xray). A filter can only match types that are listed here, or Others.
    /// </summary>
    private static readonly Dictionary<string, ShaderType> mTypesByShaderName = new()
    {
        ["Kestrun/Role/KxCharacter"] = ShaderType.KxCharacter,
        ["Kestrun/Role/KxCharacter(Transparent)"] = ShaderType.KxCharacterTransparent,
        ["Kestrun/Role/KxPlayer"] = ShaderType.KxPlayer,
        ["Kestrun/Role/KxPlayer(Xray)"] = ShaderType.Xray,
        ["Kestrun/Role/KxCharacter(TransparentXray)"] = ShaderType.TransparentXray,
    };

    /// <summary>
    /// A material without a shader, or with a name that isn't in the table, counts as Others.
    /// </summary>
    public static ShaderType GetShaderType(Material material) =>
        mTypesByShaderName.GetValueOrDefault(material.Shader.OrNull()?.Name ?? "", ShaderType.Others);

    /// <summary>
    /// Returns the shader of a type. Logs a warning if the type has none or if its bundle isn't open.
    /// </summary>
    /// <returns>Null in both cases.</returns>
    public static Shader? LoadShader(ShaderType type)
    {
        Shader? shader = null;
        // For example, KxPlayer loads Shader/Kestrun/Role/KxPlayer.shader. A type without an
        // entry, such as Default, skips loading and stays null.
        if (mShaderFiles.TryGetValue(type, out string? file))
            shader = ResourceHelper.LoadResource<Shader>($"{FOLDER}{file}.shader").OrNull();
        if (shader == null)
            LogHelper.Warning($"there is no shader for the type {type}");
        // On null, KxMaterial.ApplyLook returns an empty list and leaves the materials as they
        // are.
        return shader;
    }
}
