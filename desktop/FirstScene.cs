using Engine;
using Kestrun.Game;

namespace Kestrun.Desktop;

/// <summary>
/// Opens the first scene of the game with all bundles that it needs. Only the loading scene has the script that starts
/// the client. Any other scene is displayed, but no game runs in it.
/// </summary>
internal static class FirstScene
{
    /// <summary>
    /// Opens a scene. Returns false, and writes an error to the log, if files of the package are missing or damaged.
    /// </summary>
    public static bool Open(string scene = GlobalConstant.SCENE_LOADING)
    {
        GameLayers.Define();
        string folder = Path.Combine(
            App.PackagePath, ResourceHelper.GetPlatformFolderName(App.Platform), "Resources");
        Bundle? manifestBundle = Bundle.Open(Path.Combine(folder, ResMgr.AB_MANIFEST_NAME));
        if (manifestBundle == null || manifestBundle.Read(Manifest.ASSET_NAME) is not Manifest manifest)
            return false;

        string sceneBundle = $"scene_{scene.ToLowerInvariant()}{ResMgr.ABNAME_SUFFIX}";
        foreach (string name in manifest.GetAllDependencies(sceneBundle).Append(sceneBundle))
        {
            Bundle? bundle = Bundle.Open(Path.Combine(folder, name));
            if (bundle == null)
                return false;
        }
        Scenes.Load(scene);
        return true;
    }
}
