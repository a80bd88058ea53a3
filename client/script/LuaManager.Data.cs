using Lua;

namespace Kestrun.Game;

/// <content>Sends data to the scripts: writes it to one of their tables and then notifies them.</content>
public partial class LuaManager
{
    private const string GET_TABLE_FUNCTION = "GetOnDataTable";

    /// <summary>
    /// A function in the scripts. It returns the table to which the client writes the data. The function is looked up
    /// only once.
    /// </summary>
    private LuaFunction? mGetOnDataTable;
    private bool mIsFunctionLookedUp;
    private bool mHasTable;

    public void DoData(KxDataType dataId, List<KxKeyValue> keyValues)
    {
        if (SetDataTable(keyValues))
            onData?.Call(dataId);
    }

    /// <summary>Writes the records to the scripts' table. Other values in the table stay.</summary>
    /// <returns>
    /// False if there is no table, or if the table doesn't accept a value. The error has then been logged.
    /// </returns>
    public bool SetDataTable(List<KxKeyValue> keyValues)
    {
        mHasTable = false;
        if (mLuaEnv is null)
            return false;
        if (!mIsFunctionLookedUp)
        {
            mIsFunctionLookedUp = true;
            using LuaTable globals = mLuaEnv.GetGlobals();
            mGetOnDataTable = globals[GET_TABLE_FUNCTION] as LuaFunction;
        }

        if (mGetOnDataTable is null)
        {
            LogHelper.Error($"the scripts have no function {GET_TABLE_FUNCTION}, which must return the table for data of the client");
            return false;
        }

        using TableWriter table = mGetOnDataTable.OpenReturnedTable();
        mHasTable = table.IsOpen;
        for (int i = 0; mHasTable && i < keyValues.Count; i++)
        {
            KxKeyValue record = keyValues[i];
            mHasTable = record.TryGetNumber(out float number)
                ? table.WriteNumber(record.key, number)
                : table.Write(record.key, record.value);
        }
        return mHasTable;
    }

    /// <summary>Sends a record from the scripts to the scene.</summary>
    public void SendData(int dataId, KxKeyValue keyValue) => GlobalContext.sceneManager.RecvLuaData(dataId, keyValue);
}
