using Lua;

namespace Kestrun.Game;

/// <content>Handing data to the scripts: into a table of theirs, and then word that it is there.</content>
public partial class LuaManager
{
    private const string GET_TABLE = "GetOnDataTable";

    /// <summary>The scripts' function that gives the table to fill. Looked up once.</summary>
    private LuaFunction? mGetOnDataTable;
    private bool mIsLookedUp;
    private bool mHasTable;

    public void DoData(KxDataType dataId, List<KxKeyValue> keyValues)
    {
        if (SetDataTable(keyValues))
            onData?.Call(dataId);
    }

    /// <summary>Writes the records into the scripts' table. What they had there before stays.</summary>
    /// <returns>False when there is no table, or when it refuses a value; that has been logged.</returns>
    public bool SetDataTable(List<KxKeyValue> keyValues)
    {
        mHasTable = false;
        if (mLuaEnv is null)
            return false;
        if (!mIsLookedUp)
        {
            mIsLookedUp = true;
            using LuaTable globals = mLuaEnv.GetGlobals();
            mGetOnDataTable = globals[GET_TABLE] as LuaFunction;
        }

        if (mGetOnDataTable is null)
        {
            LogHelper.Error($"the scripts have no function {GET_TABLE}, which gives the table for data of the client");
            return false;
        }

        using TableWriter table = mGetOnDataTable.OpenTable();
        mHasTable = table.IsOpen;
        for (int i = 0; mHasTable && i < keyValues.Count; i++)
        {
            KxKeyValue record = keyValues[i];
            mHasTable = record.IsNumber(out float number)
                ? table.WriteNumber(record.key, number)
                : table.Write(record.key, record.value);
        }
        return mHasTable;
    }

    /// <summary>A record that the scripts hand to the scene.</summary>
    public void SendData(int dataId, KxKeyValue keyValue) => GlobalContext.sceneManager.RecvLuaData(dataId, keyValue);
}
