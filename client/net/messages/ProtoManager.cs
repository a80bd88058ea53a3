using System.Text;

namespace Kestrun.Game;

/// <summary>
/// Sends requests to the logic server and hands on what it says: replies to whoever registered for them, events of the
/// world in batches, and replies to the scripts' own requests.
/// </summary>
public sealed partial class ProtoManager : KxSingleton<ProtoManager>
{
    private const string PACKAGE_TYPE = "package";
    private const string ADJUST_CLOCK = "adjustClock";

    /// <summary>The messages of the server have no header, but their codec wants a type for it.</summary>
    private const string s2c = ".package {\n\t\t        type 0 : integer\n\t\t        session 1 : integer }";

    private readonly Dictionary<string, CallbackFunc> mCallbacksByName = [];
    private readonly Dictionary<string, KxProtoParser> mProtoParses = [];
    private readonly CommonProtoParser mCommonProtoParser = new();
    /// <summary>None when playing alone.</summary>
    private SpRpc? mRpc;

    public override void Init()
    {
        ReadSchemas();
        RegProtoByName(ADJUST_CLOCK, OnAdjustClock, null);
        Every(FIRST_CLOCK_REQUEST, CLOCK_PERIOD, FetchServerTime);
    }

    /// <summary>Whatever messages were like before: the server goes by the newest version.</summary>
    public void ReadSchemas()
    {
        mRpc = GlobalConstant.IS_NETWORK ? SpRpc.Create(s2c, PACKAGE_TYPE) : null;
        mRpc?.Attach(LoadSchemas());
    }

    public override void Loop()
    {
        if (mIsBehind)
            StartSpecialProto();
        DispatchMsg();
    }

    public override void DoClean()
    {
        mAtomIndex = 0;
        mSessionId = 0;
        mUnasked = 0;
        mSpecialPaused = false;
        mIsBehind = false;
        ForgetRequests();
        while (mCacheResults.TryDequeue(out CacheResult result))
            result.Result?.Arg?.DestroyObj();
        CleanClock();
    }

    /// <summary>What a connection still owed when it ended never comes, and would keep events from being asked for.</summary>
    private void ForgetRequests()
    {
        mIsFetching = false;
        mSpecialWaiting = false;
        mSessionList.Clear();
        mSessionLuaList.Clear();
    }

    /// <summary>The latest callback of a name counts.</summary>
    /// <param name="parser">Null for one that only reads the code.</param>
    public void RegProtoByName(string name, CallbackFunc func, KxProtoParser? parser)
    {
        mCallbacksByName[name] = func;
        mProtoParses[name] = parser ?? mCommonProtoParser;
    }

    /// <summary>The parser of a name, ready for a new reply.</summary>
    public KxProtoParser? FetchParser(string key)
    {
        KxProtoParser? parser = mProtoParses.GetValueOrDefault(key);
        parser?.Reset();
        return parser;
    }

    /// <summary>Reads a record that came as text within another message.</summary>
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

    private static string LoadSchemas()
    {
        var schemas = new StringBuilder();
        foreach (string name in ResourceDefine.protoDefines)
            schemas.Append(ResourceHelper.LoadTxt($"Proto/{name}.txt"));
        return schemas.ToString();
    }
}
