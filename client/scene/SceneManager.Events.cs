/*
 * Connects senders and handlers inside one scene through a KxEvent, with an optional second step
 * to the whole client. AddEvent and RemoveEvent file a handler under the integer value of its
 * MgrEvent, and the SendEvent overloads differ only in the arguments they carry. Each of them
 * calls the scene's handlers first, then asks IsClientEvent whether GlobalContext.eventDispatcher
 * gets the same number and values. SendToScripts is a separate path that goes straight to the
 * script engine.
 */
namespace Kestrun.Game;

/// <content>
/// The scene's own events. Handlers run immediately. Events with a number below 500 are then also raised for the whole
/// client.
/// </content>
public sealed partial class SceneManager
{
    /// <summary>
    /// Each SceneManager has its own instance, so a handler registered with one scene isn't
    /// registered with the next.
    /// </summary>
    private readonly KxEvent mEvent = new("scene");

    /// <summary>
    /// Creates a list of handlers for an object that belongs to this scene. The handlers are removed together with the
    /// object.
    /// </summary>
    public Listeners<MgrEvent> CreateListeners() => new(() => mEvent);

    /// <summary>
    /// The handler's parameters select the overload and should have the types with which the event
    /// is sent. For example, SendRegisterEvent sends OnRegEntity with a long and a bool, which fits
    /// TwoDelegate&lt;long, bool&gt;.
    /// </summary>
    [Given] public void AddEvent(MgrEvent id, OneDelegate<long> handler) => mEvent.Reg((int)id, handler);
    [Given] public void AddEvent(MgrEvent id, TwoDelegate<long, int> handler) => mEvent.Reg((int)id, handler);
    [Given] public void AddEvent(MgrEvent id, TwoDelegate<long, bool> handler) => mEvent.Reg((int)id, handler);
    [Given] public void AddEvent(MgrEvent id, TwoDelegate<int, int> handler) => mEvent.Reg((int)id, handler);
    [Given] public void AddEvent(MgrEvent id, ThreeDelegate<int, long, int> handler) => mEvent.Reg((int)id, handler);
    [Given]
    public void AddEvent(MgrEvent id, ThreeDelegate<float, float, float> handler) => mEvent.Reg((int)id, handler);
    [Given]
    public void AddEvent(MgrEvent id, FourDelegate<long, long, int, int> handler) => mEvent.Reg((int)id, handler);
    [Given] public void AddEvent(MgrEvent id, ParamsDelegate handler) => mEvent.Reg((int)id, handler);

    /// <summary>
    /// Callers should keep the delegate that they registered and pass it here, because a second
    /// lambda with the same body is generally not equal to the first.
    /// </summary>
    [Given] public void RemoveEvent(MgrEvent id, OneDelegate<long> handler) => mEvent.Unreg((int)id, handler);
    [Given] public void RemoveEvent(MgrEvent id, TwoDelegate<long, int> handler) => mEvent.Unreg((int)id, handler);
    [Given] public void RemoveEvent(MgrEvent id, TwoDelegate<long, bool> handler) => mEvent.Unreg((int)id, handler);
    [Given] public void RemoveEvent(MgrEvent id, TwoDelegate<int, int> handler) => mEvent.Unreg((int)id, handler);
    [Given]
    public void RemoveEvent(MgrEvent id, ThreeDelegate<int, long, int> handler) => mEvent.Unreg((int)id, handler);
    [Given]
    public void RemoveEvent(MgrEvent id, ThreeDelegate<float, float, float> handler) => mEvent.Unreg((int)id, handler);
    [Given]
    public void RemoveEvent(MgrEvent id, FourDelegate<long, long, int, int> handler) => mEvent.Unreg((int)id, handler);
    [Given] public void RemoveEvent(MgrEvent id, ParamsDelegate handler) => mEvent.Unreg((int)id, handler);

    /// <summary>
    /// UpdateEntityMode casts its EntityMode to long to reach this overload.
    /// </summary>
    public void SendEvent(MgrEvent id, long a1)
    {
        mEvent.Exec((int)id, a1);
        if (IsClientEvent(id))
            GlobalContext.eventDispatcher.Execute((KxEventType)id, a1);
    }

