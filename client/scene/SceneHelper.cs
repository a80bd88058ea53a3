namespace Kestrun;

/// <summary>Short questions about the open scene.</summary>
public static class SceneHelper
{
    /// <summary>Nobody has entered the game yet.</summary>
    public static bool IsHero(long id) => false;
}
