using Lua;

namespace Kestrun.Game;

/// <content>Notifies the scripts of events in the client and of messages from the server.</content>
public partial class LuaManager
{
    /// <summary>Notifies the scripts of the server's reply to one of their requests.</summary>
    /// <param name="sData">The body of the reply as base64 text.</param>
    public void DoProto(int sid, string sData) => onProto?.Call(sid, sData);

    /// <summary>Notifies the scripts of a message from the server that the client itself doesn't use.</summary>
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

    /// <summary>Notifies the scripts of an event. Each element of the array becomes an argument of its own.</summary>
    public void DoEvent(KxEventType id, object?[] args)
    {
        bool? isHandled = onEvent?.CallWithArray(id, args);
        if (isHandled == false)
            LastFailedEvent = id;
    }
}
