namespace Kestrun.Config;

/// <summary>A tip for the loading windows, with the range of player levels that see it.</summary>
public sealed class LoadingMsgConfig : KxConfig
{
    public int id;
    /// <summary>The tip itself, or the code of its text in the message files.</summary>
    public string? msg;
    public int[]? level;
}
