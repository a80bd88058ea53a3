/*
 * Reads a compiled .NET file through its metadata, without loading it, so that its declared
 * members can be compared with the members that code uses. The constructor walks the code of each
 * method once and fills two sets, used members and string literals, which Uses looks up. Declared
 * builds its type names with NameOf, as the set of used members does, so its results can be passed
 * to Uses, also on the instance of another project. Name and Declared read from the open file, so
 * enumerate Declared before Dispose.
 */
using System.Reflection;
using System.Reflection.Emit;
using System.Reflection.Metadata;
using System.Reflection.Metadata.Ecma335;
using System.Reflection.PortableExecutable;

namespace Analyzers.Tests;

/// <summary>What a project declares, and what its code uses of itself and of others, as the compiler wrote it down.</summary>
internal sealed class Assembly : IDisposable
{
    private const string GIVEN = "GivenAttribute", GENERATED = "CompilerGeneratedAttribute";
    private const byte TWO_BYTES = 0xFE, GENERIC = 0x15;

    /// <summary>
    /// Operand kinds by instruction code, needed to know how many bytes to skip. OpCode.Value is a
    /// signed short, so two-byte codes are negative; the mask turns them into the positive number
    /// that Read builds, such as 0xFE01 for ceq.
    /// </summary>
    private static readonly Dictionary<int, OperandType> mCodes = typeof(OpCodes).GetFields()
        .Select(field => (OpCode)field.GetValue(null)!).ToDictionary(code => code.Value & 0xFFFF, code => code.OperandType);

    /// <summary>As "Type.Name".</summary>
    private readonly HashSet<string> mUsed = [];
    /// <summary>
    /// String literals from the code, kept whole: a name counts only if it equals the entire text.
    /// </summary>
    private readonly HashSet<string> mTexts = [];
    private readonly PEReader mFile;
    private readonly MetadataReader mData;

    public Assembly(string path)
    {
        mFile = new PEReader(File.OpenRead(path));
        mData = mFile.GetMetadataReader();
        // All code is read here, so Uses has complete sets as soon as the object exists.
        foreach (MethodDefinitionHandle method in mData.MethodDefinitions)
            Read(mData.GetMethodDefinition(method).RelativeVirtualAddress);
    }

    public string Name => mData.GetString(mData.GetAssemblyDefinition().Name);

    public void Dispose() => mFile.Dispose();

    /// <summary>A property through either of its accessors. Who has a member's name as a text looks for it while it runs.</summary>
    public bool Uses(string type, string name) =>
        mUsed.Contains($"{type}.{name}") || mUsed.Contains($"{type}.get_{name}") || mUsed.Contains($"{type}.set_{name}") ||
        mTexts.Contains(name);

    /// <summary>
    /// All that others could call by its name, except what is marked as given. Constants leave no trace where they are used.
    /// </summary>
    public IEnumerable<(string Type, string Name, bool IsConstant)> Declared()
    {
        foreach (TypeDefinitionHandle handle in mData.TypeDefinitions)
        {
            TypeDefinition type = mData.GetTypeDefinition(handle);
            // Values of an enum come from elsewhere, and a delegate's methods from the compiler.
            if (!type.BaseType.IsNil && NameOf(type.BaseType) is "System.Enum" or "System.MulticastDelegate" || IsMarked(handle))
                continue;
            string name = NameOf(handle);
            // Collects the accessors of properties and events, so that the loop over methods below
            // doesn't report them a second time as get_X or add_X. A missing accessor adds a nil
            // handle, which matches no method.
            HashSet<MethodDefinitionHandle> accessors = [];
            foreach (PropertyDefinition property in type.GetProperties().Select(mData.GetPropertyDefinition))
            {
                PropertyAccessors both = property.GetAccessors();
                accessors.UnionWith([both.Getter, both.Setter]);
                // The getter alone decides when there are both accessors: a public getter with a
                // private setter counts as open.
                if (IsOpen(both.Getter.IsNil ? both.Setter : both.Getter) && !IsMarked(property.GetCustomAttributes()) &&
                    (both.Setter.IsNil || !IsComponent(type)))
                    yield return (name, mData.GetString(property.Name), false);
            }
            foreach (EventAccessors both in type.GetEvents().Select(e => mData.GetEventDefinition(e).GetAccessors()))
                accessors.UnionWith([both.Adder, both.Remover]);
            foreach (MethodDefinitionHandle method in type.GetMethods())
                if (!accessors.Contains(method) && IsOpen(method) && !IsMarked(mData.GetMethodDefinition(method).GetCustomAttributes()))
                    yield return (name, mData.GetString(mData.GetMethodDefinition(method).Name), false);
            // A constant is a literal field. The compiler copies its value into the code that uses
            // it, so Uses can't find it by member; the flag lets the caller treat it differently.
            foreach (FieldDefinition field in type.GetFields().Select(mData.GetFieldDefinition))
                if ((field.Attributes & FieldAttributes.FieldAccessMask) != FieldAttributes.Private &&
                    !IsMarked(field.GetCustomAttributes()))
                    yield return (name, mData.GetString(field.Name), field.Attributes.HasFlag(FieldAttributes.Literal));
        }
    }

