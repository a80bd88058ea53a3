namespace Kestrun.Config;

public sealed class LoadingPictureConfig : KxConfig
{
    public int id;
    public int type;
    public int weight;
    public int[]? level;
    public string? texture;
}
