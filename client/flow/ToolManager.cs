namespace Kestrun.Game;

/// <summary>Watches the device.</summary>
public sealed class ToolManager : KxSingleton<ToolManager>;
