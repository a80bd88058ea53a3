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
        if (name is not ("get_Item" or "set_Item") || !type.IsArray || type.GetArrayRank() != 1)
            return null;
        MethodInfo method = typeof(ElementAccess).GetMethod(name == "get_Item" ? nameof(Get) : nameof(Set))!;
        return method.MakeGenericMethod(type.GetElementType()!);
    }

    public static int Count(ICollection collection) => collection.Count;
    public static T Get<T>(T[] array, int index) => array[index];
    public static void Set<T>(T[] array, int index, T value) => array[index] = value;
}
