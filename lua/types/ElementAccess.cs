using System.Collections;
using System.Reflection;

namespace Lua;

/// <summary>What scripts can do with every array and list: count it, and read and write by place.</summary>
internal static class ElementAccess
{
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
