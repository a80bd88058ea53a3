using System.Reflection;

namespace Kestrun.Tests;

/// <summary>
/// The client's context, settings and hooks: whatever any code can set for the whole process. Tests find all of it as it
/// is when a process starts.
/// </summary>
internal static class Statics
{
    private const BindingFlags ALL = BindingFlags.Public | BindingFlags.Static | BindingFlags.DeclaredOnly;

    private static readonly List<Action> mResets = [];

    static Statics()
    {
        foreach (Type type in typeof(GlobalContext).Assembly.GetTypes().Where(type => !type.ContainsGenericParameters))
        {
            foreach (FieldInfo field in type.GetFields(ALL).Where(field => !field.IsInitOnly && !field.IsLiteral))
            {
                object? start = field.GetValue(null);
                mResets.Add(() => field.SetValue(null, start));
            }

            foreach (PropertyInfo property in type.GetProperties(ALL).Where(IsSetting))
            {
                object? start = property.GetValue(null);
                mResets.Add(() => property.SetValue(null, start));
            }
        }
    }

    public static void Reset() => mResets.ForEach(reset => reset());

    private static bool IsSetting(PropertyInfo property) =>
        property.GetGetMethod() is not null && property.GetSetMethod() is not null;
}
