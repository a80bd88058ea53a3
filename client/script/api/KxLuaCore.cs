using Engine;
using Kestrun.Game;
using Lua;

namespace Kestrun;

/// <summary>
/// Where scripts register the functions that the client calls, and the way of their own messages to the server. Outside
/// the script host's life a registration is dropped.
/// </summary>
[Given]
public static class KxLuaCore
{
    /// <summary>The entry module has run; comes first of all.</summary>
    public static LuaFunction? onStart { set => Host?.onStart = value; }
    /// <summary>Right after <see cref="onStart"/>.</summary>
    public static LuaFunction? onInit { set => Host?.onInit = value; }
    /// <summary>The game has begun.</summary>
    public static LuaFunction? onGame { set => Host?.onGame = value; }
    /// <summary>The scripts end.</summary>
    public static LuaFunction? onUninit { set => Host?.onUninit = value; }
    public static LuaFunction? onLogin { set => Host?.onLogin = value; }
    public static LuaFunction? onLogout { set => Host?.onLogout = value; }
    public static LuaFunction? onDaily { set => Host?.onDaily = value; }
    /// <summary>A change of scene begins.</summary>
    public static LuaFunction? onChangeBefore { set => Host?.onChangeBefore = value; }
    /// <summary>The new scene and its hero are there.</summary>
    public static LuaFunction? onChangeAfter { set => Host?.onChangeAfter = value; }
    /// <summary>Each frame, except during a change of scene.</summary>
    public static LuaFunction? onLoop { set => Host?.onLoop = value; }
    /// <summary>(true) when the frames of the game stop, (false) when they go on.</summary>
    public static LuaFunction? onPause { set => Host?.onPause = value; }
    public static LuaFunction? onClear { set => Host?.onClear = value; }
    public static LuaFunction? onQuit { set => Host?.onQuit = value; }
    /// <summary>(session, base64 body): the reply to a request of <see cref="SendProto"/>.</summary>
    public static LuaFunction? onProto { set => Host?.onProto = value; }
    /// <summary>(message id, text): what the server sends by itself.</summary>
    public static LuaFunction? onPush { set => Host?.onPush = value; }
    /// <summary>(event id, values…): every event of the client.</summary>
    public static LuaFunction? onEvent { set => Host?.onEvent = value; }
    /// <summary>(kind): data lies ready in the table that "GetOnDataTable" gives.</summary>
    public static LuaFunction? onData { set => Host?.onData = value; }

    private static LuaManager? Host => GlobalContext.luaManager.OrNull();

    /// <summary>Sends a request that the scripts have encoded.</summary>
    /// <returns>The session under which <see cref="onProto"/> gets the reply; 0 when nothing was sent.</returns>
    public static int SendProto(int tag, string? body)
    {
        if (body is null || GlobalContext.protoManager == null)
            return 0;
        LogHelper.Info($"send proto id:{tag}");
        return GlobalContext.protoManager.SendProto(tag, Convert.FromBase64String(body));
    }

    /// <summary>Hands a record to the scene.</summary>
    public static void SendData(int dataId, KxKeyValue keyValue) => GlobalContext.luaManager.SendData(dataId, keyValue);
}
