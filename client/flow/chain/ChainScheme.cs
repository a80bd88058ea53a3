namespace Kestrun.Node;

/// <summary>
/// The kinds of chains. Loading windows choose their texts and images by the chain that was started last.
/// </summary>
public enum ChainScheme
{
    StartGame = 0,
    LoginGame = 1,
    EnterGame = 2,
    /// <summary>Never set. A scene change doesn't change the current kind, so the previous one remains.</summary>
    ChangeScene = 3,
    Relogin = 4,
    Reconnect = 5,
}
