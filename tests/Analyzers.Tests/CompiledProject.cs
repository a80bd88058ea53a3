using System.Reflection;
using System.Reflection.Emit;
using System.Reflection.Metadata;
using System.Reflection.Metadata.Ecma335;
using System.Reflection.PortableExecutable;

namespace Analyzers.Tests;

/// <summary>
/// The members that a compiled project declares, and those that its code uses, also from other projects. They are read
/// from the compiled file without loading it.
/// </summary>
internal sealed class CompiledProject : IDisposable
{
    private const string GIVEN = "GivenAttribute", GENERATED = "CompilerGeneratedAttribute";
    /// <summary>The first byte of each instruction whose code has two bytes.</summary>
    private const byte TWO_BYTE_PREFIX = 0xFE;
    /// <summary>The first byte in the signature of a generic type with its arguments.</summary>
    private const byte GENERIC_SIGNATURE = 0x15;

    /// <summary>The kind of operand that follows each instruction, by the instruction's code.</summary>
    private static readonly Dictionary<int, OperandType> mOperandTypes = typeof(OpCodes).GetFields()
        .Select(field => (OpCode)field.GetValue(null)!).ToDictionary(code => code.Value & 0xFFFF, code => code.OperandType);

    /// <summary>The used members in the form "Type.Name".</summary>
    private readonly HashSet<string> mUsedMembers = [];
    private readonly HashSet<string> mTexts = [];
    private readonly PEReader mFile;
    private readonly MetadataReader mData;

    public CompiledProject(string path)
    {
        mFile = new PEReader(File.OpenRead(path));
        mData = mFile.GetMetadataReader();
        foreach (MethodDefinitionHandle method in mData.MethodDefinitions)
            ReadCode(mData.GetMethodDefinition(method).RelativeVirtualAddress);
    }

    public string Name => mData.GetString(mData.GetAssemblyDefinition().Name);

    public void Dispose() => mFile.Dispose();

    /// <summary>
    /// Returns whether the code uses a member. A property is used through its accessors. A text with the member's name
    /// counts too, because the code may search for the member at run time.
    /// </summary>
    public bool Uses(string type, string name) =>
        mUsedMembers.Contains($"{type}.{name}") ||
        mUsedMembers.Contains($"{type}.get_{name}") ||
        mUsedMembers.Contains($"{type}.set_{name}") ||
        mTexts.Contains(name);

    /// <summary>
    /// Returns the members that other code can use by their names, except for those that are marked with [Given].
    /// </summary>
    public IEnumerable<(string Type, string Name, bool IsConstant)> GetMembers()
    {
        foreach (TypeDefinitionHandle handle in mData.TypeDefinitions)
        {
            TypeDefinition type = mData.GetTypeDefinition(handle);
            // The values of an enum may come from files or servers, and the compiler creates the methods of a delegate.
            bool isEnumOrDelegate =
                !type.BaseType.IsNil && GetFullName(type.BaseType) is "System.Enum" or "System.MulticastDelegate";
            if (isEnumOrDelegate || IsMarked(handle))
                continue;

            string typeName = GetFullName(handle);
            HashSet<MethodDefinitionHandle> accessors = [];
            foreach (PropertyDefinition property in type.GetProperties().Select(mData.GetPropertyDefinition))
            {
                PropertyAccessors both = property.GetAccessors();
                accessors.UnionWith([both.Getter, both.Setter]);
                bool isVisible = IsVisible(both.Getter.IsNil ? both.Setter : both.Getter);
                // Template files can set the properties of components.
                bool isSetting = !both.Setter.IsNil && IsComponent(type);
                if (isVisible && !isSetting && !IsMarked(property.GetCustomAttributes()))
                    yield return (typeName, mData.GetString(property.Name), IsConstant: false);
            }
            foreach (EventAccessors both in type.GetEvents().Select(e => mData.GetEventDefinition(e).GetAccessors()))
                accessors.UnionWith([both.Adder, both.Remover]);

            foreach (MethodDefinitionHandle methodHandle in type.GetMethods())
            {
                MethodDefinition method = mData.GetMethodDefinition(methodHandle);
                if (!accessors.Contains(methodHandle) && IsVisible(methodHandle) && !IsMarked(method.GetCustomAttributes()))
                    yield return (typeName, mData.GetString(method.Name), IsConstant: false);
            }

            foreach (FieldDefinition field in type.GetFields().Select(mData.GetFieldDefinition))
            {
                bool isPrivate = (field.Attributes & FieldAttributes.FieldAccessMask) == FieldAttributes.Private;
                if (!isPrivate && !IsMarked(field.GetCustomAttributes()))
                    yield return (typeName, mData.GetString(field.Name), field.Attributes.HasFlag(FieldAttributes.Literal));
            }
        }
    }

    /// <summary>
    /// Returns false for private methods, constructors and virtual methods with a body. Most of the latter are overrides
    /// or implement an interface, so they are used through another member.
    /// </summary>
    private bool IsVisible(MethodDefinitionHandle handle)
    {
        MethodAttributes method = mData.GetMethodDefinition(handle).Attributes;
        bool isPrivate = (method & MethodAttributes.MemberAccessMask) == MethodAttributes.Private;
        bool isVirtualWithBody = (method & (MethodAttributes.Virtual | MethodAttributes.Abstract)) == MethodAttributes.Virtual;
        return !isPrivate && !isVirtualWithBody && !method.HasFlag(MethodAttributes.RTSpecialName);
    }

