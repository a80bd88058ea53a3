using System.Reflection;

namespace Lua;

/// <summary>
/// An event of an object or class, for scripts. A script receives this object when it reads the member with the event's
/// name, and can then add or remove listeners.
/// </summary>
public sealed class ScriptEvent(object? target, EventInfo info)
{
    public void AddListener(LuaFunction handler) =>
        info.AddMethod!.Invoke(target, [handler.ToDelegate(info.EventHandlerType!)]);

    public void RemoveListener(LuaFunction handler) =>
        info.RemoveMethod!.Invoke(target, [handler.ToDelegate(info.EventHandlerType!)]);
}
