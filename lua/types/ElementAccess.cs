using System.Collections;
using System.Reflection;

namespace Lua;

/// <summary>
/// Gives scripts access to all collections and arrays: to the number of elements, and to each element of an array by
/// its index.
/// </summary>
internal static class ElementAccess
{
    /// <summary>
    /// Returns the method for "get_Count", "get_Item" or "set_Item"; null if the type doesn't support it, and for other
    /// names.
    /// </summary>
    public static MethodInfo? Find(Type type, string name)
    {
        if (name == "get_Count" && type.IsAssignableTo(typeof(ICollection)))
            return typeof(ElementAccess).GetMethod(nameof(Count));
        if (type.IsArray && type.GetArrayRank() == 1 && name is "get_Item" or "set_Item")
            return typeof(ElementAccess).GetMethod(name == "get_Item" ? nameof(Get) : nameof(Set))!
                .MakeGenericMethod(type.GetElementType()!);
        return null;
    }

    public static int Count(ICollection all) => all.Count;
    public static T Get<T>(T[] array, int index) => array[index];
    public static void Set<T>(T[] array, int index, T value) => array[index] = value;
}
