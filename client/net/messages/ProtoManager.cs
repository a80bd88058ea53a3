using System.Text;

namespace Kestrun.Game;

/// <summary>
/// Sends requests to the logic server and passes on its messages: replies go to the callbacks that are registered for
/// them, replies to the scripts' own requests go to the scripts, and events of the game world arrive in batches.
/// </summary>
public sealed partial class ProtoManager : KxSingleton<ProtoManager>
{
    private const string PACKAGE_TYPE = "package";
    private const string ADJUST_CLOCK = "adjustClock";

    /// <summary>
    /// The schema of the message header. The codec requires one, although the server's messages have no header.
    /// </summary>
    private const string s2c = ".package {\n\t\t        type 0 : integer\n\t\t        session 1 : integer }";

    private readonly Dictionary<string, CallbackFunc> mCallbacksByName = [];
    private readonly Dictionary<string, KxProtoParser> mProtoParses = [];
    private readonly CommonProtoParser mCommonProtoParser = new();
    /// <summary>Null in offline play.</summary>
    private SpRpc? mRpc;

    public override void Init()
    {
        ReadSchemas();
        RegProtoByName(ADJUST_CLOCK, OnAdjustClock, parser: null);
        CallRepeatedly(FIRST_CLOCK_DELAY, CLOCK_PERIOD, FetchServerTime);
    }

    /// <summary>Reads the schemas of all messages again, because the server uses those of the newest version.</summary>
    public void ReadSchemas()
    {
        mRpc = GlobalConstant.IS_NETWORK ? SpRpc.Create(s2c, PACKAGE_TYPE) : null;
        mRpc?.Attach(LoadSchemaTexts());
    }

    public override void Loop()
    {
        if (mIsSceneBehind)
            StartSpecialProto();
        DispatchMsg();
    }

    public override void DoClean()
    {
        mAtomIndex = 0;
        mSessionId = 0;
        mUnexpectedReplies = 0;
        mSpecialPaused = false;
        mIsSceneBehind = false;
        RemoveOpenRequests();
        while (mCacheResults.TryDequeue(out CacheResult result))
            result.Result?.Arg?.DestroyObj();
        ResetClock();
    }

    /// <summary>
    /// Removes the open requests of a connection that has ended. Their replies never arrive, and waiting for them would
    /// prevent new requests for events.
    /// </summary>
    private void RemoveOpenRequests()
    {
        mIsFetching = false;
        mSpecialWaiting = false;
        mSessionList.Clear();
        mSessionLuaList.Clear();
    }

    /// <summary>Sets the callback for a protocol's messages. It replaces an earlier one.</summary>
    /// <param name="parser">Null if the callback reads the values itself, see <see cref="CommonProtoParser"/>.</param>
    public void RegProtoByName(string name, CallbackFunc func, KxProtoParser? parser)
    {
        mCallbacksByName[name] = func;
        mProtoParses[name] = parser ?? mCommonProtoParser;
    }

    /// <summary>Returns the parser for a protocol, ready for a new message. Null if there is none.</summary>
    public KxProtoParser? FetchParser(string key)
    {
        KxProtoParser? parser = mProtoParses.GetValueOrDefault(key);
        parser?.Reset();
        return parser;
    }

    /// <summary>Decodes a record that another message contains as text. Null if that fails.</summary>
    public SpObject? Decode(string sData, string name)
    {
        try
        {
            return mRpc?.Decode(sData, name);
        }
        catch (Exception e)
        {
            LogHelper.Exception(e);
            LogHelper.Error($"decode data error:{name},{sData.Length} ");
            return null;
        }
    }

    private static string LoadSchemaTexts()
    {
        var schemas = new StringBuilder();
        foreach (string name in ResourceDefine.protoDefines)
            schemas.Append(ResourceHelper.LoadTxt($"Proto/{name}.txt"));
        return schemas.ToString();
    }
}
