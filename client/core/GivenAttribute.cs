namespace Kestrun;

/// <summary>
/// Marks a name that must not change. Scripts, tables, servers or tools may use it, even if no code in this project
/// does. On a type, the attribute applies to all members and to all derived types.
/// </summary>
[AttributeUsage(AttributeTargets.All)]
public sealed class GivenAttribute : Attribute;
