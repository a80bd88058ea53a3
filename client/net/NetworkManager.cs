namespace Kestrun.Game;

/// <summary>Holds the connection to the server.</summary>
public sealed class NetworkManager : KxSingleton<NetworkManager>;
