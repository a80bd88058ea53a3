using System.Globalization;
using Engine;
using Kestrun.Config;

namespace Kestrun.Game;

/// <summary>
/// Chooses the loading windows' tips by chance: one that the player hasn't seen yet, until he has seen all of them. He needn't
/// see them in one go, for the preferences know which.
/// </summary>
public static class LoadingTips
{
    private const string SEEN = "seenTips";

    /// <param name="rows">At least one.</param>
    public static LoadingMsgConfig Next(List<LoadingMsgConfig> rows)
    {
        List<string> seen = [.. Prefs.GetText(SEEN).Split(',', StringSplitOptions.RemoveEmptyEntries)];
        List<LoadingMsgConfig> left = rows.FindAll(row => !seen.Contains(NameOf(row)));
        if (left.Count == 0)
        {
            // The last one doesn't come twice in a row.
            left = rows.Count > 1 ? rows.FindAll(row => NameOf(row) != seen[^1]) : rows;
            seen.RemoveAll(name => rows.Exists(row => NameOf(row) == name));
        }
        LoadingMsgConfig tip = left[RandomHelper.RandomInt(left.Count, 0)];
        seen.Add(NameOf(tip));
        Prefs.Set(SEEN, string.Join(',', seen));
        return tip;
    }

    private static string NameOf(LoadingMsgConfig row) => row.id.ToString(CultureInfo.InvariantCulture);
}
