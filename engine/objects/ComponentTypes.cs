using System.Reflection;

namespace Engine;

/// <summary>
/// Finds component classes by the names that templates give them: the full name, or the short one where only one class
/// has it. The engine's own ones come first, then those of all assemblies that are loaded.
/// </summary>
internal static class ComponentTypes
{
    private static readonly Dictionary<string, List<Type>> mByName = [];
    private static readonly HashSet<Assembly> mSeen = [];

    /// <exception cref="ArgumentException">There is no such class, or more than one; says so.</exception>
    public static Type Find(string name)
    {
        if (!mByName.TryGetValue(name, out List<Type>? types))
        {
            foreach (Assembly assembly in AppDomain.CurrentDomain.GetAssemblies())
                if (mSeen.Add(assembly))
                    AddAll(assembly);
            if (!mByName.TryGetValue(name, out types))
                throw new ArgumentException($"there is no component \"{name}\"{Advice.Meant(name, mByName.Keys)}");
        }
        if (types.Count == 1 || types[0].Assembly == typeof(Component).Assembly)
            return types[0];
        // One without a namespace has no other name.
        if (types.Find(type => type.FullName == name) is { } whole)
            return whole;
        string choice = string.Join(", ", types.Select(type => type.FullName));
        throw new ArgumentException($"\"{name}\" may be any of {choice}");
    }

    private static void AddAll(Assembly assembly)
    {
        if (assembly.IsDynamic || !KnowsEngine(assembly))
            return;
        foreach (Type type in assembly.GetTypes())
        {
            if (!type.IsAssignableTo(typeof(Component)) || type.IsAbstract || type.IsGenericTypeDefinition)
                continue;
            Add(type.Name, type);
            if (type.FullName != type.Name)
                Add(type.FullName!, type);
        }
    }

    /// <summary>Only such an assembly can have classes that derive from the engine's.</summary>
    private static bool KnowsEngine(Assembly assembly)
    {
        Assembly engine = typeof(Component).Assembly;
        return assembly == engine
            || Array.Exists(assembly.GetReferencedAssemblies(), name => name.Name == engine.GetName().Name);
    }

    private static void Add(string name, Type type)
    {
        if (!mByName.TryGetValue(name, out List<Type>? types))
            mByName[name] = types = [];
        types.Add(type);
    }
}
