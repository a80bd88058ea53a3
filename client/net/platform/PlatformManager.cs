namespace Kestrun.Game;

/// <summary>The way to the channel on which the game was published.</summary>
public sealed class PlatformManager : KxSingleton<PlatformManager>;
