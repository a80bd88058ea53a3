using System.Collections.Concurrent;
using System.Reflection;

namespace Engine;

/// <summary>
/// Marks a setting of a component that follows from others, or that must not be touched without need: copies of the
/// object don't take it over.
/// </summary>
[AttributeUsage(AttributeTargets.Property | AttributeTargets.Field)]
public sealed class NotCopiedAttribute : Attribute;

/// <summary>
/// A public field, or a public property with getter and setter, of a component: what templates can set and copies take
/// over.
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
    /// All settings of a type, those of its base types first; <see cref="Component"/> itself has none.
    /// </summary>
    public static Setting[] Of(Type type) => mByType.GetOrAdd(type, static type =>
    {
        var settings = new List<Setting>();
        for (Type? at = type; at is not null && at != typeof(Component) && at != typeof(object); at = at.BaseType)
            settings.InsertRange(0, DeclaredBy(at));
        // An overriding property stands for the one it overrides.
        return [.. settings.GroupBy(setting => setting.Name).Select(group => group.Last())];
    });

    /// <summary>By name; templates may begin it in lower case.</summary>
    public static Setting? Find(Type type, string name)
    {
        Setting[] all = Of(type);
        return Array.Find(all, setting => setting.Name == name)
            ?? Array.Find(all, setting => setting.Name.Equals(name, StringComparison.OrdinalIgnoreCase));
    }

    /// <summary>A setting's name as files write it.</summary>
    public static string Written(string name) =>
        name.Length > 1 && char.IsLower(name[1]) ? char.ToLowerInvariant(name[0]) + name[1..] : name;

    private static IEnumerable<Setting> DeclaredBy(Type type)
    {
        const BindingFlags OWN = BindingFlags.Instance | BindingFlags.Public | BindingFlags.DeclaredOnly;
        foreach (MemberInfo member in type.GetMembers(OWN).OrderBy(member => member.MetadataToken))
        {
            if (member is FieldInfo { IsInitOnly: false } field)
                yield return new FieldSetting(field);
            if (member is PropertyInfo { GetMethod.IsPublic: true, SetMethod.IsPublic: true } property
                && property.GetIndexParameters().Length == 0)
                yield return (Setting)Activator.CreateInstance(
                    typeof(PropertySetting<,>).MakeGenericType(type, property.PropertyType), property)!;
        }
    }
}

internal sealed class FieldSetting(FieldInfo field) : Setting(field, field.FieldType)
{
    public override void Set(object target, object? value) => field.SetValue(target, value);
    public override void Copy(object source, object target, Copier copier) =>
        field.SetValue(target, copier.Translate(field.GetValue(source)));
}

/// <summary>Goes through delegates, so that numbers and vectors needn't be boxed.</summary>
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
            value = (TValue)copier.Translate(value)!;
        mSet((TOwner)target, value);
    }
}
