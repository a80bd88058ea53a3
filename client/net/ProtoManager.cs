namespace Kestrun.Game;

/// <summary>Sends requests to the server and hands its replies on.</summary>
public sealed class ProtoManager : KxSingleton<ProtoManager>;
