using Lua;

namespace Kestrun;

/// <summary>Reads tables that hold nothing but texts. Anything else in them is the calling script's mistake.</summary>
internal static class LuaTexts
{
    public static Dictionary<string, string> ToTexts(this LuaTable table)
    {
        var texts = new Dictionary<string, string>();
        foreach ((object key, object value) in table.GetPairs<object, object>())
            texts[ToText(key)] = ToText(value);
        return texts;
    }

    /// <summary>The values without the empty ones.</summary>
    public static List<string> ToValues(this LuaTable table)
    {
        var texts = new List<string>();
        foreach ((_, object value) in table.GetPairs<object, object>())
        {
            if (ToText(value) is { Length: > 0 } text)
                texts.Add(text);
        }

        return texts;
    }

    private static string ToText(object value) =>
        value as string ?? throw new LuaArgumentException($"the table may hold only texts, not {value}");
}
