namespace Kestrun;

/// <summary>
/// The counterpart of <see cref="StreamCommonWriter"/>. It is empty because reading a table needs no state except the
/// table itself.
/// </summary>
public sealed class StreamCommonReader;
