using Lua;

namespace Kestrun;

/// <content>Methods with which scripts read the tables. They don't need a record class for the table.</content>
public partial class StreamDataMananger
{
    /// <summary>Returns a record as a Lua table, or null if the file or the key doesn't exist.</summary>
    [Given]
    public LuaTable? GetLuaStream(string file, string key)
    {
        if (string.IsNullOrEmpty(file) || string.IsNullOrEmpty(key))
            return null;
        ParseStream(file);
        return GetStreamCfgData(file)?.GetLuaConfig(key);
    }

    /// <summary>Opens a table, so that scripts can get its records one by one.</summary>
    [Given]
    public void GetLuaAllStream(string file)
    {
        if (!string.IsNullOrEmpty(file))
            ParseStream(file);
    }
}
