using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun.Packer;

/// <summary>
/// Checks the scenes that the client opens by itself. Each of them contains a script that continues the start or opens
/// the first window. Without this script, the player would wait forever.
/// </summary>
internal static class SceneChecker
{
    private static readonly Dictionary<string, Type> mNeededScripts = new(StringComparer.OrdinalIgnoreCase)
    {
        [GlobalConstant.SCENE_LOADING] = typeof(LoadingScript),
        [GlobalConstant.SCENE_LOGIN] = typeof(LoginScript),
        [GlobalConstant.SCENE_LEVEL_CREATE] = typeof(RoleScript),
    };

    public static void Check(AssetChecker all, CheckedAsset file)
    {
        if (!mNeededScripts.TryGetValue(Path.GetFileNameWithoutExtension(file.Path), out Type? script))
            return;
        JObject scene = JsonAsset.Parse(file.Path, file.Bytes);
        HashSet<string> texts = SceneTexts.Read(all, file, scene);
        if (!texts.Contains(script.Name) && !texts.Contains(script.FullName!))
            file.Report(JsonAsset.GetPlace(scene),
                $"needs an object with the component \"{script.FullName}\", because the game can't go on in this scene without it");
    }
}
