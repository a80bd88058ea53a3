using System.Collections;

namespace Lua;

/// <content>Tables of the scripts, as what the client wants instead of them.</content>
internal static unsafe partial class Values
{
    /// <summary>A class, an array, a list, a dictionary, or the table itself.</summary>
    private static object? FromTable(nint L, int index, Type type)
    {
        if (type.IsAssignableTo(typeof(Type)))
            return ClassAt(L, index)?.Type;
        if (type == typeof(object) && ClassAt(L, index) is { } known)
            return known.Type;
        if (type.IsAssignableFrom(typeof(LuaTable)))
        {
            Native.lua_pushvalue(L, index);
            LuaMachine machine = LuaMachine.Of(L);
            return new LuaTable(machine, machine.References.Take(L));
        }

        if (type.IsArray)
            return FillList(L, index, Array.CreateInstance(type.GetElementType()!, (int)Native.lua_rawlen(L, index)));
        return CollectionFor(type) is not { } collection ? null : Activator.CreateInstance(collection) switch
        {
            IDictionary pairs => FillDictionary(L, index, pairs),
            IList list => FillList(L, index, list),
            _ => null,
        };
    }

    /// <summary>The list or dictionary to fill where a type is wanted; null when a table can't become it.</summary>
    private static Type? CollectionFor(Type type)
    {
        if (!type.IsGenericType)
            return null;
        if (!type.IsInterface)
            return type.IsAssignableTo(typeof(ICollection)) && type.GetConstructor([]) is not null ? type : null;
        Type[] parts = type.GetGenericArguments();
        Type likely = parts.Length == 1 ? typeof(List<>).MakeGenericType(parts)
            : parts.Length == 2 ? typeof(Dictionary<,>).MakeGenericType(parts) : typeof(object);
        return likely.IsAssignableTo(type) ? likely : null;
    }

    private static IList FillList(nint L, int index, IList list)
    {
        Type element = list is Array ? list.GetType().GetElementType()! : list.GetType().GetGenericArguments()[0];
        int count = (int)Native.lua_rawlen(L, index);
        Native.lua_checkstack(L, 4);
        for (int i = 0; i < count; i++)
        {
            Native.lua_rawgeti(L, index, i + 1);
            object? value = ToElement(L, index, element);
            if (list is Array)
                list[i] = value;
            else
                list.Add(value);
        }

        return list;
    }

    private static IDictionary FillDictionary(nint L, int index, IDictionary pairs)
    {
        Type[] types = pairs.GetType().GetGenericArguments();
        Native.lua_checkstack(L, 6);
        Native.lua_pushnil(L);
        while (Native.lua_next(L, index) != 0)
        {
            object? value = ToElement(L, index, types[1]);
            Native.lua_pushvalue(L, -1);
            pairs[ToElement(L, index, types[0])!] = value;
        }

        return pairs;
    }

    /// <summary>Takes the value on top; an error blames the table that it came from.</summary>
    private static object? ToElement(nint L, int table, Type type)
    {
        try
        {
            return ToObject(L, Native.lua_gettop(L), type);
        }
        catch (LuaArgumentException e)
        {
            throw new LuaArgumentException("in the table: " + e.Message, table);
        }
        finally
        {
            Native.Pop(L, 1);
        }
    }

    /// <summary>The class whose table lies at an index.</summary>
    private static ScriptClass? ClassAt(nint L, int index)
    {
        if (Native.lua_type(L, index) != LuaKind.Table)
            return null;
        Native.lua_pushvalue(L, index);
        PushText(L, "__class");
        Native.lua_rawget(L, -2);
        int valid;
        long number = Native.lua_tointegerx(L, -1, &valid);
        Native.Pop(L, 2);
        return valid != 0 ? ScriptClass.Get((int)number) : null;
    }
}