    /// <summary>Neither private nor there for those who call or are a base.</summary>
    private bool IsOpen(MethodDefinitionHandle handle)
    {
        // The access bits form a number, not separate flags, hence the mask: Private is 1 and
        // Assembly is 3, so HasFlag(Private) would also be true for internal methods. A virtual
        // method with a body is left out, while an abstract one, as in an interface, stays.
        // RTSpecialName rules out constructors.
        MethodAttributes method = mData.GetMethodDefinition(handle).Attributes;
        return (method & MethodAttributes.MemberAccessMask) != MethodAttributes.Private &&
            (method & (MethodAttributes.Virtual | MethodAttributes.Abstract)) != MethodAttributes.Virtual &&
            !method.HasFlag(MethodAttributes.RTSpecialName);
    }

    /// <summary>Of the engine: templates can set its properties.</summary>
    private bool IsComponent(TypeDefinition type) => !type.BaseType.IsNil && type.BaseType.Kind == HandleKind.TypeDefinition &&
        (NameOf(type.BaseType) == "Engine.Component" || IsComponent(mData.GetTypeDefinition((TypeDefinitionHandle)type.BaseType)));

    /// <summary>
    /// A mark is inherited from the types around and from base types in this assembly, each checked
    /// recursively. Marking one class thus also exempts its nested and derived classes.
    /// </summary>
    private bool IsMarked(TypeDefinitionHandle handle)
    {
        TypeDefinition type = mData.GetTypeDefinition(handle);
        return IsMarked(type.GetCustomAttributes()) || !type.GetDeclaringType().IsNil && IsMarked(type.GetDeclaringType()) ||
            !type.BaseType.IsNil && type.BaseType.Kind == HandleKind.TypeDefinition && IsMarked((TypeDefinitionHandle)type.BaseType);
    }

    /// <summary>
    /// The constructor leads to the attribute's type: it is a method definition if this assembly
    /// declares the attribute, otherwise a member reference. Only the last part of the name is
    /// compared, so the attribute may be in any namespace.
    /// </summary>
    private bool IsMarked(CustomAttributeHandleCollection all) => all.Select(mData.GetCustomAttribute).Any(mark =>
    {
        EntityHandle type = mark.Constructor.Kind == HandleKind.MethodDefinition
            ? mData.GetMethodDefinition((MethodDefinitionHandle)mark.Constructor).GetDeclaringType()
            : mData.GetMemberReference((MemberReferenceHandle)mark.Constructor).Parent;
        return NameOf(type).Split('.')[^1] is GIVEN or GENERATED;
    });

