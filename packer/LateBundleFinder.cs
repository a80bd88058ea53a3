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
    public IEnumerable<string> FindLateBundles(VersionFile version, PublishSettings settings)
    {
        HashSet<string> first = IncludeNeededBundles(
            [ResMgr.AB_MANIFEST_NAME, GetSceneBundle(GlobalConstant.SCENE_LOADING), .. version.init_preload_list!]);
        foreach (string bundle in first.Where(bundle => PublishSettings.MatchesAny(bundle, settings.NotInPackage)))
            yield return $"\"notInPackage\" leaves out {bundle}, without which the game can't even begin to fetch it";

        HashSet<string> login = IncludeNeededBundles(
            [ResMgr.LUA_AB_NAME, GetSceneBundle(GlobalConstant.SCENE_LOGIN), .. version.login_preload_list!]);
        foreach (FileInfoStruct file in version.lua!.Concat(version.resources!))
            if (!file.isCore && !file.isEss && (first.Contains(file.name) || login.Contains(file.name)))
                yield return $"{file.name} may come while playing, by the table \"{ResourceDefine.ResourceCfg}\", but the login needs it";
    }

    private static string GetSceneBundle(string scene) => $"scene_{scene}{ResMgr.ABNAME_SUFFIX}";

    private HashSet<string> IncludeNeededBundles(IEnumerable<string> bundles)
    {
        var found = new HashSet<string>();
        var unvisited = new Stack<string>(bundles);
        while (unvisited.TryPop(out string? bundle))
            if (found.Add(bundle))
                foreach (string needed in needs.GetValueOrDefault(bundle, []))
                    unvisited.Push(needed);
        return found;
    }
}