    public void SendEvent(MgrEvent id, long a1, int a2)
    {
        mEvent.Exec((int)id, a1, a2);
        if (IsClientEvent(id))
            GlobalContext.eventDispatcher.Execute((KxEventType)id, a1, a2);
    }

    /// <summary>
    /// CreateEntity sends OnRegEntity through here before it returns, so the scene's handlers learn
    /// the new ID before the caller does.
    /// </summary>
    public void SendEvent(MgrEvent id, long a1, bool a2)
    {
        mEvent.Exec((int)id, a1, a2);
        if (IsClientEvent(id))
            GlobalContext.eventDispatcher.Execute((KxEventType)id, a1, a2);
    }

    /// <summary>
    /// Two int arguments select this overload, not the one with a long, so an ID held in an int
    /// must be cast to long to be sent as one.
    /// </summary>
    public void SendEvent(MgrEvent id, int a1, int a2)
    {
        mEvent.Exec((int)id, a1, a2);
        if (IsClientEvent(id))
            GlobalContext.eventDispatcher.Execute((KxEventType)id, a1, a2);
    }

    public void SendEvent(MgrEvent id, int a1, long a2, int a3)
    {
        mEvent.Exec((int)id, a1, a2, a3);
        if (IsClientEvent(id))
            GlobalContext.eventDispatcher.Execute((KxEventType)id, a1, a2, a3);
    }

    /// <summary>
    /// Three int arguments select the overload above, but a long as the first argument selects this
    /// one, since long converts implicitly to float. Large whole numbers lose digits that way:
    /// 16777217 becomes 16777216.
    /// </summary>
    public void SendEvent(MgrEvent id, float a1, float a2, float a3)
    {
        mEvent.Exec((int)id, a1, a2, a3);
        if (IsClientEvent(id))
            GlobalContext.eventDispatcher.Execute((KxEventType)id, a1, a2, a3);
    }

    public void SendEvent(MgrEvent id, long a1, long a2, int a3, int a4)
    {
        mEvent.Exec((int)id, a1, a2, a3, a4);
        if (IsClientEvent(id))
            GlobalContext.eventDispatcher.Execute((KxEventType)id, a1, a2, a3, a4);
    }

    public void SendEvent(MgrEvent id, long a1, long a2, int a3, int a4, bool a5)
    {
        mEvent.Exec((int)id, a1, a2, a3, a4, a5);
        // The values travel as one array here, in the order of the parameters. A receiver that
        // unboxes them must use the exact types: long, long, int, int, bool.
        if (IsClientEvent(id))
            GlobalContext.eventDispatcher.Execute((KxEventType)id, [a1, a2, a3, a4, a5]);
    }

    /// <summary>
    /// Both calls below get the same array, not a copy, so a change made to it during the first is
    /// visible to the second.
    /// </summary>
    public void SendEvent(MgrEvent id, object?[] args)
    {
        mEvent.Exec((int)id, args);
        if (IsClientEvent(id))
            GlobalContext.eventDispatcher.Execute((KxEventType)id, args);
    }

    /// <summary>Receives data from the scripts. The scene doesn't use any of it yet.</summary>
    public void RecvLuaData(int dataId, KxKeyValue keyValue) { }

    /// <summary>Sends data to the scripts, if the script engine is running.</summary>
    public void SendToScripts(KxDataType kind, List<KxKeyValue> values)
    {
        // Without a script engine the values are dropped, not kept for later.
        if (GlobalContext.luaManager != null)
            GlobalContext.luaManager.DoData(kind, values);
    }

    /// <summary>
    /// The casts to KxEventType keep only the number, so below this limit both enums must give an
    /// event the same value. With a limit of 500, event 499 is passed on and event 500 stays in the
    /// scene.
    /// </summary>
    private static bool IsClientEvent(MgrEvent id) => (int)id < GlobalConstant.START_EVENT_CODE;
}
