using Engine;
using Kestrun.Game;
using Lua;

namespace Kestrun;

/// <summary>
/// Connects the scripts with the client. Scripts can also store functions here, which the client then calls: "onLoop"
/// in each frame, "onEvent" for each of its events, and so on.
/// </summary>
[Given]
public static class KxLuaCore
{
    /// <summary>The first function that is called, after the entry module has run.</summary>
    public static LuaFunction? onStart { set => Host?.onStart = value; }
    /// <summary>Called directly after <see cref="onStart"/>.</summary>
    public static LuaFunction? onInit { set => Host?.onInit = value; }
    /// <summary>Called when the game has begun.</summary>
    public static LuaFunction? onGame { set => Host?.onGame = value; }
    /// <summary>Called when the scripts end.</summary>
    public static LuaFunction? onUninit { set => Host?.onUninit = value; }
    public static LuaFunction? onLogin { set => Host?.onLogin = value; }
    public static LuaFunction? onLogout { set => Host?.onLogout = value; }
    public static LuaFunction? onDaily { set => Host?.onDaily = value; }
    /// <summary>Called before the scene changes.</summary>
    public static LuaFunction? onChangeBefore { set => Host?.onChangeBefore = value; }
    /// <summary>Called after the scene has changed, when the new scene and its hero are there.</summary>
    public static LuaFunction? onChangeAfter { set => Host?.onChangeAfter = value; }
    /// <summary>Called in each frame, except while the scene changes.</summary>
    public static LuaFunction? onLoop { set => Host?.onLoop = value; }
    /// <summary>Called with true when the game's frames stop, and with false when they continue.</summary>
    public static LuaFunction? onPause { set => Host?.onPause = value; }
    public static LuaFunction? onClear { set => Host?.onClear = value; }
    public static LuaFunction? onQuit { set => Host?.onQuit = value; }
    /// <summary>
    /// Called with the reply to a request of <see cref="SendProto"/>: its session, and the body as base64 text.
    /// </summary>
    public static LuaFunction? onProto { set => Host?.onProto = value; }
    /// <summary>Called with a message that the server sends without a request: its ID and its text.</summary>
    public static LuaFunction? onPush { set => Host?.onPush = value; }
    /// <summary>Called for each event of the client, with its ID and its values.</summary>
    public static LuaFunction? onEvent { set => Host?.onEvent = value; }
    /// <summary>Called with the type of the data that is now in the table which "GetOnDataTable" returns.</summary>
    public static LuaFunction? onData { set => Host?.onData = value; }

    private static LuaManager? Host => GlobalContext.luaManager.OrNull();

    /// <summary>
    /// Sends an encoded request to the server. Usually scripts call "server.request" instead, which also encodes it.
    /// </summary>
    /// <returns>
    /// The session that <see cref="onProto"/> gets together with the reply, or 0 if nothing was sent.
    /// </returns>
    public static int SendProto(int tag, string? body)
    {
        if (body is null || GlobalContext.protoManager == null)
            return 0;
        LogHelper.Info($"send proto id:{tag}");
        return GlobalContext.protoManager.SendProto(tag, Convert.FromBase64String(body));
    }

    /// <summary>Does nothing, because the client ignores data from scripts.</summary>
    public static void SendData(int dataId, KxKeyValue keyValue) => GlobalContext.luaManager.SendData(dataId, keyValue);
}
