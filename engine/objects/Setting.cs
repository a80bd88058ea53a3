using System.Collections.Concurrent;
using System.Reflection;

namespace Engine;

/// <summary>
/// Marks a field or property of a component that isn't copied together with the object, because its value follows from
/// others, or because reading or setting it has side effects.
/// </summary>
[AttributeUsage(AttributeTargets.Property | AttributeTargets.Field)]
public sealed class NotCopiedAttribute : Attribute;

/// <summary>
/// A setting of a component: a public field, or a public property with getter and setter. Template files can set it,
/// and a copy of the object gets the same value.
/// </summary>
internal abstract class Setting(MemberInfo member, Type type)
{
    private static readonly ConcurrentDictionary<Type, Setting[]> mByType = new();

    public string Name { get; } = member.Name;
    public Type Type { get; } = type;
    public bool IsCopied { get; } =
        !member.IsDefined(typeof(NotCopiedAttribute)) && !type.IsAssignableTo(typeof(Delegate));

    public abstract void Set(object target, object? value);
    public abstract void Copy(object source, object target, Copier copier);

    /// <summary>
    /// Returns all settings of a class, beginning with those of its base classes. Leaves out the members of
    /// <see cref="Component"/>.
    /// </summary>
    public static Setting[] GetAll(Type type) => mByType.GetOrAdd(type, static type =>
    {
        var settings = new List<Setting>();
        Type? current = type;
        while (current is not null && current != typeof(Component) && current != typeof(object))
        {
            settings.InsertRange(0, GetDeclared(current));
            current = current.BaseType;
        }
        // If a class overrides a property, use its own declaration.
        return [.. settings.GroupBy(setting => setting.Name).Select(group => group.Last())];
    });

    /// <summary>Finds a setting by name. Templates may write the first letter in lower case.</summary>
    public static Setting? Find(Type type, string name)
    {
        Setting[] all = GetAll(type);
        return Array.Find(all, setting => setting.Name == name)
            ?? Array.Find(all, setting => setting.Name.Equals(name, StringComparison.OrdinalIgnoreCase));
    }

    /// <summary>Returns the name of a setting as files write it, such as "fontSize" for "FontSize".</summary>
    public static string ToCamelCase(string name) =>
        name.Length > 1 && char.IsLower(name[1]) ? char.ToLowerInvariant(name[0]) + name[1..] : name;

    /// <summary>Returns the settings that a class declares itself, in the order in which they are declared.</summary>
    private static IEnumerable<Setting> GetDeclared(Type type)
    {
        const BindingFlags OWN = BindingFlags.Instance | BindingFlags.Public | BindingFlags.DeclaredOnly;
        foreach (MemberInfo member in type.GetMembers(OWN).OrderBy(member => member.MetadataToken))
        {
            if (member is FieldInfo { IsInitOnly: false } field)
                yield return new FieldSetting(field);
            if (member is PropertyInfo { GetMethod.IsPublic: true, SetMethod.IsPublic: true } property)
            {
                bool isIndexer = property.GetIndexParameters().Length > 0;
                if (isIndexer)
                    continue;
                Type settingType = typeof(PropertySetting<,>).MakeGenericType(type, property.PropertyType);
                yield return (Setting)Activator.CreateInstance(settingType, property)!;
            }
        }
    }
}

internal sealed class FieldSetting(FieldInfo field) : Setting(field, field.FieldType)
{
    public override void Set(object target, object? value) => field.SetValue(target, value);
    public override void Copy(object source, object target, Copier copier) =>
        field.SetValue(target, copier.CopyValue(field.GetValue(source)));
}

/// <summary>
/// A setting that is a property. Reads and writes it with delegates instead of reflection, so that numbers and vectors
/// aren't boxed.
/// </summary>
internal sealed class PropertySetting<TOwner, TValue>(PropertyInfo property) : Setting(property, typeof(TValue))
    where TOwner : class
{
    private readonly Func<TOwner, TValue> mGet = property.GetMethod!.CreateDelegate<Func<TOwner, TValue>>();
    private readonly Action<TOwner, TValue> mSet = property.SetMethod!.CreateDelegate<Action<TOwner, TValue>>();

    public override void Set(object target, object? value) => mSet((TOwner)target, (TValue)value!);

    public override void Copy(object source, object target, Copier copier)
    {
        TValue value = mGet((TOwner)source);
        if (!typeof(TValue).IsValueType)
            value = (TValue)copier.CopyValue(value)!;
        mSet((TOwner)target, value);
    }
}
