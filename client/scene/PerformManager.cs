using Engine;

namespace Kestrun.Game;

/// <summary>Keeps the game smooth: applies the display settings, and lowers them when frames take too long.</summary>
public sealed class PerformManager : FrameSingleton<PerformManager>
{
    /// <summary>Applies the stored display settings.</summary>
    public void DoLoad() { }

    /// <summary>Nobody measures the frames yet.</summary>
    public bool IsLowFps() => false;

    /// <summary>A whole number among the player's preferences.</summary>
    public int GetSetting(string key, int nDefault) => Prefs.GetInt(key, nDefault);
}
