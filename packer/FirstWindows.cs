using Kestrun.Game;
using FileInfoStruct = Kestrun.VersionFile.FileInfoStruct;

namespace Kestrun.Packer;

/// <summary>
/// Finds bundles that come too late for the first windows. Up to the update the game has nothing but its package; up to the
/// login window it has what the update brings before anybody plays.
/// </summary>
/// <param name="needs">The bundles that each one needs directly.</param>
internal sealed class FirstWindows(Dictionary<string, string[]> needs)
{
    public IEnumerable<string> FindLate(VersionFile version, PublishSettings settings)
    {
        HashSet<string> first = WithNeeds(
            [ResMgr.AB_MANIFEST_NAME, SceneBundle(GlobalConstant.SCENE_LOADING), .. version.init_preload_list!]);
        foreach (string bundle in first.Where(bundle => PublishSettings.IsOneOf(bundle, settings.NotInPackage)))
            yield return $"\"notInPackage\" leaves out {bundle}, without which the game can't even begin to fetch it";

        HashSet<string> login = WithNeeds([ResMgr.LUA_AB_NAME, SceneBundle(GlobalConstant.SCENE_LOGIN), .. version.login_preload_list!]);
        foreach (FileInfoStruct file in version.lua!.Concat(version.resources!))
            if (!file.isCore && !file.isEss && (first.Contains(file.name) || login.Contains(file.name)))
                yield return $"{file.name} may come while playing, by the table \"{ResourceDefine.ResourceCfg}\", but the login needs it";
    }

    private static string SceneBundle(string scene) => $"scene_{scene}{ResMgr.ABNAME_SUFFIX}";

    private HashSet<string> WithNeeds(IEnumerable<string> bundles)
    {
        var found = new HashSet<string>();
        var open = new Stack<string>(bundles);
        while (open.TryPop(out string? bundle))
            if (found.Add(bundle))
                foreach (string needed in needs.GetValueOrDefault(bundle, []))
                    open.Push(needed);
        return found;
    }
}
