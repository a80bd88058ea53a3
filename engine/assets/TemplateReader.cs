using Newtonsoft.Json.Linq;

namespace Engine;

/// <summary>
/// Reads .prefab files, which contain templates. The root object gets the name of the file, unless the file sets
/// another name.
/// </summary>
internal sealed class TemplateReader : AssetReader
{
    public override void Read(AssetSource source)
    {
        JObject json = JsonAsset.Parse(source.Path, source.Bytes);
        string name = json["name"] is JValue { Value: string given } ? given : source.Name;
        source.Add(Template.Build(source.Name, () => TemplateBuilder.Build(source, json, name)));
    }
}
