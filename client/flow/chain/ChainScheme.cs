namespace Kestrun.Node;

/// <summary>
/// The kinds of chains. Loading windows choose their texts and images by the chain that was started last.
/// </summary>
public enum ChainScheme
{
    StartGame = 0,
    LoginGame = 1,
    EnterGame = 2,
    /// <summary>Never set. During a scene change, the kind of the chain before it stays.</summary>
    ChangeScene = 3,
    Relogin = 4,
    Reconnect = 5,
}
