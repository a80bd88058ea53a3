namespace Kestrun;

public static partial class GlobalContext
{
    /// <summary>How far the client has come.</summary>
    public enum ContextType
    {
        /// <summary>Nothing has started yet.</summary>
        None = 0,
        /// <summary>The managers of the whole process stand.</summary>
        Start = 1,
        /// <summary>The player is in the game.</summary>
        Game = 2,
        /// <summary>Everything is up to date; network and scripts stand.</summary>
        Update = 3,
        /// <summary>The game is entered again after a lost connection; becomes <see cref="Game"/> at once.</summary>
        Reconnect = 4,
        Relogin = 5,
    }
}