    /// <summary>Returns whether a type derives from the engine's class Component.</summary>
    private bool IsComponent(TypeDefinition type)
    {
        if (type.BaseType.IsNil || type.BaseType.Kind != HandleKind.TypeDefinition)
            return false;
        return GetFullName(type.BaseType) == "Engine.Component" ||
            IsComponent(mData.GetTypeDefinition((TypeDefinitionHandle)type.BaseType));
    }

    /// <summary>Returns whether a type, a type that contains it, or one of its base types is marked.</summary>
    private bool IsMarked(TypeDefinitionHandle handle)
    {
        TypeDefinition type = mData.GetTypeDefinition(handle);
        if (IsMarked(type.GetCustomAttributes()))
            return true;
        TypeDefinitionHandle containingType = type.GetDeclaringType();
        if (!containingType.IsNil && IsMarked(containingType))
            return true;
        bool hasOwnBaseType = !type.BaseType.IsNil && type.BaseType.Kind == HandleKind.TypeDefinition;
        return hasOwnBaseType && IsMarked((TypeDefinitionHandle)type.BaseType);
    }

    private bool IsMarked(CustomAttributeHandleCollection attributes)
    {
        foreach (CustomAttribute attribute in attributes.Select(mData.GetCustomAttribute))
        {
            EntityHandle type = attribute.Constructor.Kind == HandleKind.MethodDefinition
                ? mData.GetMethodDefinition((MethodDefinitionHandle)attribute.Constructor).GetDeclaringType()
                : mData.GetMemberReference((MemberReferenceHandle)attribute.Constructor).Parent;
            if (GetFullName(type).Split('.')[^1] is GIVEN or GENERATED)
                return true;
        }
        return false;
    }

    /// <summary>Collects the members and texts in the code of a method.</summary>
    /// <param name="address">The address of the code in the file; 0 if the method has none.</param>
    private void ReadCode(int address)
    {
        if (address == 0)
            return;
        BlobReader code = mFile.GetMethodBody(address).GetILReader();
        while (code.RemainingBytes > 0)
        {
            int instruction = code.ReadByte();
            if (instruction == TWO_BYTE_PREFIX)
                instruction = instruction << 8 | code.ReadByte();
            switch (mOperandTypes[instruction])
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
                    int targets = code.ReadInt32();
                    code.Offset += targets * sizeof(int);
                    break;
                case OperandType.InlineString:
                    mTexts.Add(mData.GetUserString((UserStringHandle)MetadataTokens.Handle(code.ReadInt32())));
                    break;
                case OperandType.InlineMethod or OperandType.InlineField or OperandType.InlineTok:
                    AddUsedMember((EntityHandle)MetadataTokens.Handle(code.ReadInt32()));
                    break;
                default:
                    code.Offset += sizeof(int);
                    break;
            }
        }
    }

    private void AddUsedMember(EntityHandle member)
    {
        // A call of a generic method refers to the method indirectly.
        if (member.Kind == HandleKind.MethodSpecification)
            member = mData.GetMethodSpecification((MethodSpecificationHandle)member).Method;

        EntityHandle type;
        StringHandle name;
        switch (member.Kind)
        {
            case HandleKind.MethodDefinition:
                MethodDefinition method = mData.GetMethodDefinition((MethodDefinitionHandle)member);
                type = method.GetDeclaringType();
                name = method.Name;
                break;
            case HandleKind.FieldDefinition:
                FieldDefinition field = mData.GetFieldDefinition((FieldDefinitionHandle)member);
                type = field.GetDeclaringType();
                name = field.Name;
                break;
            case HandleKind.MemberReference:
                MemberReference reference = mData.GetMemberReference((MemberReferenceHandle)member);
                type = reference.Parent;
                name = reference.Name;
                break;
            default:
                return;
        }
        if (!type.IsNil)
            mUsedMembers.Add($"{GetFullName(type)}.{mData.GetString(name)}");
    }

    /// <summary>Returns the name of a type with its namespace and the types that contain it.</summary>
    private string GetFullName(EntityHandle handle)
    {
        switch (handle.Kind)
        {
            case HandleKind.TypeDefinition:
                TypeDefinition type = mData.GetTypeDefinition((TypeDefinitionHandle)handle);
                TypeDefinitionHandle containingType = type.GetDeclaringType();
                string prefix = containingType.IsNil ? mData.GetString(type.Namespace) : GetFullName(containingType);
                return $"{prefix}.{mData.GetString(type.Name)}";
            case HandleKind.TypeReference:
                TypeReference otherType = mData.GetTypeReference((TypeReferenceHandle)handle);
                bool isInnerType = otherType.ResolutionScope.Kind == HandleKind.TypeReference;
                string otherPrefix = isInnerType ? GetFullName(otherType.ResolutionScope) : mData.GetString(otherType.Namespace);
                return $"{otherPrefix}.{mData.GetString(otherType.Name)}";
            case HandleKind.TypeSpecification:
                TypeSpecification specification = mData.GetTypeSpecification((TypeSpecificationHandle)handle);
                BlobReader signature = mData.GetBlobReader(specification.Signature);
                if (signature.ReadByte() != GENERIC_SIGNATURE)
                    return "";
                // The next byte says whether the generic type is a class or a struct.
                signature.ReadByte();
                return GetFullName(signature.ReadTypeHandle());
            default:
                return "";
        }
    }
}
