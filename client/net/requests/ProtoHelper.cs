namespace Kestrun;

/// <summary>Where the client builds its requests, and makes the server's values its own.</summary>
public static partial class ProtoHelper
{
    /// <summary>Requests too frequent to log.</summary>
    private static readonly List<string> FILTER_NAME = ["move", "skill", "motionMove", "adjustClock", "testReq"];

    /// <summary>An empty table for a request.</summary>
    public static SpObject GetObj() => SpCache.Instance.GetCacheSpObj(SpCache.SEND);

    /// <param name="args">Goes back to the pool, whatever happens.</param>
    /// <returns>The request's session, or 0 when it can't be sent.</returns>
    public static int SendProto(string proto, SpObject? args)
    {
        try
        {
            if (GlobalConstant.IS_SHOW_LOG && !FILTER_NAME.Contains(proto))
                LogHelper.Info($"send proto name:{proto}");
            return GlobalContext.protoManager.SendProto(proto, args);
        }
        finally
        {
            args?.DestroyObj();
        }
    }

    public static void RegProto(string name, CallbackFunc func, KxProtoParser? parser = null) =>
        GlobalContext.protoManager.RegProtoByName(name, func, parser);

    /// <summary>
    /// Reads a record that came as text within another message. The caller gives it back to the pool.
    /// </summary>
    public static SpObject? DecodeMsg(string msg, string name)
    {
        SpObject? decoded = GlobalContext.protoManager.Decode(msg, name);
        if (decoded is null)
            LogHelper.Warning($"decode msg error:{name},{msg.Length}");
        return decoded;
    }
}
