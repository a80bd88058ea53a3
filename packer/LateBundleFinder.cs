using Kestrun.Game;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Packer;

/// <summary>
/// Finds bundles that the game needs before it has them. Before an update, the game has only the bundles of its
/// package. At the login window, it also has the bundles that an update downloads before the game starts.
/// </summary>
/// <param name="needs">The bundles that each bundle needs directly.</param>
internal sealed class LateBundleFinder(Dictionary<string, string[]> needs)
{
    /// <summary>Returns a warning for each bundle that comes too late.</summary>
    public IEnumerable<string> GetLateBundleWarnings(VersionFile version, PublishSettings settings)
    {
        HashSet<string> neededAtStart = IncludeNeededBundles(
            [ResMgr.AB_MANIFEST_NAME, GetSceneBundle(GlobalConstant.SCENE_LOADING), .. version.init_preload_list!]);
        foreach (string bundle in neededAtStart.Where(bundle => PublishSettings.MatchesAny(bundle, settings.NotInPackage)))
            yield return $"\"notInPackage\" leaves out {bundle}, but the game needs this bundle before it can download anything";

        HashSet<string> neededAtLogin = IncludeNeededBundles(
            [ResMgr.LUA_AB_NAME, GetSceneBundle(GlobalConstant.SCENE_LOGIN), .. version.login_preload_list!]);
        foreach (FileInfoStruct file in version.lua!.Concat(version.resources!))
        {
            bool isDownloadedLater = !file.isCore && !file.isEss;
            if (isDownloadedLater && (neededAtStart.Contains(file.name) || neededAtLogin.Contains(file.name)))
                yield return $"{file.name} is needed for the login, but the table \"{ResourceDefine.ResourceCfg}\" " +
                    "allows the game to download it later";
        }
    }

    private static string GetSceneBundle(string scene) => $"scene_{scene}{ResMgr.ABNAME_SUFFIX}";

    /// <summary>Returns the given bundles and all that they need, directly or indirectly.</summary>
    private HashSet<string> IncludeNeededBundles(IEnumerable<string> bundles)
    {
        var found = new HashSet<string>();
        var unvisited = new Stack<string>(bundles);
        while (unvisited.TryPop(out string? bundle))
        {
            bool isNew = found.Add(bundle);
            if (!isNew)
                continue;
            foreach (string needed in needs.GetValueOrDefault(bundle, []))
                unvisited.Push(needed);
        }
        return found;
    }
}
