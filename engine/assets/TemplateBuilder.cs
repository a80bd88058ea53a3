using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Engine;

/// <summary>
/// Builds the tree that a template file describes: first all objects and components, then their settings, which may
/// point at any of them. What is wrong is reported and left out.
/// </summary>
internal sealed class TemplateBuilder
{
    /// <summary>What is marked as streamed, a game may take out beforehand; otherwise it comes with the rest.</summary>
    private static readonly HashSet<string> mNodeKeys =
        ["name", "layer", "tag", "active", "position", "rotation", "scale", "from", "streamed", "components", "children"];

    private readonly AssetSource mSource;
    private readonly JsonSerializer mValues;
    private readonly List<(Component Component, JObject Settings)> mComponents = [];
    private SceneObject mRoot = null!;

    private TemplateBuilder(AssetSource source)
    {
        mSource = source;
        mValues = JsonAsset.Mapper(Find);
    }

    public static SceneObject Build(AssetSource source, JObject json, string name)
    {
        var builder = new TemplateBuilder(source);
        builder.mRoot = builder.Create(json, name);
        builder.Amend(builder.mRoot, json);
        builder.ApplySettings();
        return builder.mRoot;
    }

    private SceneObject Create(JObject json, string name)
    {
        string path = Get(json, "from", "");
        if (path == "" || mSource.Find(path, typeof(Template)) is not Template origin)
            return new SceneObject(name);
        SceneObject copy = origin.Instantiate();
        copy.Name = name;
        return copy;
    }

    private void Amend(SceneObject thing, JObject json)
    {
        foreach (JProperty property in json.Properties())
            if (!mNodeKeys.Contains(property.Name))
                Report(property, $"nothing is called \"{property.Name}\" here{Advice.Meant(property.Name, mNodeKeys)}");
        thing.Tag = Get(json, "tag", thing.Tag);
        thing.SetActive(Get(json, "active", thing.ActiveSelf));
        if (json["layer"] is { } layer)
            SetLayer(thing, layer);

        // Components first: a rectangle replaces the plain transform.
        var left = new List<Component>(thing.Components);
        foreach (JObject component in Items(json, "components"))
            AddComponent(thing, component, left);

        Transform transform = thing.Transform;
        transform.LocalPosition = Get(json, "position", transform.LocalPosition);
        transform.LocalRotation = Get(json, "rotation", transform.LocalRotation);
        transform.LocalScale = json["scale"] is { Type: JTokenType.Integer or JTokenType.Float } scale
            ? new((float)scale)
            : Get(json, "scale", transform.LocalScale);

        foreach (JObject child in Items(json, "children"))
            AddChild(transform, child);
    }

    /// <summary>Amends a component that the tree began with, or adds a new one.</summary>
    private void AddComponent(SceneObject thing, JObject json, List<Component> left)
    {
        string name = Get(json, "type", "");
        try
        {
            Type type = ComponentTypes.Find(name);
            Component component = left.Find(existing => existing.GetType() == type) ?? thing.AddComponent(type);
            left.Remove(component);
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
        if (child is null && name.Contains('/'))
        {
            Report(json["name"]!, MissingNode(parent, name));
            return;
        }
        if (child is null || Get(json, "from", "") != "")
            child = AddNew(child?.Parent ?? parent, json, child);
        Amend(child.SceneObject, json);
    }

    /// <param name="old">What had the name before, and makes room.</param>
    private Transform AddNew(Transform parent, JObject json, Transform? old)
    {
        Transform child = Create(json, old?.Name ?? Get(json, "name", "")).Transform;
        child.SetParent(parent, keepWorld: false);
        if (old is null)
            return child;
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
            if (component is SkinnedMeshRenderer skin && Says(nameof(skin.Mesh)) && !Says(nameof(skin.Bones)))
                FindBones(skin, json);

            bool Says(string setting) => json.GetValue(setting, StringComparison.OrdinalIgnoreCase) is not null;
        }
    }

