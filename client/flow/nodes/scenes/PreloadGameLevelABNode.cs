using System.Collections;

namespace Kestrun.Node;

/// <summary>
/// Opens the bundles of the new scene, so that the game doesn't have to wait for a model or a sound when it is first
/// needed. Closes the bundles that only the last scene used.
/// </summary>
public sealed partial class PreloadGameLevelABNode() : BundlesNode(NodeDefine.PreloadGameLevelAB)
{
    protected override IEnumerator GetLoadRoutine(long uid)
    {
        GlobalContext.flowManager.BeforeChangeScene();
        List<string> paths = GetPreloadPathsByLevelId(Scene.GetSceneData().levelId);
        GlobalContext.resMgr.levelPreloadAssetList = paths;

        List<string> bundles = [.. paths.Select(Game.ResMgr.GetABCacheKeyByAssetPath).Distinct()];
        // Not every scene has a bundle with textures of its own.
        string textures = GetPreloadNameByLevelId();
        if (GlobalContext.verMgr.GetFileVerInfo(textures) is not null)
            Append(bundles, [textures]);
        bundles.AddRange(GlobalContext.verMgr.GetGamePreloadList());
        GlobalContext.resMgr.UnloadABExceptKeep(bundles);
        return LoadABs([.. bundles], uid);
    }
}
