using Engine;
using Kestrun.Game;

namespace Kestrun.Desktop;

/// <summary>Opens the loading scene, whose script brings up the client and with it everything else.</summary>
internal static class FirstScene
{
    private const string SCENE_BUNDLE = "scene_loading.assets";

    /// <summary>False, with a line in the log, when the package isn't whole.</summary>
    public static bool Open()
    {
        GameLayers.Define();
        string folder = Path.Combine(
            App.PackagePath, ResourceHelper.GetPlatformFolderName(App.Platform), "Resources");
        Bundle? manifestBundle = Bundle.Open(Path.Combine(folder, ResMgr.AB_MANIFEST_NAME));
        if (manifestBundle == null || manifestBundle.Read(Manifest.ASSET_NAME) is not Manifest manifest)
            return false;

        foreach (string name in manifest.All(SCENE_BUNDLE).Append(SCENE_BUNDLE))
            if (Bundle.Open(Path.Combine(folder, name)) == null)
                return false;
        Scenes.Load(GlobalConstant.SCENE_LOADING);
        return true;
    }
}
