namespace Kestrun.Game;

/// <summary>Runs the chains of steps that lead through start-up, login and changes of scene.</summary>
public sealed class ChainNodeManager : KxSingleton<ChainNodeManager>
{
    /// <summary>Begins the start-up chain.</summary>
    public void Run() { }
}
