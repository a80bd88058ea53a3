using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Engine;

/// <summary>
/// Creates the tree of objects that a template file describes. First creates all objects and components, and then
/// applies their settings, which may refer to any of the objects. Reports wrong parts of the file and leaves them out.
/// </summary>
internal sealed class TemplateBuilder
{
    /// <summary>
    /// The properties that an object can have in a template file. This class ignores "streamed", which is for the
    /// packer: the game loads such an object only while the hero is near it.
    /// </summary>
    private static readonly HashSet<string> mNodeKeys =
        ["name", "layer", "tag", "active", "position", "rotation", "scale", "from", "streamed", "components", "children"];

    private readonly AssetSource mSource;
    private readonly JsonSerializer mValues;
    /// <summary>The components whose settings <see cref="ApplySettings"/> has to apply.</summary>
    private readonly List<(Component Component, JObject Settings)> mComponents = [];
    private SceneObject mRoot = null!;

    private TemplateBuilder(AssetSource source)
    {
        mSource = source;
        mValues = JsonAsset.CreateSerializer(Find);
    }

    public static SceneObject Build(AssetSource source, JObject json, string name)
    {
        var builder = new TemplateBuilder(source);
        builder.mRoot = builder.CreateObject(json, name);
        builder.ApplyNode(builder.mRoot, json);
        builder.ApplySettings();
        return builder.mRoot;
    }

    /// <summary>Creates an empty object, or a copy of the template that the file names under "from".</summary>
    private SceneObject CreateObject(JObject json, string name)
    {
        string path = Get(json, "from", "");
        if (path == "")
            return new SceneObject(name);
        var template = mSource.Find(path, typeof(Template)) as Template;
        // Find has reported that the template is missing.
        if (template is null)
            return new SceneObject(name);
        SceneObject copy = template.Instantiate();
        copy.Name = name;
        return copy;
    }

    private void ApplyNode(SceneObject sceneObject, JObject json)
    {
        foreach (JProperty property in json.Properties())
            if (!mNodeKeys.Contains(property.Name))
                Report(property, $"unknown property \"{property.Name}\"{Advice.SuggestClosest(property.Name, mNodeKeys)}");
        sceneObject.Tag = Get(json, "tag", sceneObject.Tag);
        sceneObject.SetActive(Get(json, "active", sceneObject.ActiveSelf));
        if (json["layer"] is { } layer)
            SetLayer(sceneObject, layer);

        // Add the components first, because a RectTransform replaces the plain transform.
        var remaining = new List<Component>(sceneObject.Components);
        foreach (JObject component in GetObjects(json, "components"))
            AddComponent(sceneObject, component, remaining);

        Transform transform = sceneObject.Transform;
        transform.LocalPosition = Get(json, "position", transform.LocalPosition);
        transform.LocalRotation = Get(json, "rotation", transform.LocalRotation);
        // The scale is a single number, or one for each axis.
        JToken? scale = json["scale"];
        if (scale is { Type: JTokenType.Integer or JTokenType.Float })
            transform.LocalScale = new((float)scale);
        else
            transform.LocalScale = Get(json, "scale", transform.LocalScale);

        foreach (JObject child in GetObjects(json, "children"))
            AddChild(transform, child);
    }

    /// <summary>
    /// Adds a component, unless the object already has it because it was copied from another template. The component's
    /// settings are applied later.
    /// </summary>
    /// <param name="remaining">The object's components that no other entry in the file refers to yet.</param>
    private void AddComponent(SceneObject sceneObject, JObject json, List<Component> remaining)
    {
        string name = Get(json, "type", "");
        try
        {
            // An object from another template may have the component already. If it has two of the same type, the first
            // entry in the file refers to the first one, and the second entry to the second one.
            Type type = ComponentTypes.Find(name);
            Component component = remaining.Find(existing => existing.GetType() == type) ?? sceneObject.AddComponent(type);
            remaining.Remove(component);
            mComponents.Add((component, json));
        }
        catch (ArgumentException error)
        {
            Report(json["type"] ?? json, error.Message);
        }
    }

    private void AddChild(Transform parent, JObject json)
    {
        string name = Get(json, "name", "");
        Transform? child = name == "" ? null : parent.Find(name);
        // A path refers to an existing object from another template. Only a simple name can create a new object.
        if (child is null && name.Contains('/'))
        {
            Report(json["name"]!, DescribeMissingNode(parent, name));
            return;
        }
        if (child is null)
            child = CreateChild(parent, json, name);
        else if (Get(json, "from", "") != "")
            child = ReplaceChild(child, json);
        ApplyNode(child.SceneObject, json);
    }

    private Transform CreateChild(Transform parent, JObject json, string name)
    {
        Transform child = CreateObject(json, name).Transform;
        child.SetParent(parent, keepWorld: false);
        return child;
    }

    /// <summary>Creates a new object with the name and the position in the tree that the old one had.</summary>
    private Transform ReplaceChild(Transform old, JObject json)
    {
        Transform child = CreateChild(old.Parent!, json, old.Name);
        child.SiblingIndex = old.SiblingIndex;
        EngineObject.DestroyNow(old.SceneObject);
        return child;
    }

