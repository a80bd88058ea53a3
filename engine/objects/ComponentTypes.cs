using System.Reflection;

namespace Engine;

/// <summary>
/// Finds component classes by the names that template files contain. A name without a namespace is enough if only one
/// class has it. The engine's own classes take precedence over those of other loaded assemblies.
/// </summary>
internal static class ComponentTypes
{
    private static readonly Dictionary<string, List<Type>> mByName = [];
    private static readonly HashSet<Assembly> mSearchedAssemblies = [];

    /// <exception cref="ArgumentException">No class has this name, or several have it. The message says so.</exception>
    public static Type Find(string name)
    {
        if (!mByName.TryGetValue(name, out List<Type>? types))
        {
            foreach (Assembly assembly in AppDomain.CurrentDomain.GetAssemblies())
                if (mSearchedAssemblies.Add(assembly))
                    AddAll(assembly);
            if (!mByName.TryGetValue(name, out types))
                throw new ArgumentException($"there is no component \"{name}\"{Advice.SuggestClosest(name, mByName.Keys)}");
        }
        if (types.Count == 1)
            return types[0];
        Type? engineType = types.Find(type => type.Assembly == typeof(Component).Assembly);
        if (engineType is not null)
            return engineType;
        // Several classes in different namespaces have this name. If one of them has no namespace, the name can only
        // mean that one.
        Type? withoutNamespace = types.Find(type => type.FullName == name);
        if (withoutNamespace is not null)
            return withoutNamespace;
        string candidates = string.Join(", ", types.Select(type => type.FullName));
        throw new ArgumentException($"\"{name}\" may be any of {candidates}");
    }

    private static void AddAll(Assembly assembly)
    {
        if (assembly.IsDynamic || !ReferencesEngine(assembly))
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

    /// <summary>
    /// Returns true if an assembly uses the engine. Only such an assembly can contain component classes.
    /// </summary>
    private static bool ReferencesEngine(Assembly assembly)
    {
        Assembly engine = typeof(Component).Assembly;
        return assembly == engine
            || Array.Exists(assembly.GetReferencedAssemblies(), name => name.Name == engine.GetName().Name);
    }

    private static void Add(string name, Type type)
    {
        if (!mByName.TryGetValue(name, out List<Type>? types))
        {
            types = [];
            mByName[name] = types;
        }
        types.Add(type);
    }
}
