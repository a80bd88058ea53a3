using Kestrun.Node;

namespace Kestrun.Game;

/// <summary>
/// The progress that the loading bar moves to while a step runs. A step that isn't listed doesn't change it.
/// </summary>
internal static class ProgressTable
{
    public static IReadOnlyDictionary<string, float> EndProgress { get; } = new Dictionary<string, float>
    {
        [NodeDefine.LoadLoadingTexture] = 0.1f,
        [NodeDefine.GetServerMD5] = 0.2f,
        [NodeDefine.DownloadUpdateFiles] = 0.3f,
        [NodeDefine.LoginPreload] = 0.9f,
        [NodeDefine.InitLua] = 0.95f,
        [NodeDefine.EnterLogin] = 1,

        [NodeDefine.LoadLevelConfig] = 0.1f,
        [NodeDefine.PreloadGameLevelAB] = 0.3f,
        [NodeDefine.LoadGameAssets] = 0.6f,
        [NodeDefine.PreloadScene] = 0.95f,
        [NodeDefine.EnterScene] = 1,
    };
}
