using System.Globalization;
using System.Numerics;

namespace Kestrun.Data;

/// <summary>Where the hero of a player who plays alone was last: there he begins the next time.</summary>
public static class LastPlace
{
    public static void Save(Vector3 place) => GlobalContext.performManager.SetSetting(
        Setting.LAST_SCENE_POS, string.Create(CultureInfo.InvariantCulture, $"{place.X}|{place.Y}|{place.Z}"));

    /// <summary>Each one is good for once.</summary>
    /// <returns>False when there is none, or none that can be read.</returns>
    public static bool Take(out Vector3 place)
    {
        string text = GlobalContext.performManager.GetSetting(Setting.LAST_SCENE_POS, "");
        GlobalContext.performManager.SetSetting(Setting.LAST_SCENE_POS, "");
        place = default;
        return text.Split('|') is [var x, var y, var z] && Read(x, out place.X) && Read(y, out place.Y) &&
            Read(z, out place.Z);
    }

    private static bool Read(string text, out float number) =>
        float.TryParse(text, NumberStyles.Float, CultureInfo.InvariantCulture, out number) && float.IsFinite(number);
}
