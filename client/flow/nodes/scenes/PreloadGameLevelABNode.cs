using System.Collections;

namespace Kestrun.Node;

/// <summary>
/// Opens the bundles of a place and closes those that only the last one used, so that nobody has to wait for a monster's
/// model or the sound of its blow when they are first wanted.
/// </summary>
public sealed partial class PreloadGameLevelABNode() : BundlesNode(NodeDefine.PreloadGameLevelAB)
{
    protected override IEnumerator Load(long uid)
    {
        GlobalContext.flowManager.BeforeChangeScene();
        List<string> paths = GetPreloadPathsByLevelId(Scene.GetSceneData().levelId);
        GlobalContext.resMgr.levelPreloadAssetList = paths;

        List<string> bundles = [.. paths.Select(Game.ResMgr.GetABCacheKeyByAssetPath).Distinct()];
        // Not every scene has textures that it shares with nobody.
        string textures = GetPreloadNameByLevelId();
        if (GlobalContext.verMgr.GetFileVerInfo(textures) is not null)
            Append(bundles, [textures]);
        bundles.AddRange(GlobalContext.verMgr.GetGamePreloadList());
        GlobalContext.resMgr.UnloadABExceptKeep(bundles);
        return LoadABs([.. bundles], uid);
    }
}
