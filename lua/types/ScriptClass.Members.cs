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
                mMembers.Add((name, onObjects), member = CreateMember(name, onObjects));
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
        if (name.StartsWith('='))
            return CreateSetter(name[1..], onObjects ? INSTANCE : STATIC);

        if (onObjects && ElementAccess.Find(Type, name) is { } access)
            return CreateMethod(name, [access]);
        if (CreateGetter(name, onObjects ? INSTANCE : STATIC) is { } getter)
            return getter;
        // Lua compares the handles of objects by itself, because each object has only one handle. So the operator isn't
        // needed.
        if (name == "op_Equality" && !Type.IsValueType)
            return null;
        bool isOperator = name.StartsWith("op_", StringComparison.Ordinal);
        BindingFlags flags = !onObjects || isOperator ? STATIC | INSTANCE : INSTANCE;
        return CreateMethod(name, Type.GetMember(name, MemberTypes.Method, flags).Cast<MethodBase>());
    }

    private ScriptMember? CreateConstructor()
    {
        if (Type.IsAbstract || Type.IsAssignableTo(typeof(Component)))
            return null;
        IEnumerable<MethodBase> constructors = Type.GetConstructors(INSTANCE);
        Overload[] all = [.. constructors.Where(Overload.IsCallable).Select(constructor => new Overload(constructor))];
        if (Type.IsValueType)
            all = [.. all, new Overload(Type)];
        return all.Length == 0 ? null : new ScriptMember(MemberUse.Call, new Operation(Name, all));
    }

    private ScriptMember? CreateGetter(string name, BindingFlags flags)
    {
        MemberInfo? member = Type.GetMember(name, MemberTypes.Field | MemberTypes.Property | MemberTypes.Event, flags)
            .OrderByDescending(found => GetInheritanceDepth(found.DeclaringType!)).FirstOrDefault(found =>
                found is not PropertyInfo property || property.GetMethod is { IsPublic: true });
        return member is null || !Overload.IsReadable(member) ? null
            : new ScriptMember(MemberUse.Get, new Operation($"{Name}.{name}", [Overload.CreateGetter(member)]));
    }

    private ScriptMember? CreateSetter(string name, BindingFlags flags)
    {
        MemberInfo? member = Type.GetMember(name, MemberTypes.Field | MemberTypes.Property, flags)
            .OrderByDescending(found => GetInheritanceDepth(found.DeclaringType!)).FirstOrDefault(Overload.IsWritable);
        return member is null ? null
            : new ScriptMember(MemberUse.Set, new Operation($"{Name}.{name}", [Overload.CreateSetter(member)]));
    }

    private ScriptMember? CreateMethod(string name, IEnumerable<MethodBase> methods)
    {
        Overload[] overloads = [.. methods.Where(Overload.IsCallable).Select(method => new Overload(method))];
        // If a generic method has the same arguments as another method, which takes the class as a normal parameter,
        // use only the other one.
        overloads = [.. overloads.Where(one => !one.IsGeneric
            || !overloads.Any(other => !other.IsGeneric && other.Types.SequenceEqual(one.Types)))];
        return overloads.Length == 0 ? null
            : new ScriptMember(MemberUse.Call, new Operation($"{Name}.{name}", overloads));
    }

    private static int GetInheritanceDepth(Type? type)
    {
        int depth = 0;
        for (; type is not null; type = type.BaseType)
            depth++;
        return depth;
    }
}
