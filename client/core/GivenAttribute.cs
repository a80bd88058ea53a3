namespace Kestrun;

/// <summary>
/// Stands beside names that are given: scripts, tables, servers or tools may use them, even if nobody in this project does.
/// On a type it stands for all of its members, and for the types that derive from it.
/// </summary>
[AttributeUsage(AttributeTargets.All)]
public sealed class GivenAttribute : Attribute;
