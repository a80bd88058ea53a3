namespace Lua;

/// <summary>Bytes that scripts receive as a string. They receive other byte arrays as objects.</summary>
public readonly record struct LuaBytes(ReadOnlyMemory<byte> Data);
