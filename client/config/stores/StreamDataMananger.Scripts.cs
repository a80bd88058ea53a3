using Lua;

namespace Kestrun;

/// <content>Tables for scripts, opened without a record class.</content>
public partial class StreamDataMananger
{
    /// <summary>A record as a table of the scripts; null for a file or key that isn't there.</summary>
    [Given]
    public LuaTable? GetLuaStream(string file, string key)
    {
        if (string.IsNullOrEmpty(file) || string.IsNullOrEmpty(key))
            return null;
        ParseStream(file);
        return GetStreamCfgData(file)?.GetLuaConfig(key);
    }

    /// <summary>Opens a table, from which scripts get their records one by one.</summary>
    [Given]
    public void GetLuaAllStream(string file)
    {
        if (!string.IsNullOrEmpty(file))
            ParseStream(file);
    }
}
