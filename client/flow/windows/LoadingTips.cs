using System.Globalization;
using Engine;
using Kestrun.Config;

namespace Kestrun.Game;

/// <summary>
/// Chooses the tips of the loading windows at random. A tip is repeated only when the player has seen all of them. The
/// preferences store which ones were seen.
/// </summary>
public static class LoadingTips
{
    /// <summary>The preference with the IDs of the tips that the player has seen, the latest at the end.</summary>
    private const string SEEN_TIPS = "seenTips";

    /// <summary>Returns the next tip, and stores that the player has seen it.</summary>
    /// <param name="rows">All tips. There must be at least one.</param>
    public static LoadingMsgConfig ChooseNext(List<LoadingMsgConfig> rows)
    {
        List<string> seen = [.. Prefs.GetText(SEEN_TIPS).Split(',', StringSplitOptions.RemoveEmptyEntries)];
        List<LoadingMsgConfig> unseen = rows.FindAll(row => !seen.Contains(GetKey(row)));
        if (unseen.Count == 0)
        {
            // The player has seen all tips, so use all of them again, except the last one.
            unseen = rows.Count > 1 ? rows.FindAll(row => GetKey(row) != seen[^1]) : rows;
            seen.RemoveAll(key => rows.Exists(row => GetKey(row) == key));
        }

        LoadingMsgConfig tip = unseen[RandomHelper.RandomInt(max: unseen.Count, min: 0)];
        seen.Add(GetKey(tip));
        Prefs.Set(SEEN_TIPS, string.Join(',', seen));
        return tip;
    }

    private static string GetKey(LoadingMsgConfig row) => row.id.ToString(CultureInfo.InvariantCulture);
}
