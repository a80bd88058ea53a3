using Engine;
using static Kestrun.CommonHelper;

namespace Kestrun.Test;

/// <summary>
/// Three shaders for one type of ground: a plain one, one with a bump map, and one with a bump map and rain.
/// </summary>
public sealed class SurfaceShaders
{
    private const string FOLDER = "Shader/Kestrun/", ENDING = ".shader";
    private const string ENABLE_RAIN = "_EnableRain", RAIN = "RAIN";
    /// <summary>Indices of shaders in <see cref="Names"/>.</summary>
    private const int PLAIN = 0, WITH_RAIN = 2;

    private readonly record struct MaterialProperty(string Name, ShaderPropertyType Type);

    private static readonly MaterialProperty[] mRainProperties =
    [
        new("_RainTex", ShaderPropertyType.Texture), new("_RainIntensity", ShaderPropertyType.Float),
        new("_RainSpecMultiplier", ShaderPropertyType.Float), new("_RainTiling", ShaderPropertyType.Float),
    ];

    /// <summary>
    /// Shaders that mix four ground textures. A control texture contains the proportions at each position.
    /// </summary>
    public static SurfaceShaders Blended { get; } = new("Scene/LightmapT4M",
        plain: [.. GetTextureProperties("_Splat0", "_Splat1", "_Splat2", "_Splat3", "_Control")],
        bumps: [.. Enumerable.Range(0, 4).SelectMany(n => GetBumpProperties($"_SplatNormal{n}", n.ToString()))],
        tiling: [50, 50, 50, 50]);

    /// <summary>Shaders with one texture.</summary>
    public static SurfaceShaders LightMapped { get; } = new("Scene/Lightmap",
        plain: [.. GetTextureProperties("_MainTex")],
        bumps: GetBumpProperties("_NormalTex", number: ""),
        tiling: null);

    /// <summary>The properties that each shader has in addition to those of the shaders before it.</summary>
    private readonly MaterialProperty[][] mProperties;
    /// <summary>How often the plain shader repeats each of its textures.</summary>
    private readonly float[]? mTiling;

    private SurfaceShaders(string name, MaterialProperty[] plain, MaterialProperty[] bumps, float[]? tiling)
    {
        Names = [name, name + "Bump", name + "Rain"];
        mProperties = [plain, bumps, mRainProperties];
        mTiling = tiling;
    }

    public string[] Names { get; }

    /// <summary>Creates a material with one of the shaders, and copies the properties of the original material.</summary>
    /// <param name="choice">The index of the shader in <see cref="Names"/>.</param>
    public Material CreateMaterial(int choice, Material initial)
    {
        var shader = ResourceHelper.LoadResource<Shader>(FOLDER + Names[choice] + ENDING);
        var material = new Material(shader) { Queue = initial.Queue };
        // Each shader also has the properties of those before it.
        foreach (MaterialProperty[] properties in mProperties[..(choice + 1)])
            foreach (MaterialProperty property in properties)
                CopyMaterialProperty(material, initial, property.Name, property.Type);
        if (choice != PLAIN)
        {
            material.Set(ENABLE_RAIN, choice == WITH_RAIN ? 1 : 0);
            material.SetKeyword(RAIN, choice == WITH_RAIN);
        }
        // Only the plain shader has this property.
        else if (mTiling is [var a, var b, var c, var d])
        {
            material.Set("_SplatTiling", new System.Numerics.Vector4(a, b, c, d));
        }
        return material;
    }

    private static IEnumerable<MaterialProperty> GetTextureProperties(params string[] names) =>
        names.Select(name => new MaterialProperty(name, ShaderPropertyType.Texture));

    private static MaterialProperty[] GetBumpProperties(string texture, string number) =>
    [
        new(texture, ShaderPropertyType.Texture), new("_BumpScale" + number, ShaderPropertyType.Float),
        new("_SpecCol" + number, ShaderPropertyType.Color), new("_SpecPower" + number, ShaderPropertyType.Float),
    ];
}
