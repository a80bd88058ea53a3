using Kestrun.Node;

namespace Kestrun.Game;

/// <summary>How far the loading bar goes while a step runs. A step that isn't here leaves it where it heads.</summary>
internal static class ProgressTable
{
    public static IReadOnlyDictionary<string, float> Ends { get; } = new Dictionary<string, float>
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
