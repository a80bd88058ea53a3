using Kestrun;
using Lua;

namespace Stream;

/// <content>Returns records as Lua tables, or null while no scripts are running.</content>
public partial class StreamCfgData
{
    /// <summary>
    /// Returns a record as a Lua table with its values by column name. In an array table, it returns a list of such
    /// tables instead, which begins at index 1. Returns null if there is no such record.
    /// </summary>
    public LuaTable? GetLuaConfig(string key)
    {
        int entry = FindEntry(key);
        return entry < 0 ? null : ReadLuaConfig(entry);
    }

    /// <summary>Returns all records that haven't been requested yet.</summary>
    [Given] public Dictionary<string, LuaTable?> GetLuaAllConfig() =>
        GetUndecodedEntries().ToList().ToDictionary(IndexList.GetKeyText, ReadLuaConfig);

    private LuaTable? ReadLuaConfig(int entry)
    {
        object data = ReadObject(entry);
        if (data is StreamRow singleRow)
            return ReadLuaData(singleRow);

        LuaTable? table = CreateTable();
        if (table is null)
            return null;
        var rows = (List<StreamRow>)data;
        for (int i = 0; i < rows.Count; i++)
        {
            using LuaTable? values = ReadLuaData(rows[i]);
            // A list in Lua begins at index 1.
            table.Set(i + 1, values);
        }

        return table;
    }

    private static LuaTable? ReadLuaData(StreamRow row)
    {
        LuaTable? table = CreateTable();
        if (table is null)
            return null;
        foreach ((string column, object? value) in row)
            table.Set(column, value);
        return table;
    }

    private static LuaTable? CreateTable() =>
        GlobalContext.luaManager == null ? null : GlobalContext.luaManager.CreateTable();
}
