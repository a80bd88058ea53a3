using Newtonsoft.Json.Linq;

namespace Engine;

/// <summary>Reads .prefab files. A tree is called like its file, unless it has a name of its own.</summary>
internal sealed class TemplateReader : AssetReader
{
    public override void Read(AssetSource source)
    {
        JObject json = JsonAsset.Parse(source.Path, source.Bytes);
        string name = json["name"] is JValue { Value: string given } ? given : source.Name;
        source.Add(Template.Build(source.Name, () => TemplateBuilder.Build(source, json, name)));
    }
}
