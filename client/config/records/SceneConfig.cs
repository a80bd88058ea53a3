/*
 * A scene's settings; the packer rejects a record without a scenePath.
 */
namespace Kestrun.Config;

public sealed class SceneConfig : KxConfig
{
    public string? sceneName;
    [Needed]
    public string? scenePath;
    public bool enableChunkLoad;
}
