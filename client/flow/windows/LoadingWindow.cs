namespace Kestrun.Game;

/// <summary>The window that covers a change of scene.</summary>
public sealed class LoadingWindow : BaseLodingWindow;
