namespace Kestrun.Config;

/// <summary>Says how the value of an entity's property is stored and sent.</summary>
public sealed class PropsTypeConfig : KxConfig
{
    public string? name;
    public PropValueType type;
    /// <summary>If it is given, this type is used instead of <see cref="type"/>.</summary>
    public PropValueType secType;
    public bool isFix;
}

public enum PropValueType
{
    FLOAT = 1,
    INT = 2,
    STRING = 3,
    LONG = 4,
    BOOL = 5,
}
