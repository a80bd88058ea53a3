using System.Globalization;
using System.Numerics;

namespace Kestrun.Data;

/// <summary>The last position of the hero in offline play, where the next game starts.</summary>
public static class LastPosition
{
    public static void Save(Vector3 place) => GlobalContext.performManager.SetSetting(
        Setting.LAST_SCENE_POS, string.Create(CultureInfo.InvariantCulture, $"{place.X}|{place.Y}|{place.Z}"));

    /// <summary>Reads the saved position and deletes it.</summary>
    /// <returns>False if there is no saved position, or if it can't be read.</returns>
    public static bool TryTake(out Vector3 place)
    {
        string text = GlobalContext.performManager.GetSetting(Setting.LAST_SCENE_POS, "");
        GlobalContext.performManager.SetSetting(Setting.LAST_SCENE_POS, "");
        place = default;
        return text.Split('|') is [var x, var y, var z] && TryParse(x, out place.X) && TryParse(y, out place.Y) &&
            TryParse(z, out place.Z);
    }

    private static bool TryParse(string text, out float number) =>
        float.TryParse(text, NumberStyles.Float, CultureInfo.InvariantCulture, out number) && float.IsFinite(number);
}
