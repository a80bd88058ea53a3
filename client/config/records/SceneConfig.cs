namespace Kestrun.Config;

public sealed class SceneConfig : KxConfig
{
    public string? sceneName;
    public string? scenePath;
    public bool enableChunkLoad;
}
