using System.Globalization;
using System.Numerics;

namespace Kestrun.Data;

/// <summary>The last position of the hero in offline play, where the next game starts.</summary>
public static class LastPosition
{
    public static void Save(Vector3 position)
    {
        string text = string.Create(CultureInfo.InvariantCulture, $"{position.X}|{position.Y}|{position.Z}");
        GlobalContext.performManager.SetSetting(Setting.LAST_SCENE_POS, text);
    }

    /// <summary>Reads the saved position and deletes it.</summary>
    /// <returns>False if there is no saved position, or if it can't be read.</returns>
    public static bool TryTake(out Vector3 position)
    {
        string text = GlobalContext.performManager.GetSetting(Setting.LAST_SCENE_POS, "");
        GlobalContext.performManager.SetSetting(Setting.LAST_SCENE_POS, "");
        position = default;
        return text.Split('|') is [var x, var y, var z] &&
            TryParse(x, out position.X) && TryParse(y, out position.Y) && TryParse(z, out position.Z);
    }

    private static bool TryParse(string text, out float number) =>
        float.TryParse(text, NumberStyles.Float, CultureInfo.InvariantCulture, out number) && float.IsFinite(number);
}
