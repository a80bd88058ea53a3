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
    /// <summary>True if the scripts' table contains the records of the last <see cref="SetDataTable"/>.</summary>
    private bool mHasTable;

    public void DoData(KxDataType dataId, List<KxKeyValue> keyValues)
    {
        bool isWritten = SetDataTable(keyValues);
        if (isWritten)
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

        using TableWriter table = mGetOnDataTable.CallAndOpenReturnedTable();
        if (table.IsOpen)
            mHasTable = TryWriteRecords(table, keyValues);
        return mHasTable;
    }

    /// <returns>False if the table doesn't accept a value. The records after it aren't written then.</returns>
    private static bool TryWriteRecords(in TableWriter table, List<KxKeyValue> keyValues)
    {
        for (int i = 0; i < keyValues.Count; i++)
        {
            KxKeyValue record = keyValues[i];
            bool isWritten = record.TryGetNumber(out float number)
                ? table.WriteNumber(record.key, number)
                : table.Write(record.key, record.value);
            if (!isWritten)
                return false;
        }
        return true;
    }

    /// <summary>Sends a record from the scripts to the scene.</summary>
    public void SendData(int dataId, KxKeyValue keyValue) => GlobalContext.sceneManager.RecvLuaData(dataId, keyValue);
}
