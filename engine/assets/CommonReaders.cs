/*
 * Turns text files into assets that hold their bytes, and parses prefabs as JSON from which
 * templates are built.
 */
using System.Runtime.CompilerServices;
using Newtonsoft.Json.Linq;

namespace Engine;

/// <summary>The readers for files that no other folder of the engine has to do with.</summary>
internal static class CommonReaders
{
    /// <summary>
    /// The runtime calls this once when it initializes the module.
    /// </summary>
    [ModuleInitializer]
    internal static void Register()
    {
        AssetReader.Register(new TextReader(), ".txt", ".json", ".lua", ".bytes");
        AssetReader.Register(new TemplateReader(), ".prefab");
        AssetReader.Register(new SceneReader(), ".scene");
    }

    private sealed class TextReader : AssetReader
    {
        public override void Read(AssetSource source) => source.Add(new TextAsset(source.Name, source.Bytes));
    }

    private sealed class TemplateReader : AssetReader
    {
        public override void Read(AssetSource source)
        {
            JObject json = JsonAsset.Parse(source.Path, source.Bytes);
            // A missing name or one that isn't a string, such as 5, falls back to the file's name.
            string name = json["name"] is JValue { Value: string given } ? given : source.Name;
            // The template itself is named after the file; the JSON's name goes only to the
            // builder.
            source.Add(Template.Build(source.Name, () => TemplateBuilder.Build(source, json, name)));
        }
    }
}
