using Lua;

namespace Kestrun.Game;

/// <content>What the client and the server tell the scripts.</content>
public partial class LuaManager
{
    /// <summary>The server's reply to a request that the scripts sent.</summary>
    /// <param name="sData">The body as base64 text.</param>
    public void DoProto(int sid, string sData) => onProto?.Call(sid, sData);

    /// <summary>A message of the server that the client itself has no use for.</summary>
    public void DoPush(int sid, string data)
    {
        if (GlobalConstant.IS_SHOW_LOG)
            LogHelper.Info($"recv push id:{sid}");
        onPush?.Call(sid, data);
    }

    public void DoEvent(KxEventType id, long a1) => onEvent?.Call(id, a1);
    public void DoEvent(KxEventType id, string a1) => onEvent?.Call(id, a1);
    public void DoEvent(KxEventType id, int a1) => onEvent?.Call(id, a1);
    public void DoEvent(KxEventType id, long a1, bool a2) => onEvent?.Call(id, a1, a2);
    public void DoEvent(KxEventType id, long a1, float a2) => onEvent?.Call(id, a1, a2);
    public void DoEvent(KxEventType id, long a1, int a2) => onEvent?.Call(id, a1, a2);
    public void DoEvent(KxEventType id, long a1, long a2, int a3) => onEvent?.Call(id, a1, a2, a3);
    public void DoEvent(KxEventType id, long a1, long a2, int a3, int a4) => onEvent?.Call(id, a1, a2, a3, a4);
    public void DoEvent(KxEventType id, object? a1) => onEvent?.Call(id, a1);

    /// <summary>The elements become arguments of their own.</summary>
    public void DoEvent(KxEventType id, object?[] args)
    {
        if (onEvent?.CallSpread(id, args) == false)
            BrokenEvent = id;
    }
}
