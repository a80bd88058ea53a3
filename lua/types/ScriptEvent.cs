using System.Reflection;

namespace Lua;

/// <summary>An event of an object, as scripts get it by reading the member.</summary>
public sealed class ScriptEvent(object? target, EventInfo info)
{
    public void AddListener(LuaFunction handler) =>
        info.AddMethod!.Invoke(target, [handler.ToDelegate(info.EventHandlerType!)]);

    public void RemoveListener(LuaFunction handler) =>
        info.RemoveMethod!.Invoke(target, [handler.ToDelegate(info.EventHandlerType!)]);
}
