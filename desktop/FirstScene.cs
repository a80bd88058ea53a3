using Engine;
using Kestrun.Game;

namespace Kestrun.Desktop;

/// <summary>
/// Opens the first scene with all that it needs. In the loading scene stands the script that brings up the client; any
/// other one is there alone, to be looked at.
/// </summary>
internal static class FirstScene
{
    /// <summary>False, with a line in the log, when the package isn't whole.</summary>
    public static bool Open(string scene = GlobalConstant.SCENE_LOADING)
    {
        GameLayers.Define();
        string folder = Path.Combine(
            App.PackagePath, ResourceHelper.GetPlatformFolderName(App.Platform), "Resources");
        Bundle? manifestBundle = Bundle.Open(Path.Combine(folder, ResMgr.AB_MANIFEST_NAME));
        if (manifestBundle == null || manifestBundle.Read(Manifest.ASSET_NAME) is not Manifest manifest)
            return false;

        string sceneBundle = $"scene_{scene.ToLowerInvariant()}{ResMgr.ABNAME_SUFFIX}";
        foreach (string name in manifest.All(sceneBundle).Append(sceneBundle))
            if (Bundle.Open(Path.Combine(folder, name)) == null)
                return false;
        Scenes.Load(scene);
        return true;
    }
}
