namespace Kestrun.Packer;

/// <summary>A place in a script that requires another module.</summary>
internal sealed record RequireCall(string Module, int Line);
