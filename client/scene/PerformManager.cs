using Engine;

namespace Kestrun.Game;

/// <summary>Keeps the game smooth: applies the display settings, and lowers them when frames take too long.</summary>
public sealed class PerformManager : FrameSingleton<PerformManager>
{
    public const int LOW = 0;
    public const int MID = 1;
    public const int HIGH = 2;

    /// <summary>Applies the stored display settings.</summary>
    public void DoLoad() { }

    /// <summary>Nobody measures the frames yet.</summary>
    public bool IsLowFps() => false;

    /// <summary>Effects that are seen now.</summary>
    public int effectCount { get; private set; }

    /// <summary>An effect appeared, or went.</summary>
    public void EffectChange(bool isActive) => effectCount += isActive ? 1 : -1;

    /// <summary>The player wants to see other players' effects.</summary>
    public bool CanShowPlayerEffect() => GetSetting(Setting.IS_SHOW_EFFECT, 1) == 1;

    /// <summary>The player wants to see pets.</summary>
    public bool CanShowPet() => GetSetting(Setting.IS_SHOW_PET, 1) == 1;

    /// <summary>How fine the picture is; nobody lowers it yet.</summary>
    public int GetQuality() => HIGH;

    // The player's preferences.

    public int GetSetting(string key, int nDefault) => Prefs.GetInt(key, nDefault);
    public string GetSetting(string key, string sDefault) => Prefs.GetText(key, sDefault);
    public void SetSetting(string key, int nValue) => Prefs.Set(key, nValue);
    public void SetSetting(string key, string sValue) => Prefs.Set(key, sValue);
}
