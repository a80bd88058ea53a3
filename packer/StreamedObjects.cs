using System.Text;
using Engine;
using Kestrun.Config;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;
using Vector3 = System.Numerics.Vector3;

namespace Kestrun.Packer;

/// <summary>
/// The streamed objects of a scene, which are loaded only while the hero is near them. In the scene's file they are
/// below a node with this mark:
/// <code>{ "name": "things", "from": "Scene/Valley/things.prefab", "streamed": true }</code>
/// In the game they aren't in the scene itself, but in its list "Config/scene/NAME.txt".
/// </summary>
internal sealed class StreamedObjects(string scene)
{
    private const string STREAMED_KEY = "streamed";

    private static readonly HashSet<string> mObjectKeys = ["name", "from", "position", "rotation", "scale"];
    /// <summary>
    /// Streamed objects have positions in the world, so the nodes above them must not have any of these keys.
    /// </summary>
    private static readonly string[] mPlacementKeys = ["position", "rotation", "scale"];

    private string Content => Path.GetDirectoryName(Path.GetDirectoryName(scene))!;

    public static bool ExistIn(string scene) => File.ReadAllText(scene).Contains($"\"{STREAMED_KEY}\"");

    /// <summary>Returns the scene's file without the streamed objects.</summary>
    public byte[] GetSceneWithoutStreamedObjects()
    {
        JObject json = Read(scene);
        foreach ((_, JObject node) in FindStreamedNodes(json))
            foreach (string key in new[] { STREAMED_KEY, "from", "children" })
                node.Remove(key);
        return Encoding.UTF8.GetBytes(json.ToString());
    }

    /// <summary>Returns the full names of the templates from which the streamed objects are created.</summary>
    public IEnumerable<string> FindTemplates() =>
        FindObjects().Select(item => Bundle.RESOURCES_ROOT + ReadText(item.Json, "from")).Distinct();

    /// <summary>Returns the full names of the other files that contain streamed objects of this scene.</summary>
    public IEnumerable<string> FindLayouts() => FindStreamedNodes(Read(scene))
        .Select(node => ReadText(node.Json, "from")).Where(layout => layout != "").Select(layout => Bundle.RESOURCES_ROOT + layout);

    public byte[] CreateList()
    {
        using var assets = new AssetChecker(ContentTree.ListFiles(Content));
        var list = new Dictionary<string, SceneGoInfo>();
        foreach ((string path, JObject item) in FindObjects())
        {
            bool isNew = list.TryAdd(path, DescribeObject(item, assets));
            if (!isNew)
                throw CreateError(item, $"there is another streamed object \"{path}\"; their names must differ");
        }
        return Encoding.UTF8.GetBytes(JsonConvert.SerializeObject(list, Formatting.Indented));
    }

    /// <summary>Returns the streamed objects of the scene with their paths in it.</summary>
    private IEnumerable<(string Path, JObject Json)> FindObjects()
    {
        foreach ((string path, JObject node) in FindStreamedNodes(Read(scene)))
        {
            bool hasPlacement = node.AncestorsAndSelf().OfType<JObject>()
                .Any(ancestor => Array.Exists(mPlacementKeys, ancestor.ContainsKey));
            if (hasPlacement)
                throw CreateError(node,
                    $"a node with \"{STREAMED_KEY}\" can't have a position, rotation or scale, and neither can the nodes above it");
            string layout = ReadText(node, "from");
            JObject[] sources = layout == "" ? [node] : [ReadLayout(node, layout), node];
            foreach (JObject item in sources.SelectMany(source => source["children"] ?? new JArray()).OfType<JObject>())
            {
                JProperty? unknownKey = item.Properties().FirstOrDefault(key => !mObjectKeys.Contains(key.Name));
                if (unknownKey is not null)
                    throw CreateError(unknownKey, $"a streamed object can't have \"{unknownKey.Name}\"; move it to the template");
                yield return ($"{path}/{ReadText(item, "name")}", item);
            }
        }
    }

    /// <summary>Returns the nodes that are marked as streamed, with their paths.</summary>
    /// <param name="prefix">The path of the parent, with a slash at its end; empty for the scene itself.</param>
    private static IEnumerable<(string Path, JObject Json)> FindStreamedNodes(JObject parent, string prefix = "")
    {
        foreach (JObject child in (parent["children"] ?? new JArray()).OfType<JObject>().ToArray())
        {
            string path = prefix + ReadText(child, "name");
            bool isStreamed = (bool?)child[STREAMED_KEY] ?? false;
            if (isStreamed)
                yield return (path, child);
            else
                foreach ((string, JObject) node in FindStreamedNodes(child, path + "/"))
                    yield return node;
        }
    }

    private SceneGoInfo DescribeObject(JObject json, AssetChecker assets)
    {
        string template = ReadText(json, "from");
        if (assets.FindFile(Bundle.RESOURCES_ROOT + template) is not { } file)
            throw CreateError(json, $"refers to \"{template}\", which doesn't exist");
        Template? model = assets.CheckOnce(file)?.Assets.OfType<Template>().FirstOrDefault();
        if (model == null)
            throw CreateError(json, $"refers to \"{template}\", which isn't a template");
        float[] position = ReadNumbers(json, "position", fallback: 0);
        float[] rotation = ReadNumbers(json, "rotation", fallback: 0);
        float[] scale = ReadNumbers(json, "scale", fallback: 1);
        Bounds bounds = GetBounds(model, position, rotation, scale);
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

    private static Bounds GetBounds(Template model, float[] position, float[] rotation, float[] scale)
    {
        SceneObject instance = model.Instantiate();
        instance.Transform.Position = MathHelper.ToVector3(position);
        instance.Transform.Rotation = Angles.ToRotation(MathHelper.ToVector3(rotation));
        instance.Transform.LocalScale = MathHelper.ToVector3(scale);
        var renderers = new List<Renderer>();
        instance.GetInChildren(renderers, inactive: true);
        var bounds = new Bounds(instance.Transform.Position, Vector3.Zero);
        foreach (Renderer renderer in renderers)
            bounds = bounds.Union(renderer.Bounds);
        EngineObject.DestroyNow(instance);
        return bounds;
    }

    /// <summary>Returns the three numbers of a position, rotation or scale. A scale can also be a single number.</summary>
    private float[] ReadNumbers(JObject json, string name, float fallback) => json[name] switch
    {
        null => [fallback, fallback, fallback],
        JArray { Count: 3 } list when list.All(IsNumber) => [.. list.Select(part => (float)part)],
        { } number when IsNumber(number) && name == "scale" => [(float)number, (float)number, (float)number],
        { } other => throw CreateError(other, $"{name}: must be a list of 3 numbers"),
    };

    private static bool IsNumber(JToken json) => json.Type is JTokenType.Integer or JTokenType.Float;
    private static string ReadText(JObject json, string name) => (string?)json[name] ?? "";
    private static JObject Read(string file) => JsonAsset.Parse(file, File.ReadAllBytes(file));

    private JObject ReadLayout(JObject node, string layout)
    {
        string file = Path.Combine(Content, "resources", layout);
        if (!File.Exists(file))
            throw CreateError(node, $"refers to \"{layout}\", which doesn't exist");
        JObject json = Read(file);
        // The annotation makes error messages name this file.
        json.AddAnnotation(layout);
        return json;
    }

    private AssetException CreateError(JToken json, string problem) =>
        new(json.Root.Annotation<string>() ?? scene, JsonAsset.GetPlace(json), problem);
}
