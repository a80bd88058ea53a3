namespace Kestrun.Game;

/// <summary>
/// The speed limit of downloads that run while the player plays. They share the connection with the messages of the
/// game.
/// </summary>
internal static class DownloadLimit
{
    /// <summary>The limit in bytes a second. It is infinite while the ping is low or unknown.</summary>
    public static double Speed
    {
        get
        {
            int speed = GlobalContext.protoManager == null ? 0 : GlobalContext.protoManager.downSpeed;
            return speed > 0 ? speed : double.PositiveInfinity;
        }
    }
}