    private void Read(int body)
    {
        // Methods without a body, such as abstract ones, have the address 0.
        if (body == 0)
            return;
        BlobReader code = mFile.GetMethodBody(body).GetILReader();
        while (code.RemainingBytes > 0)
        {
            int operation = code.ReadByte();
            if (operation == TWO_BYTES)
                operation = operation << 8 | code.ReadByte();
            // Each case must move past exactly the operand's bytes; otherwise the next operand
            // byte would be taken for an instruction.
            switch (mCodes[operation])
            {
                case OperandType.InlineNone:
                    break;
                case OperandType.ShortInlineBrTarget or OperandType.ShortInlineI or OperandType.ShortInlineVar:
                    code.Offset++;
                    break;
                case OperandType.InlineVar:
                    code.Offset += sizeof(short);
                    break;
                case OperandType.InlineI8 or OperandType.InlineR:
                    code.Offset += sizeof(long);
                    break;
                case OperandType.InlineSwitch:
                    // The number of targets comes first, then four bytes for each: with 3 targets,
                    // 4 bytes are read and 12 skipped. The count needs its own statement, because
                    // += would take the old Offset before ReadInt32 moves it.
                    int ways = code.ReadInt32();
                    code.Offset += ways * sizeof(int);
                    break;
                case OperandType.InlineString:
                    mTexts.Add(mData.GetUserString((UserStringHandle)MetadataTokens.Handle(code.ReadInt32())));
                    break;
                case OperandType.InlineMethod or OperandType.InlineField or OperandType.InlineTok:
                    // InlineTok can also hold a type, which Use ignores.
                    Use((EntityHandle)MetadataTokens.Handle(code.ReadInt32()));
                    break;
                default:
                    // The remaining kinds, such as long branches, int and float values and type
                    // tokens, take four bytes.
                    code.Offset += sizeof(int);
                    break;
            }
        }
    }

    private void Use(EntityHandle member)
    {
        // A call of a generic method points to a specification with the type arguments; the method
        // itself is one step further.
        if (member.Kind == HandleKind.MethodSpecification)
            member = mData.GetMethodSpecification((MethodSpecificationHandle)member).Method;
        (EntityHandle type, StringHandle name) = member.Kind switch
        {
            HandleKind.MethodDefinition when mData.GetMethodDefinition((MethodDefinitionHandle)member) is var method =>
                (method.GetDeclaringType(), method.Name),
            HandleKind.FieldDefinition when mData.GetFieldDefinition((FieldDefinitionHandle)member) is var field =>
                (field.GetDeclaringType(), field.Name),
            HandleKind.MemberReference when mData.GetMemberReference((MemberReferenceHandle)member) is var other =>
                (other.Parent, other.Name),
            _ => default,
        };
        // Other kinds of handle gave a nil type above and are dropped here.
        if (!type.IsNil)
            mUsed.Add($"{NameOf(type)}.{mData.GetString(name)}");
    }

    /// <summary>With its namespace and the types around it.</summary>
    private string NameOf(EntityHandle handle)
    {
        switch (handle.Kind)
        {
            case HandleKind.TypeDefinition:
                TypeDefinition type = mData.GetTypeDefinition((TypeDefinitionHandle)handle);
                EntityHandle around = type.GetDeclaringType();
                // A nested type has its namespace only on the outermost type, so the name grows
                // from there: Inner in Engine.Outer becomes "Engine.Outer.Inner". A type without a
                // namespace starts with a dot, here and for references alike, so both sides still
                // match.
                return $"{(around.IsNil ? mData.GetString(type.Namespace) : NameOf(around))}.{mData.GetString(type.Name)}";
            case HandleKind.TypeReference:
                TypeReference other = mData.GetTypeReference((TypeReferenceHandle)handle);
                bool isInner = other.ResolutionScope.Kind == HandleKind.TypeReference;
                return $"{(isInner ? NameOf(other.ResolutionScope) : mData.GetString(other.Namespace))}.{mData.GetString(other.Name)}";
            case HandleKind.TypeSpecification:
                // Members of a generic type with arguments are used through a signature. Dropping
                // the arguments gives the name of the generic type itself, as Declared returns it.
                // Other signatures, such as arrays, give an empty name.
                BlobReader made = mData.GetBlobReader(mData.GetTypeSpecification((TypeSpecificationHandle)handle).Signature);
                if (made.ReadByte() != GENERIC)
                    return "";
                // Skips the byte that tells a class from a struct; the type's handle follows it.
                made.ReadByte();
                return NameOf(made.ReadTypeHandle());
            default:
                return "";
        }
    }
}
