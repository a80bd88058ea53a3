/*
 * Looks up web colour names in a table that is built once from the colours .NET knows, using spans
 * so that a search creates no string.
 */
using System.Drawing;

namespace Engine;

/// <summary>The names of colours on web pages. Upper and lower case don't matter.</summary>
internal static class ColorNames
{
    private static readonly Dictionary<string, Color32>.AlternateLookup<ReadOnlySpan<char>> mColors =
        CreateTable().GetAlternateLookup<ReadOnlySpan<char>>();

    public static bool TryFind(ReadOnlySpan<char> name, out Color32 color) => mColors.TryGetValue(name, out color);

    private static Dictionary<string, Color32> CreateTable()
    {
        var colors = new Dictionary<string, Color32>(StringComparer.OrdinalIgnoreCase);
        foreach (KnownColor name in Enum.GetValues<KnownColor>())
        {
            System.Drawing.Color known = System.Drawing.Color.FromKnownColor(name);
            // System colours depend on the desktop's settings, so their names have no fixed value.
            if (known.IsSystemColor)
                continue;
            var color = new Color32(known.R, known.G, known.B, known.A);
            colors[known.Name] = color;
            // "DarkGray" is also found as "DarkGrey"; other names just overwrite their own entry,
            // where Add would throw.
            colors[known.Name.Replace("Gray", "Grey")] = color;
        }
        return colors;
    }
}
