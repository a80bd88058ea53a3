namespace Kestrun.Game;

/// <summary>Logs the player in, and knows the roles.</summary>
public sealed class LoginManager : KxSingleton<LoginManager>;