    private void ApplySettings()
    {
        foreach ((Component component, JObject json) in mComponents)
        {
            foreach (JProperty property in json.Properties())
                if (property.Name != "type")
                    ApplySetting(component, property);
            if (component is SkinnedMeshRenderer skin)
            {
                bool hasMeshWithoutBones = HasSetting(json, nameof(skin.Mesh)) && !HasSetting(json, nameof(skin.Bones));
                if (hasMeshWithoutBones)
                    FindBones(skin, json);
            }
        }
    }

    private static bool HasSetting(JObject json, string name) =>
        json.GetValue(name, StringComparison.OrdinalIgnoreCase) is not null;

    /// <summary>
    /// Finds the bones for a mesh from another file. They are the objects of this tree with the names that the mesh
    /// requires.
    /// </summary>
    private void FindBones(SkinnedMeshRenderer skin, JObject json)
    {
        string[]? names = skin.Mesh?.BoneNames;
        if (names is null || names.Length == 0)
            return;
        var nodes = new List<Transform>();
        mRoot.GetInChildren(nodes, inactive: true);
        skin.Bones = [.. names.Select(name => nodes.Find(node => node.Name == name))];
        skin.RootBone = skin.Bones[0];
        string[] missing = [.. names.Where((_, i) => skin.Bones[i] is null)];
        if (missing.Length > 0)
            Report(json, $"the mesh \"{skin.Mesh!.Name}\" needs bones that this template doesn't have: {string.Join(", ", missing)}");
    }

    private void ApplySetting(Component component, JProperty property)
    {
        Type type = component.GetType();
        if (Setting.Find(type, property.Name) is not { } setting)
        {
            IEnumerable<string> known = Setting.GetAll(type).Select(own => Setting.ToCamelCase(own.Name));
            Report(property, $"{type.Name} has no setting \"{property.Name}\"{Advice.SuggestClosest(property.Name, known)}");
            return;
        }
        try
        {
            setting.Set(component, property.Value.ToObject(setting.Type, mValues));
        }
        catch (Exception error)
        {
            (string place, string problem) = JsonAsset.DescribeError(error, property);
            mSource.Report(place, problem);
        }
    }

    /// <summary>
    /// Finds the object to which a setting refers. "#path" stands for an object of this tree, and any other name for an
    /// asset.
    /// </summary>
    private EngineObject? Find(string name, Type type)
    {
        if (name == Mesh.QUAD_NAME && type == typeof(Mesh))
            return Mesh.Quad;
        if (!name.StartsWith('#'))
            return mSource.Find(name, type);
        // "#path" refers to an object of this template.
        Transform node = mRoot.Transform.Find(name[1..])
            ?? throw new JsonSerializationException(DescribeMissingNode(mRoot.Transform, name));
        if (type == typeof(SceneObject))
            return node.SceneObject;
        return node.SceneObject.GetComponent(type)
            ?? throw new JsonSerializationException($"\"{name}\" has no component {type.Name}");
    }

    private static string DescribeMissingNode(Transform top, string path)
    {
        // Settings have a "#" before the path of a node, but names in a list of children don't. Suggest paths of the same form.
        string start = path.StartsWith('#') ? "#" : "";
        var knownPaths = new List<string>();
        AddPathsBelow(top, start);
        return $"there is no node \"{path}\"{Advice.SuggestClosest(path, knownPaths)}";

        void AddPathsBelow(Transform parent, string prefix)
        {
            for (int i = 0; i < parent.ChildCount; i++)
            {
                Transform child = parent.GetChild(i);
                string childPath = prefix + child.Name;
                knownPaths.Add(childPath);
                AddPathsBelow(child, $"{childPath}/");
            }
        }
    }

    private void SetLayer(SceneObject sceneObject, JToken json)
    {
        int layer = json.Type == JTokenType.Integer ? (int)json : Layers.IndexOf(json.ToString());
        if (layer is < 0 or > 31)
            Report(json, Layers.DescribeMissing(json.ToString()));
        else
            SetLayer(sceneObject.Transform, sceneObject.Layer, layer);
    }

    /// <summary>
    /// Changes the layer of an object. Its children change too if they were in the same layer, and so do theirs.
    /// </summary>
    private static void SetLayer(Transform node, int old, int layer)
    {
        node.SceneObject.Layer = layer;
        for (int i = 0; i < node.ChildCount; i++)
            if (node.GetChild(i).SceneObject.Layer == old)
                SetLayer(node.GetChild(i), old, layer);
    }

    private IEnumerable<JObject> GetObjects(JObject json, string name)
    {
        if (json[name] is not { } list)
            yield break;
        if (list is not JArray items)
        {
            Report(list, $"{name} must be a list");
            yield break;
        }
        foreach (JToken item in items)
        {
            if (item is JObject found)
                yield return found;
            else
                Report(item, $"each item of {name} must be an object in braces");
        }
    }

    private T Get<T>(JObject json, string name, T fallback)
    {
        if (json[name] is not { } value)
            return fallback;
        try
        {
            return value.ToObject<T>(mValues) ?? fallback;
        }
        catch (Exception error) when (JsonAsset.IsContentError(error))
        {
            (string place, string problem) = JsonAsset.DescribeError(error, value.Parent!);
            mSource.Report(place, problem);
            return fallback;
        }
    }

    private void Report(JToken json, string problem) => mSource.Report(JsonAsset.GetPlace(json), problem);
}
