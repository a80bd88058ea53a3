using Engine;
using static Kestrun.CommonHelper;

namespace Kestrun.Test;

/// <summary>Three shaders for one kind of ground: plain, with bumps, and in the rain. Each can do what those before it do.</summary>
public sealed class SurfaceShaders
{
    private const string FOLDER = "Shader/Kestrun/", ENDING = ".shader";
    private const string ENABLE_RAIN = "_EnableRain", RAIN = "RAIN";

    private readonly record struct Value(string Name, ShaderPropertyType Type);

    private static readonly Value[] mRain =
    [
        new("_RainTex", ShaderPropertyType.Texture), new("_RainIntensity", ShaderPropertyType.Float),
        new("_RainSpecMultiplier", ShaderPropertyType.Float), new("_RainTiling", ShaderPropertyType.Float),
    ];

    /// <summary>Four kinds of ground, and where each lies.</summary>
    public static SurfaceShaders Blended { get; } = new("Scene/LightmapT4M",
        [.. Textures("_Splat0", "_Splat1", "_Splat2", "_Splat3", "_Control")],
        [.. Enumerable.Range(0, 4).SelectMany(n => Bumps($"_SplatNormal{n}", n.ToString()))],
        [50, 50, 50, 50]);

    public static SurfaceShaders LightMapped { get; } =
        new("Scene/Lightmap", [.. Textures("_MainTex")], [.. Bumps("_NormalTex", "")], null);

    private readonly Value[][] mValues;
    /// <summary>How often the plain one repeats its pictures.</summary>
    private readonly float[]? mTiling;

    private SurfaceShaders(string name, Value[] plain, Value[] bumps, float[]? tiling)
    {
        Names = [name, name + "Bump", name + "Rain"];
        mValues = [plain, bumps, mRain];
        mTiling = tiling;
    }

    public string[] Names { get; }

    /// <summary>A material with one of the shaders, and with all that the initial one says about it.</summary>
    public Material Make(int choice, Material initial)
    {
        var made = new Material(ResourceHelper.LoadResource<Shader>(FOLDER + Names[choice] + ENDING)) { Queue = initial.Queue };
        foreach (Value[] values in mValues[..(choice + 1)])
            foreach (Value value in values)
                CopyMaterialProperty(made, initial, value.Name, value.Type);
        if (choice > 0)
        {
            made.Set(ENABLE_RAIN, choice == 2 ? 1 : 0);
            made.SetKeyword(RAIN, choice == 2);
        }
        else if (mTiling is [var a, var b, var c, var d])
            made.Set("_SplatTiling", new System.Numerics.Vector4(a, b, c, d));
        return made;
    }

    private static IEnumerable<Value> Textures(params string[] names) =>
        names.Select(name => new Value(name, ShaderPropertyType.Texture));

    private static Value[] Bumps(string texture, string number) =>
    [
        new(texture, ShaderPropertyType.Texture), new("_BumpScale" + number, ShaderPropertyType.Float),
        new("_SpecCol" + number, ShaderPropertyType.Color), new("_SpecPower" + number, ShaderPropertyType.Float),
    ];
}
