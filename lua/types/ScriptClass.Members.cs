using System.Reflection;
using Engine;

namespace Lua;

/// <content>Finds members by the names that scripts use.</content>
internal sealed partial class ScriptClass
{
    private const BindingFlags STATIC = BindingFlags.Public | BindingFlags.Static | BindingFlags.FlattenHierarchy;
    private const BindingFlags INSTANCE = BindingFlags.Public | BindingFlags.Instance;
    private const string CONSTRUCTOR = ".ctor";

    /// <summary>
    /// Returns a member by its name; null if scripts can't use it. The name ".ctor" means the constructor, and a name
    /// that begins with '=' means that the member will be set.
    /// </summary>
    /// <param name="onObjects">True to look on the class's objects. On the class itself, scripts find its static
    /// members, its constructor, and also the methods of its objects, which take the object as the first
    /// argument.</param>
    public ScriptMember? FindMember(string name, bool onObjects)
    {
        lock (mMembers)
        {
            if (!mMembers.TryGetValue((name, onObjects), out ScriptMember? member))
            {
                member = CreateMember(name, onObjects);
                mMembers.Add((name, onObjects), member);
            }
            return member;
        }
    }

    private ScriptMember? CreateMember(string name, bool onObjects)
    {
        // Scripts can't use reflection, because it would give them access to everything in the program.
        if (Type.IsAssignableTo(typeof(MemberInfo)) || name == nameof(GetType))
            return null;
        if (name == CONSTRUCTOR)
            return CreateConstructor();
        BindingFlags flags = onObjects ? INSTANCE : STATIC;
        // The binding script puts an equals sign before the name when a script assigns a value to the member.
        if (name.StartsWith('='))
            return CreateSetter(name[1..], flags);

        if (onObjects && ElementAccess.Find(Type, name) is { } elementAccess)
            return CreateMethod(name, [elementAccess]);
        if (CreateGetter(name, flags) is { } getter)
            return getter;
        // Lua compares the handles of objects by itself, because each object has only one handle. So the operator isn't
        // needed.
        if (name == "op_Equality" && !Type.IsValueType)
            return null;
        // A class also has the methods of its objects, which take the object as their first argument. Operators are static,
        // but scripts use them on objects.
        bool isOperator = name.StartsWith("op_", StringComparison.Ordinal);
        BindingFlags methodFlags = !onObjects || isOperator ? STATIC | INSTANCE : INSTANCE;
        return CreateMethod(name, Type.GetMember(name, MemberTypes.Method, methodFlags).Cast<MethodBase>());
    }

    private ScriptMember? CreateConstructor()
    {
        // Components are only created by the scene object to which they belong.
        if (Type.IsAbstract || Type.IsAssignableTo(typeof(Component)))
            return null;
        IEnumerable<MethodBase> constructors = Type.GetConstructors(INSTANCE);
        List<Overload> overloads = [.. constructors.Where(Overload.IsCallable).Select(constructor => new Overload(constructor))];
        // Each structure also has a constructor without arguments, which reflection doesn't list.
        if (Type.IsValueType)
            overloads.Add(new Overload(Type));
        return overloads.Count == 0 ? null : new ScriptMember(MemberUse.Call, new Operation(Name, [.. overloads]));
    }

    private ScriptMember? CreateGetter(string name, BindingFlags flags)
    {
        // If a class has a member with the same name as one of its base class, use the class's own.
        MemberInfo? member = Type.GetMember(name, MemberTypes.Field | MemberTypes.Property | MemberTypes.Event, flags)
            .OrderByDescending(found => GetInheritanceDepth(found.DeclaringType!))
            .FirstOrDefault(found => found is not PropertyInfo property || property.GetMethod is { IsPublic: true });
        if (member is null || !Overload.IsReadable(member))
            return null;
        return new ScriptMember(MemberUse.Get, new Operation($"{Name}.{name}", [Overload.CreateGetter(member)]));
    }

    private ScriptMember? CreateSetter(string name, BindingFlags flags)
    {
        // As in CreateGetter, prefer the class's own member.
        MemberInfo? member = Type.GetMember(name, MemberTypes.Field | MemberTypes.Property, flags)
            .OrderByDescending(found => GetInheritanceDepth(found.DeclaringType!))
            .FirstOrDefault(Overload.IsWritable);
        if (member is null)
            return null;
        return new ScriptMember(MemberUse.Set, new Operation($"{Name}.{name}", [Overload.CreateSetter(member)]));
    }

    private ScriptMember? CreateMethod(string name, IEnumerable<MethodBase> methods)
    {
        Overload[] overloads = [.. methods.Where(Overload.IsCallable).Select(method => new Overload(method))];
        // Scripts pass the type of a generic method as its first argument. So for them, Get<T>() has the same arguments as
        // Get(Type). If a class has both, use only the normal method.
        Overload[] remaining = [.. overloads.Where(overload => !overload.IsGeneric || !HasNormalOverload(overload.Types))];
        return remaining.Length == 0 ? null : new ScriptMember(MemberUse.Call, new Operation($"{Name}.{name}", remaining));

        bool HasNormalOverload(Type[] types) =>
            Array.Exists(overloads, other => !other.IsGeneric && other.Types.SequenceEqual(types));
    }

    private static int GetInheritanceDepth(Type? type)
    {
        int depth = 0;
        while (type is not null)
        {
            type = type.BaseType;
            depth++;
        }
        return depth;
    }
}
