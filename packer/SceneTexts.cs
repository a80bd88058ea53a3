using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun.Packer;

/// <summary>Reads which parts a scene has, to check that none is missing without which the game can't use the scene.</summary>
internal static class SceneTexts
{
    /// <summary>
    /// Returns all texts of a scene and of the templates in it. They include the names, tags, layers and components of
    /// its objects.
    /// </summary>
    /// <param name="file">The file that is being checked. It is checked again when one of the templates changes.</param>
    public static HashSet<string> Read(CheckedAsset file, JObject scene)
    {
        var texts = new HashSet<string>();
        AddTexts(scene);
        return texts;

        void AddTexts(JObject json)
        {
            foreach (string text in json.Descendants().OfType<JValue>().Select(value => value.Value).OfType<string>())
            {
                bool isNew = texts.Add(text);
                if (!isNew || !text.EndsWith(".prefab", StringComparison.Ordinal))
                    continue;
                PackFile? templateFile = file.FindAndWatchFile(Bundle.RESOURCES_ROOT + text);
                JObject? template = templateFile is null ? null : AssetChecker.ReadJson(templateFile);
                if (template is not null)
                    AddTexts(template);
            }
        }
    }
}
