using System.Reflection;

namespace Kestrun.Tests;

/// <summary>
/// The public static fields and properties of the client: its context, settings and hooks. Tests reset them, so that each test starts
/// with the values of a new process.
/// </summary>
internal static class Statics
{
    private const BindingFlags PUBLIC_STATIC = BindingFlags.Public | BindingFlags.Static | BindingFlags.DeclaredOnly;

    /// <summary>For each field and property, an action that gives it its first value again.</summary>
    private static readonly List<Action> mResets = [];

    static Statics()
    {
        foreach (Type type in typeof(GlobalContext).Assembly.GetTypes().Where(type => !type.ContainsGenericParameters))
        {
            foreach (FieldInfo field in type.GetFields(PUBLIC_STATIC).Where(field => !field.IsInitOnly && !field.IsLiteral))
            {
                object? firstValue = field.GetValue(null);
                mResets.Add(() => field.SetValue(null, firstValue));
            }

            foreach (PropertyInfo property in type.GetProperties(PUBLIC_STATIC).Where(IsReadableAndWritable))
            {
                object? firstValue = property.GetValue(null);
                mResets.Add(() => property.SetValue(null, firstValue));
            }
        }
    }

    public static void Reset() => mResets.ForEach(reset => reset());

    private static bool IsReadableAndWritable(PropertyInfo property) =>
        property.GetGetMethod() is not null && property.GetSetMethod() is not null;
}
