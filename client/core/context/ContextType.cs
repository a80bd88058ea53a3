namespace Kestrun;

public static partial class GlobalContext
{
    /// <summary>The states of the client between its start and the game.</summary>
    public enum ContextType
    {
        /// <summary>Nothing has started yet.</summary>
        None = 0,
        /// <summary>The permanent managers have started. They exist as long as the process runs.</summary>
        Start = 1,
        /// <summary>The player is in the game.</summary>
        Game = 2,
        /// <summary>All files are up to date, and the network and the scripts have started.</summary>
        Update = 3,
        /// <summary>
        /// The player enters the game again after a lost connection. The state then changes to <see cref="Game"/> at
        /// once.
        /// </summary>
        Reconnect = 4,
        /// <summary>The managers that a relogin has ended are created again.</summary>
        Relogin = 5,
    }
}
