namespace Kestrun.Game;

/// <summary>The scene hub.</summary>
public sealed class SceneManager : FrameSingleton<SceneManager>
{
    /// <summary>Creates the managers of the game's scenes.</summary>
    public void DoLoad() { }
}
