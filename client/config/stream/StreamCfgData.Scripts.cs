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
        object rows = ReadObject(entry);
        if (rows is StreamRow single)
            return ReadLuaData(single);
        if (CreateTable() is not { } table)
            return null;
        int index = 0;
        foreach (StreamRow row in (List<StreamRow>)rows)
        {
            using LuaTable? values = ReadLuaData(row);
            table.Set(++index, values);
        }

        return table;
    }

    private static LuaTable? ReadLuaData(StreamRow row)
    {
        LuaTable? table = CreateTable();
        if (table is not null)
        {
            foreach ((string column, object? value) in row)
                table.Set(column, value);
        }

        return table;
    }

    private static LuaTable? CreateTable() =>
        GlobalContext.luaManager == null ? null : GlobalContext.luaManager.CreateTable();
}
