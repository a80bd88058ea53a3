using System.Reflection;
using Engine;

namespace Lua;

/// <content>Finding members by the names that scripts write.</content>
internal sealed partial class ScriptClass
{
    private const BindingFlags STATIC = BindingFlags.Public | BindingFlags.Static | BindingFlags.FlattenHierarchy;
    private const BindingFlags INSTANCE = BindingFlags.Public | BindingFlags.Instance;
    private const string CONSTRUCTOR = ".ctor";

    /// <summary>
    /// A member by its name; one that begins with '=' is looked up to be set. The class itself offers what is static,
    /// its constructor as ".ctor", and the objects' methods too, which then take the object first.
    /// </summary>
    public ScriptMember? FindMember(string name, bool ofObjects)
    {
        lock (mMembers)
        {
            if (!mMembers.TryGetValue((name, ofObjects), out ScriptMember? member))
                mMembers.Add((name, ofObjects), member = CreateMember(name, ofObjects));
            return member;
        }
    }

    private ScriptMember? CreateMember(string name, bool ofObjects)
    {
        // Through reflection a script could reach anything at all.
        if (Type.IsAssignableTo(typeof(MemberInfo)) || name == nameof(GetType))
            return null;
        if (name == CONSTRUCTOR)
            return CreateConstructor();
        if (name.StartsWith('='))
            return CreateSetter(name[1..], ofObjects ? INSTANCE : STATIC);

        if (ofObjects && ElementAccess.Find(Type, name) is { } access)
            return Callable(name, [access]);
        if (CreateGetter(name, ofObjects ? INSTANCE : STATIC) is { } getter)
            return getter;
        // Two handles of engine objects are equal when they are the same one.
        if (name == "op_Equality" && !Type.IsValueType)
            return null;
        bool isOperator = name.StartsWith("op_", StringComparison.Ordinal);
        BindingFlags flags = !ofObjects || isOperator ? STATIC | INSTANCE : INSTANCE;
        return Callable(name, Type.GetMember(name, MemberTypes.Method, flags).Cast<MethodBase>());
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
            .OrderByDescending(found => Depth(found.DeclaringType!)).FirstOrDefault(found =>
                found is not PropertyInfo property || property.GetMethod is { IsPublic: true });
        return member is null || !Overload.IsReadable(member) ? null
            : new ScriptMember(MemberUse.Get, new Operation($"{Name}.{name}", [Overload.Getter(member)]));
    }

    private ScriptMember? CreateSetter(string name, BindingFlags flags)
    {
        MemberInfo? member = Type.GetMember(name, MemberTypes.Field | MemberTypes.Property, flags)
            .OrderByDescending(found => Depth(found.DeclaringType!)).FirstOrDefault(Overload.IsWritable);
        return member is null ? null
            : new ScriptMember(MemberUse.Set, new Operation($"{Name}.{name}", [Overload.Setter(member)]));
    }

    private ScriptMember? Callable(string name, IEnumerable<MethodBase> methods)
    {
        Overload[] overloads = [.. methods.Where(Overload.IsCallable).Select(method => new Overload(method))];
        // Where one takes a class as a value, the one with the class in its type says the same.
        overloads = [.. overloads.Where(one => !one.IsGeneric
            || !overloads.Any(other => !other.IsGeneric && other.Types.SequenceEqual(one.Types)))];
        return overloads.Length == 0 ? null
            : new ScriptMember(MemberUse.Call, new Operation($"{Name}.{name}", overloads));
    }

    private static int Depth(Type? type)
    {
        int depth = 0;
        for (; type is not null; type = type.BaseType)
            depth++;
        return depth;
    }
}
