namespace Kestrun.Config;

/// <summary>A picture that a loading window can show to players of certain levels.</summary>
public sealed class LoadingPictureConfig : KxConfig
{
    public int id;
    public int type;
    public int weight;
    public int[]? level;
    public string? texture;
}
