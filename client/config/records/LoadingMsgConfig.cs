namespace Kestrun.Config;

/// <summary>A tip for the loading windows, with the range of player levels that see it.</summary>
public sealed class LoadingMsgConfig : KxConfig
{
    public int id;
    /// <summary>The text of the tip, or the code of that text in the message files.</summary>
    public string? msg;
    public int[]? level;
}
