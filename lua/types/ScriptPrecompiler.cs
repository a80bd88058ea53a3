using System.Reflection;
using System.Text;
using System.Text.RegularExpressions;

namespace Lua;

/// <summary>
/// Compiles the members that scripts use before their first call, because that call would take as long as thousands of
/// later ones. This class collects the names in the scripts. Then it compiles all members with these names, on every
/// class that scripts can reach.
/// </summary>
internal sealed partial class ScriptPrecompiler
{
    private const BindingFlags DECLARED_MEMBERS =
        BindingFlags.Public | BindingFlags.Instance | BindingFlags.Static | BindingFlags.DeclaredOnly;

    private const string VECTOR_NAMESPACE = "System.Numerics";

    private static readonly Assembly mCoreLibrary = typeof(object).Assembly;

    private readonly HashSet<string> mUsedNames = [];
    private readonly HashSet<string> mAssignedNames = [];
    private readonly HashSet<Type> mKnownTypes = [];
    /// <summary>The known types whose members aren't compiled yet.</summary>
    private readonly Queue<Type> mTypes = new();

    public void AddNames(byte[] script)
    {
        foreach (Match match in GetMemberNamePattern().Matches(Encoding.UTF8.GetString(script)))
        {
            string name = match.Groups[1].Value;
            bool isAssigned = match.Groups[2].Success;
            if (isAssigned)
                mAssignedNames.Add(name);
            else
                mUsedNames.Add(name);
        }
    }

    public void Compile(IEnumerable<Type> types)
    {
        foreach (Type type in types)
            AddType(type);
        while (mTypes.TryDequeue(out Type? type))
            foreach (MemberInfo member in type.GetMembers(DECLARED_MEMBERS))
                Compile(member);
    }

    private void Compile(MemberInfo member)
    {
        if (mAssignedNames.Contains(member.Name) && Overload.IsWritable(member))
            OverloadCompiler.GetCompiledSetter(member);
        // Scripts call a constructor by the name of its class.
        string name = member is ConstructorInfo ? member.DeclaringType!.Name : member.Name;
        if (!mUsedNames.Contains(name))
            return;
        if (member is MethodBase { IsGenericMethodDefinition: false } method && Overload.IsCallable(method))
        {
            bool isConstructorOfAbstractClass = method.IsConstructor && method.DeclaringType!.IsAbstract;
            if (!isConstructorOfAbstractClass)
                OverloadCompiler.GetCompiledCall(method);
            AddType((method as MethodInfo)?.ReturnType);
        }
        else if (member is FieldInfo or PropertyInfo { GetMethod.IsPublic: true } && Overload.IsReadable(member))
        {
            OverloadCompiler.GetCompiledGetter(member);
            AddType(member is FieldInfo field ? field.FieldType : ((PropertyInfo)member).PropertyType);
        }
    }

    /// <summary>
    /// Adds a class whose objects scripts may get, and its base classes. Of the classes of .NET itself, only vectors
    /// are included.
    /// </summary>
    private void AddType(Type? type)
    {
        while (type is not null && (type.Assembly != mCoreLibrary || type.Namespace == VECTOR_NAMESPACE))
        {
            if (!type.IsEnum && !type.ContainsGenericParameters && mKnownTypes.Add(type))
                mTypes.Enqueue(type);
            type = type.BaseType;
        }
    }

    /// <summary>
    /// Finds each name after a dot or a colon. The second group matches only if the script assigns a value to this
    /// name.
    /// </summary>
    [GeneratedRegex(@"[.:]([A-Za-z_]\w*)(\s*=(?!=))?")]
    private static partial Regex GetMemberNamePattern();
}
