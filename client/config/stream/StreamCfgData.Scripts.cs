using Kestrun;
using Lua;

namespace Stream;

/// <content>Rows as tables of the scripts. There are none while scripts can't run.</content>
public partial class StreamCfgData
{
    /// <summary>The key's row by column names, or its rows from 1 on in an array table.</summary>
    public LuaTable? GetLuaConfig(string key)
    {
        int entry = FindEntry(key);
        return entry < 0 ? null : ReadLuaConfig(entry);
    }

    /// <summary>All that nobody has asked for yet.</summary>
    [Given] public Dictionary<string, LuaTable?> GetLuaAllConfig() =>
        UnloadedEntries().ToList().ToDictionary(IndexList.KeyText, ReadLuaConfig);

    private LuaTable? ReadLuaConfig(int entry)
    {
        object rows = ReadObject(entry);
        if (rows is StreamRow single)
            return ReadLuaData(single);
        if (CreateTable() is not { } table)
            return null;
        int place = 0;
        foreach (StreamRow row in (List<StreamRow>)rows)
        {
            using LuaTable? values = ReadLuaData(row);
            table.Set(++place, values);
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
