using System.Reflection;
using System.Text;
using System.Text.RegularExpressions;

namespace Lua;

/// <summary>
/// Compiles what scripts will use before they do, since each first call takes as long as thousands of others. It goes by
/// the names that stand in their text: whatever has one of them, on a class that they can come to, is made ready.
/// </summary>
internal sealed partial class Foresight
{
    private const BindingFlags OWN =
        BindingFlags.Public | BindingFlags.Instance | BindingFlags.Static | BindingFlags.DeclaredOnly;

    private const string VECTORS = "System.Numerics";

    private static readonly Assembly mRuntime = typeof(object).Assembly;

    private readonly HashSet<string> mUsed = [];
    private readonly HashSet<string> mAssigned = [];
    private readonly HashSet<Type> mSeen = [];
    private readonly Queue<Type> mTypes = new();

    public void Read(byte[] script)
    {
        foreach (Match match in MemberNames().Matches(Encoding.UTF8.GetString(script)))
            (match.Groups[2].Success ? mAssigned : mUsed).Add(match.Groups[1].Value);
    }

    public void Compile(IEnumerable<Type> types)
    {
        foreach (Type type in types)
            Reach(type);
        while (mTypes.TryDequeue(out Type? type))
            foreach (MemberInfo member in type.GetMembers(OWN))
                Compile(member);
    }

    private void Compile(MemberInfo member)
    {
        bool isUsed = mUsed.Contains(member is ConstructorInfo ? member.DeclaringType!.Name : member.Name);
        if (mAssigned.Contains(member.Name) && Overload.IsWritable(member))
            OverloadCompiler.SetterOf(member);
        if (!isUsed)
            return;
        if (member is MethodBase { IsGenericMethodDefinition: false } method && Overload.IsCallable(method))
        {
            if (!method.IsConstructor || !method.DeclaringType!.IsAbstract)
                OverloadCompiler.CallOf(method);
            Reach((method as MethodInfo)?.ReturnType);
        }
        else if (member is FieldInfo or PropertyInfo { GetMethod.IsPublic: true } && Overload.IsReadable(member))
        {
            OverloadCompiler.GetterOf(member);
            Reach(member is FieldInfo field ? field.FieldType : ((PropertyInfo)member).PropertyType);
        }
    }

    /// <summary>Scripts may have objects of this class. Of the runtime's own, they use vectors.</summary>
    private void Reach(Type? type)
    {
        for (; type is not null && (type.Assembly != mRuntime || type.Namespace == VECTORS); type = type.BaseType)
            if (!type.IsEnum && !type.ContainsGenericParameters && mSeen.Add(type))
                mTypes.Enqueue(type);
    }

    /// <summary>What follows a point or a colon, and whether it is given a value.</summary>
    [GeneratedRegex(@"[.:]([A-Za-z_]\w*)(\s*=(?!=))?")]
    private static partial Regex MemberNames();
}
