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
                if (mSeen.Add(assembly)) AddAll(assembly);
            if (!mByName.TryGetValue(name, out types)) throw new ArgumentException($"there is no component \"{name}\"");
        }
        if (types.Count == 1 || types[0].Assembly == typeof(Component).Assembly) return types[0];
        throw new ArgumentException($"\"{name}\" may be any of {string.Join(", ", types.Select(type => type.FullName))}");
    }

    private static void AddAll(Assembly assembly)
    {
        // Only what knows the engine can derive from its classes.
        Assembly engine = typeof(Component).Assembly;
        if (assembly.IsDynamic) return;
        if (assembly != engine && !Array.Exists(assembly.GetReferencedAssemblies(), a => a.Name == engine.GetName().Name)) return;
        foreach (Type type in assembly.GetTypes())
        {
            if (!type.IsAssignableTo(typeof(Component)) || type.IsAbstract || type.IsGenericTypeDefinition) continue;
            Add(type.Name, type);
            if (type.FullName != type.Name) Add(type.FullName!, type);
        }
    }

    private static void Add(string name, Type type)
    {
        if (!mByName.TryGetValue(name, out List<Type>? types)) mByName[name] = types = [];
        types.Add(type);
    }
}
