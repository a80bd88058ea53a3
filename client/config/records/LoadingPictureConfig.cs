namespace Kestrun.Config;

/// <summary>A picture that a loading window can show to players of certain levels.</summary>
public sealed class LoadingPictureConfig : KxConfig
{
    public int id;
    /// <summary>
    /// 1 for loading windows after the start of the chain "EnterGame", 2 for those after other chains. Scene changes
    /// don't count as chains here.
    /// </summary>
    public int type;
    /// <summary>The chance of the picture, compared with the weights of the others. With 0 it is never shown.</summary>
    public int weight;
    /// <summary>The lowest and the highest level of the players who see the picture.</summary>
    public int[]? level;
    public string? texture;
}
