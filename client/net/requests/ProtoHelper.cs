namespace Kestrun;

/// <summary>Builds the client's requests, and converts the values of messages.</summary>
public static partial class ProtoHelper
{
    /// <summary>The requests that aren't logged, because they are too frequent.</summary>
    private static readonly List<string> FILTER_NAME = ["move", "skill", "motionMove", "adjustClock", "testReq"];

    /// <summary>Returns an empty table for a request.</summary>
    public static SpObject GetObj() => SpCache.Instance.GetCacheSpObj(SpCache.SEND);

    /// <summary>Sends a request.</summary>
    /// <param name="args">The content of the request. It returns to the pool in any case.</param>
    /// <returns>The request's session number, or 0 if it can't be sent.</returns>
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

    /// <summary>Decodes a record that another message contains as text. The caller must return it to the pool.</summary>
    public static SpObject? DecodeMsg(string msg, string name)
    {
        SpObject? decoded = GlobalContext.protoManager.Decode(msg, name);
        if (decoded is null)
            LogHelper.Warning($"decode msg error:{name},{msg.Length}");
        return decoded;
    }
}
