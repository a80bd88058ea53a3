using Engine;
using Kestrun.Config;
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

    public static void Check(AssetChecker assets, CheckedAsset file)
    {
        if (!mNeededScripts.TryGetValue(Path.GetFileNameWithoutExtension(file.Path), out Type? script))
            return;
        JObject scene = JsonAsset.Parse(file.Path, file.Bytes);
        HashSet<string> texts = SceneTexts.Read(file, scene);
        if (!texts.Contains(script.Name) && !texts.Contains(script.FullName!))
            file.Report(JsonAsset.GetPlace(scene),
                $"needs an object with the component \"{script.FullName}\", because the game can't go on in this scene without it");
        if (script == typeof(RoleScript))
            WarnIfTableLacksHeroScene(assets, file);
    }

    /// <summary>Warns if the table "scene" doesn't list the scene of the heroes, which the game looks up there.</summary>
    private static void WarnIfTableLacksHeroScene(AssetChecker assets, CheckedAsset file)
    {
        const string NAME = GlobalConstant.SCENE_LEVEL_CREATE;
        bool hasTable = file.FindAndWatchFile(ContentTree.GetTableAssetName(ResourceDefine.SceneCfg)) is not null;
        JObject? rows = assets.GetRows(ResourceDefine.SceneCfg);
        if (hasTable && rows is not null && !rows.PropertyValues().Any(IsRecord))
            file.Warn("", $"the table \"{ResourceDefine.SceneCfg}\" has no record with the sceneName \"{NAME}\", " +
                "so the game can't load this scene after the login");

        static bool IsRecord(JToken row) => (string?)(row as JObject)?[nameof(SceneConfig.sceneName)] == NAME;
    }
}
