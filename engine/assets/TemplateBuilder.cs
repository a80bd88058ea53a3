using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Engine;

/// <summary>
/// Builds the tree that a template file describes: first all objects and components, then their settings, which may
/// point at any of them. What is wrong is reported and left out.
/// </summary>
internal sealed class TemplateBuilder
{
    private static readonly HashSet<string> mNodeKeys =
        ["name", "layer", "tag", "active", "position", "rotation", "scale", "from", "components", "children"];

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
                Report(property, $"nothing is called \"{property.Name}\" here");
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
            Report(json["name"]!, $"there is no node \"{name}\"");
            return;
        }
        if (child is null)
        {
            child = Create(json, name).Transform;
            child.SetParent(parent, keepWorld: false);
        }
        Amend(child.SceneObject, json);
    }

    private void ApplySettings()
    {
        foreach ((Component component, JObject json) in mComponents)
            foreach (JProperty property in json.Properties())
                if (property.Name != "type")
                    ApplySetting(component, property);
    }

    private void ApplySetting(Component component, JProperty property)
    {
        Type type = component.GetType();
        if (Setting.Find(type, property.Name) is not { } setting)
        {
            Report(property, $"{type.Name} has no setting \"{property.Name}\"");
            return;
        }
        try
        {
            setting.Set(component, property.Value.ToObject(setting.Type, mValues));
        }
        catch (Exception error)
        {
            Report(property, $"{property.Name}: {JsonAsset.Explain(error)}");
        }
    }

    /// <summary>"#path" is a node of this tree, anything else an asset.</summary>
    private EngineObject? Find(string name, Type type)
    {
        if (!name.StartsWith('#'))
            return mSource.Find(name, type);
        Transform node = mRoot.Transform.Find(name[1..])
            ?? throw new JsonSerializationException($"there is no node \"{name}\"");
        if (type == typeof(SceneObject))
            return node.SceneObject;
        return node.SceneObject.GetComponent(type)
            ?? throw new JsonSerializationException($"\"{name}\" has no {type.Name}");
    }

    private void SetLayer(SceneObject thing, JToken json)
    {
        int layer = json.Type == JTokenType.Integer ? (int)json : Layers.IndexOf(json.ToString());
        if (layer is < 0 or > 31)
            Report(json, $"there is no layer {json.ToString(Formatting.None)}");
        else
            thing.Layer = layer;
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
            Report(value, $"{name}: {JsonAsset.Explain(error)}");
            return fallback;
        }
    }

    private void Report(JToken json, string problem) => mSource.Report(JsonAsset.PlaceOf(json), problem);
}
