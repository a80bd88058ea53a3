using System.Text;
using Engine;
using Kestrun.Config;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;
using Vector3 = System.Numerics.Vector3;

namespace Kestrun.Packer;

/// <summary>
/// A scene's things that come while the hero walks. In its file they stand below a node that says so:
/// <code>{ "name": "things", "from": "Scene/Valley/things.prefab", "streamed": true }</code>
/// In the game they are left out of the scene, and in its list "Config/scene/NAME.txt" instead.
/// </summary>
internal sealed class Scenery(string scene)
{
    private const string MARK = "streamed";

    private static readonly HashSet<string> mThingKeys = ["name", "from", "position", "rotation", "scale"];
    /// <summary>Things name their place in the world, so nothing above them may have one.</summary>
    private static readonly string[] mPlaceKeys = ["position", "rotation", "scale"];

    private string Content => Path.GetDirectoryName(Path.GetDirectoryName(scene))!;

    public static bool IsIn(string scene) => File.ReadAllText(scene).Contains($"\"{MARK}\"");

    /// <summary>The scene without its things.</summary>
    public byte[] Strip()
    {
        JObject json = Read(scene);
        foreach ((_, JObject home) in FindHomes(json))
            foreach (string key in new[] { MARK, "from", "children" })
                home.Remove(key);
        return Encoding.UTF8.GetBytes(json.ToString());
    }

    /// <summary>The full names of the things' templates.</summary>
    public IEnumerable<string> FindTemplates() =>
        FindThings().Select(thing => Bundle.RESOURCES_ROOT + Text(thing.Json, "from")).Distinct();

    /// <summary>The full names of the files that say where they stand, beside the scene's own.</summary>
    public IEnumerable<string> FindPlans() => FindHomes(Read(scene))
        .Select(home => Text(home.Json, "from")).Where(plan => plan != "").Select(plan => Bundle.RESOURCES_ROOT + plan);

    public byte[] List()
    {
        using var assets = new AssetChecker(ContentTree.List(Content));
        var list = new Dictionary<string, SceneGoInfo>();
        foreach ((string path, JObject thing) in FindThings())
            if (!list.TryAdd(path, Describe(thing, assets)))
                throw Fault(thing, $"another thing is called \"{path}\" too");
        return Encoding.UTF8.GetBytes(JsonConvert.SerializeObject(list, Formatting.Indented));
    }

    private IEnumerable<(string Path, JObject Json)> FindThings()
    {
        foreach ((string path, JObject home) in FindHomes(Read(scene)))
        {
            if (home.AncestorsAndSelf().OfType<JObject>().Any(node => Array.Exists(mPlaceKeys, node.ContainsKey)))
                throw Fault(home, "what things that come later stand below has no place of its own");
            string plan = Text(home, "from");
            JObject[] origins = plan == "" ? [home] : [ReadPlan(home, plan), home];
            foreach (JObject thing in origins.SelectMany(origin => origin["children"] ?? new JArray()).OfType<JObject>())
            {
                if (thing.Properties().FirstOrDefault(key => !mThingKeys.Contains(key.Name)) is { } strange)
                    throw Fault(strange, $"things that come later have no \"{strange.Name}\"");
                yield return ($"{path}/{Text(thing, "name")}", thing);
            }
        }
    }

    /// <summary>The marked nodes, each with its path.</summary>
    private static IEnumerable<(string Path, JObject Json)> FindHomes(JObject parent, string path = "")
    {
        foreach (JObject child in (parent["children"] ?? new JArray()).OfType<JObject>().ToArray())
        {
            string name = path + Text(child, "name");
            if ((bool?)child[MARK] ?? false)
                yield return (name, child);
            else
                foreach ((string, JObject) home in FindHomes(child, name + "/"))
                    yield return home;
        }
    }

    private SceneGoInfo Describe(JObject json, AssetChecker assets)
    {
        string template = Text(json, "from");
        if (assets.Find(Bundle.RESOURCES_ROOT + template) is not { } file)
            throw Fault(json, $"names \"{template}\", which doesn't exist");
        Template? model = assets.Read(file)?.Assets.OfType<Template>().FirstOrDefault();
        if (model == null)
            throw Fault(json, $"names \"{template}\", which is no template");
        float[] position = Numbers(json, "position", 0), rotation = Numbers(json, "rotation", 0), scale = Numbers(json, "scale", 1);
        Bounds bounds = Measure(model, position, rotation, scale);
        return new SceneGoInfo
        {
            prefab = template,
            pos = position,
            rot = rotation,
            scale = scale,
            boundsPos = MathHelper.Float3Array(bounds.Center),
            boundsSize = MathHelper.Float3Array(bounds.Extents * 2),
        };
    }

    private static Bounds Measure(Template model, float[] position, float[] rotation, float[] scale)
    {
        SceneObject thing = model.Instantiate();
        thing.Transform.Position = MathHelper.ToVector3(position);
        thing.Transform.Rotation = Angles.ToRotation(MathHelper.ToVector3(rotation));
        thing.Transform.LocalScale = MathHelper.ToVector3(scale);
        var renderers = new List<Renderer>();
        thing.GetInChildren(renderers, inactive: true);
        Bounds bounds = renderers.Select(renderer => renderer.Bounds)
            .Aggregate(new Bounds(thing.Transform.Position, Vector3.Zero), (all, one) => all.Union(one));
        EngineObject.DestroyNow(thing);
        return bounds;
    }

    private float[] Numbers(JObject json, string name, float otherwise) => json[name] switch
    {
        null => [otherwise, otherwise, otherwise],
        JArray { Count: 3 } list when list.All(IsNumber) => [.. list.Select(part => (float)part)],
        { } number when IsNumber(number) && name == "scale" => [(float)number, (float)number, (float)number],
        { } other => throw Fault(other, $"{name}: three numbers are wanted"),
    };

    private static bool IsNumber(JToken json) => json.Type is JTokenType.Integer or JTokenType.Float;
    private static string Text(JObject json, string name) => (string?)json[name] ?? "";
    private static JObject Read(string file) => JsonAsset.Parse(file, File.ReadAllBytes(file));

    private JObject ReadPlan(JObject home, string plan)
    {
        string file = Path.Combine(Content, "resources", plan);
        if (!File.Exists(file))
            throw Fault(home, $"names \"{plan}\", which doesn't exist");
        JObject json = Read(file);
        // So that a fault tells in which file it lies.
        json.AddAnnotation(plan);
        return json;
    }

    private AssetException Fault(JToken json, string problem) =>
        new(json.Root.Annotation<string>() ?? scene, JsonAsset.PlaceOf(json), problem);
}
