namespace Kestrun.Node;

/// <summary>Which chain was started last. The loading windows show different things for each.</summary>
public enum ChainScheme
{
    StartGame = 0,
    LoginGame = 1,
    EnterGame = 2,
    ChangeScene = 3,
    Relogin = 4,
    Reconnect = 5,
}
