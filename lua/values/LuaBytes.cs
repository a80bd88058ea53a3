namespace Lua;

/// <summary>Bytes that scripts get as a text. Other byte arrays reach them as objects.</summary>
public readonly record struct LuaBytes(ReadOnlyMemory<byte> Data);