    /// <summary>A mesh out of another file moves with the bones of this tree that have the same names.</summary>
    private void FindBones(SkinnedMeshRenderer skin, JObject json)
    {
        if (skin.Mesh is not { BoneNames: { Length: > 0 } names })
            return;
        var nodes = new List<Transform>();
        mRoot.GetInChildren(nodes, inactive: true);
        skin.Bones = [.. names.Select(name => nodes.Find(node => node.Name == name))];
        skin.RootBone = skin.Bones[0];
        string[] missing = [.. names.Where((_, i) => skin.Bones[i] is null)];
        if (missing.Length > 0)
            Report(json, $"the mesh \"{skin.Mesh.Name}\" needs bones that aren't here: {string.Join(", ", missing)}");
    }

    private void ApplySetting(Component component, JProperty property)
    {
        Type type = component.GetType();
        if (Setting.Find(type, property.Name) is not { } setting)
        {
            IEnumerable<string> known = Setting.Of(type).Select(own => Setting.Written(own.Name));
            Report(property, $"{type.Name} has no setting \"{property.Name}\"{Advice.Meant(property.Name, known)}");
            return;
        }
        try
        {
            setting.Set(component, property.Value.ToObject(setting.Type, mValues));
        }
        catch (Exception error)
        {
            (string place, string problem) = JsonAsset.Describe(error, property);
            mSource.Report(place, problem);
        }
    }

    /// <summary>"#path" is a node of this tree, anything else an asset.</summary>
    private EngineObject? Find(string name, Type type)
    {
        if (name == Mesh.QUAD && type == typeof(Mesh))
            return Mesh.Quad;
        if (!name.StartsWith('#'))
            return mSource.Find(name, type);
        Transform node = mRoot.Transform.Find(name[1..])
            ?? throw new JsonSerializationException(MissingNode(mRoot.Transform, name));
        if (type == typeof(SceneObject))
            return node.SceneObject;
        return node.SceneObject.GetComponent(type)
            ?? throw new JsonSerializationException($"\"{name}\" has no {type.Name}");
    }

    private static string MissingNode(Transform top, string path)
    {
        var nodes = new List<string>();
        AddAll(top, path.StartsWith('#') ? "#" : "");
        return $"there is no node \"{path}\"{Advice.Meant(path, nodes)}";

        void AddAll(Transform parent, string before)
        {
            for (int i = 0; i < parent.ChildCount; i++)
            {
                nodes.Add(before + parent.GetChild(i).Name);
                AddAll(parent.GetChild(i), $"{nodes[^1]}/");
            }
        }
    }

    private void SetLayer(SceneObject thing, JToken json)
    {
        int layer = json.Type == JTokenType.Integer ? (int)json : Layers.IndexOf(json.ToString());
        if (layer is < 0 or > 31)
            Report(json, Layers.Missing(json.ToString()));
        else
            SetLayer(thing.Transform, thing.Layer, layer);
    }

    /// <summary>What came with it lies there too, as far as it lay together.</summary>
    private static void SetLayer(Transform thing, int old, int layer)
    {
        thing.SceneObject.Layer = layer;
        for (int i = 0; i < thing.ChildCount; i++)
            if (thing.GetChild(i).SceneObject.Layer == old)
                SetLayer(thing.GetChild(i), old, layer);
    }

    private IEnumerable<JObject> Items(JObject json, string name)
    {
        if (json[name] is not { } list)
            yield break;
        if (list is not JArray)
            Report(list, $"{name} is a list");
        foreach (JToken item in list as JArray ?? [])
        {
            if (item is JObject found)
                yield return found;
            else
                Report(item, $"{name} has objects only");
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
        catch (Exception error) when (JsonAsset.IsBadValue(error))
        {
            (string place, string problem) = JsonAsset.Describe(error, value.Parent!);
            mSource.Report(place, problem);
            return fallback;
        }
    }

    private void Report(JToken json, string problem) => mSource.Report(JsonAsset.PlaceOf(json), problem);
}
