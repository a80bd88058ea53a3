using System.Collections;

namespace Lua;

/// <content>Conversions of script tables to C# values.</content>
internal static unsafe partial class Values
{
    /// <summary>
    /// Converts a table to a class, an array, a list, a dictionary or a <see cref="LuaTable"/>. Returns null if the
    /// type is none of these.
    /// </summary>
    private static object? ConvertTable(nint L, int index, Type type)
    {
        if (type.IsAssignableTo(typeof(Type)))
            return FindClass(L, index)?.Type;
        if (type == typeof(object) && FindClass(L, index) is { } scriptClass)
            return scriptClass.Type;
        if (type.IsAssignableFrom(typeof(LuaTable)))
        {
            Native.lua_pushvalue(L, index);
            LuaMachine machine = LuaMachine.FromState(L);
            return new LuaTable(machine, machine.References.Add(L));
        }

        if (type.IsArray)
            return FillList(L, index, Array.CreateInstance(type.GetElementType()!, (int)Native.lua_rawlen(L, index)));
        if (GetCollectionType(type) is not { } collectionType)
            return null;
        return Activator.CreateInstance(collectionType) switch
        {
            IDictionary dictionary => FillDictionary(L, index, dictionary),
            IList list => FillList(L, index, list),
            _ => null,
        };
    }

    /// <summary>
    /// Returns the type of list or dictionary to create for a parameter of some type. Returns null if no table can be
    /// converted to that type.
    /// </summary>
    private static Type? GetCollectionType(Type type)
    {
        if (!type.IsGenericType)
            return null;
        if (!type.IsInterface)
            return type.IsAssignableTo(typeof(ICollection)) && type.GetConstructor([]) is not null ? type : null;

        // Find a class that implements the interface.
        Type[] itemTypes = type.GetGenericArguments();
        Type? collection = itemTypes.Length switch
        {
            1 => typeof(List<>).MakeGenericType(itemTypes),
            2 => typeof(Dictionary<,>).MakeGenericType(itemTypes),
            _ => null,
        };
        return collection is not null && collection.IsAssignableTo(type) ? collection : null;
    }

    private static IList FillList(nint L, int index, IList list)
    {
        Type itemType = list is Array ? list.GetType().GetElementType()! : list.GetType().GetGenericArguments()[0];
        int count = (int)Native.lua_rawlen(L, index);
        Native.lua_checkstack(L, 4);
        for (int i = 0; i < count; i++)
        {
            Native.lua_rawgeti(L, index, i + 1);
            object? value = PopElement(L, index, itemType);
            if (list is Array)
                list[i] = value;
            else
                list.Add(value);
        }

        return list;
    }

    private static IDictionary FillDictionary(nint L, int index, IDictionary dictionary)
    {
        Type[] types = dictionary.GetType().GetGenericArguments();
        Type keyType = types[0], valueType = types[1];
        Native.lua_checkstack(L, 6);
        Native.lua_pushnil(L);
        while (Native.lua_next(L, index) != 0)
        {
            object? value = PopElement(L, index, valueType);
            // lua_next needs the key again to find the next one, so convert a copy.
            Native.lua_pushvalue(L, -1);
            object key = PopElement(L, index, keyType)!;
            dictionary[key] = value;
        }

        return dictionary;
    }

    /// <summary>
    /// Takes a value from the top of the stack and converts it. If this fails, the error names the table that contains
    /// the value.
    /// </summary>
    private static object? PopElement(nint L, int table, Type type)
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

    /// <summary>
    /// Returns the class if the value at an index is the table that scripts use as this class; null for any other
    /// value.
    /// </summary>
    private static ScriptClass? FindClass(nint L, int index)
    {
        if (Native.lua_type(L, index) != LuaKind.Table)
            return null;
        Native.lua_pushvalue(L, index);
        PushText(L, "__class");
        Native.lua_rawget(L, -2);
        int isNumber;
        long number = Native.lua_tointegerx(L, -1, &isNumber);
        Native.Pop(L, 2);
        return isNumber != 0 ? ScriptClass.Get((int)number) : null;
    }
}
