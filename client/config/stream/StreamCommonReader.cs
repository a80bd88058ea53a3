namespace Kestrun;

/// <summary>The other side of <see cref="StreamCommonWriter"/>. Reading a table needs no state besides the table.</summary>
public sealed class StreamCommonReader;
