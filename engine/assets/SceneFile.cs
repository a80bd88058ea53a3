using Newtonsoft.Json.Linq;

namespace Engine;

/// <summary>A scene as an asset: a template whose children are the scene's roots, and the settings beside it.</summary>
internal sealed class SceneFile(Template objects, SceneSettings settings) : EngineObject
{
    public const string EXTENSION = ".scene";

    /// <summary>Puts its objects and its light into the world.</summary>
    public void Open()
    {
        settings.Apply();
        Transform root = objects.Root.Transform;
        for (int i = 0; i < root.ChildCount; i++)
            SceneObject.Copy(root.GetChild(i).SceneObject);
    }

    /// <summary>The scene of a name, out of an open bundle.</summary>
    public static SceneFile? Find(string name) =>
        Locate(name) is var (bundle, asset) ? (SceneFile?)bundle.Read(asset, typeof(SceneFile)) : null;

    /// <summary>Reads it with all that it needs, over several frames; null when there is no such file.</summary>
    public static AssetRequest? FindAsync(string name) =>
        Locate(name) is var (bundle, asset) ? bundle.ReadAsync(asset, typeof(SceneFile)) : null;

    private static (Bundle, string)? Locate(string name)
    {
        foreach (Bundle bundle in Bundle.AllOpen)
        {
            if (!bundle.IsScene)
                continue;
            foreach (string asset in bundle.AssetNames)
                if (Path.GetFileName(asset).Equals(name + EXTENSION, StringComparison.OrdinalIgnoreCase))
                    return (bundle, asset);
        }
        return null;
    }
}

/// <summary>
/// What a scene says besides its objects. Whatever it leaves out is as if nobody had ever changed it.
/// </summary>
internal sealed record SceneSettings
{
    public Color Ambient { get; init; } = new(0.3f, 0.3f, 0.3f);
    public SceneFog? Fog { get; init; }
    public Material? Sky { get; init; }
    public Texture?[] LightMaps { get; init; } = [];
    public NavMesh? NavMesh { get; init; }

    public void Apply()
    {
        Graphics.Ambient = Ambient;
        Graphics.Sky = Sky;
        Graphics.LightMaps = LightMaps;
        NavMesh.Active = NavMesh;
        Graphics.Fog = Fog is not null;
        if (Fog is null)
            return;
        Graphics.FogMode = Fog.Mode;
        Graphics.FogColor = Fog.Color;
        Graphics.FogGlow = Fog.Glow;
        Graphics.FogGlowTurn = Fog.GlowTurn;
        Graphics.FogStart = Fog.Start;
        Graphics.FogEnd = Fog.End;
        Graphics.FogDensity = Fog.Density;
    }
}

internal sealed record SceneFog
{
    public FogMode Mode { get; init; }
    public Color Color { get; init; }
    public Color Glow { get; init; }
    public float GlowTurn { get; init; }
    public float Start { get; init; }
    public float End { get; init; } = 300;
    public float Density { get; init; } = 0.01f;
}

/// <summary>Reads scene files: the settings, and beside them "children", which are written as in templates.</summary>
internal sealed class SceneReader : AssetReader
{
    public override void Read(AssetSource source)
    {
        JObject json = JsonAsset.Parse(source.Path, source.Bytes);
        var settings = new JObject();
        foreach (JProperty property in json.Properties().ToList())
        {
            if (Setting.Find(typeof(SceneSettings), property.Name) is null)
                continue;
            property.Remove();
            settings.Add(property);
        }
        source.Add(new SceneFile(
            Template.Build(source.Name, () => TemplateBuilder.Build(source, json, source.Name)),
            JsonAsset.Convert<SceneSettings>(source.Path, settings, JsonAsset.Mapper(source.Find))));
    }
}
