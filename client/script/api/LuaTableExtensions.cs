using Lua;

namespace Kestrun;

/// <summary>Reads Lua tables that must contain only texts. Any other value is an error of the script.</summary>
internal static class LuaTableExtensions
{
    public static Dictionary<string, string> ToTexts(this LuaTable table)
    {
        var texts = new Dictionary<string, string>();
        foreach ((object key, object value) in table.GetPairs<object, object>())
            texts[RequireText(key)] = RequireText(value);
        return texts;
    }

    /// <summary>Returns all values of the table that aren't empty.</summary>
    public static List<string> ToTextList(this LuaTable table)
    {
        var texts = new List<string>();
        foreach ((_, object value) in table.GetPairs<object, object>())
        {
            string text = RequireText(value);
            if (text.Length > 0)
                texts.Add(text);
        }

        return texts;
    }

    private static string RequireText(object value) =>
        value as string ?? throw new LuaArgumentException($"the table may hold only texts, not {value}");
}
