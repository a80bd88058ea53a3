using System.Diagnostics.CodeAnalysis;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Engine;

/// <summary>
/// A scene as an asset: its settings, and a template whose children are the root objects of the scene.
/// </summary>
internal sealed class SceneFile(Template objects, SceneSettings settings) : EngineObject
{
    public const string EXTENSION = ".scene";

    /// <summary>Applies the settings and copies the objects into the open scene.</summary>
    public void OpenScene()
    {
        settings.Apply();
        Transform root = objects.Root.Transform;
        for (int i = 0; i < root.ChildCount; i++)
            SceneObject.Copy(root.GetChild(i).SceneObject);
    }

    /// <summary>Finds a scene by name in the open bundles.</summary>
    public static SceneFile? Find(string name)
    {
        if (!TryLocate(name, out Bundle? bundle, out string? assetName))
            return null;
        return (SceneFile?)bundle.Read(assetName, typeof(SceneFile));
    }

    /// <summary>
    /// Reads a scene and everything that it needs, over several frames. Returns null if no open bundle contains it.
    /// </summary>
    public static AssetRequest? FindAsync(string name)
    {
        if (!TryLocate(name, out Bundle? bundle, out string? assetName))
            return null;
        return bundle.ReadAsync(assetName, typeof(SceneFile));
    }

    private static bool TryLocate(
        string name, [NotNullWhen(true)] out Bundle? bundle, [NotNullWhen(true)] out string? assetName)
    {
        foreach (Bundle candidate in Bundle.AllOpen)
        {
            if (!candidate.IsScene)
                continue;
            foreach (string asset in candidate.AssetNames)
            {
                if (!Path.GetFileName(asset).Equals(name + EXTENSION, StringComparison.OrdinalIgnoreCase))
                    continue;
                bundle = candidate;
                assetName = asset;
                return true;
            }
        }
        bundle = null;
        assetName = null;
        return false;
    }
}

/// <summary>
/// The settings of a scene, such as the colour of its light. Settings that aren't in the scene's file have default
/// values.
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

/// <summary>
/// Reads scene files. They contain the settings of the scene, and its objects in a list "children" as in template
/// files.
/// </summary>
internal sealed class SceneReader : AssetReader
{
    public override void Read(AssetSource source)
    {
        JObject json = JsonAsset.Parse(source.Path, source.Bytes);
        // Move the settings into an object of their own. The rest describes the root of the scene's template.
        var settings = new JObject();
        foreach (JProperty property in json.Properties().ToList())
        {
            if (Setting.Find(typeof(SceneSettings), property.Name) is null)
                continue;
            property.Remove();
            settings.Add(property);
        }
        Template objects = Template.Build(source.Name, () => TemplateBuilder.Build(source, json, source.Name));
        JsonSerializer serializer = JsonAsset.CreateSerializer(source.Find);
        source.Add(new SceneFile(objects, JsonAsset.Convert<SceneSettings>(source.Path, settings, serializer)));
    }
}
