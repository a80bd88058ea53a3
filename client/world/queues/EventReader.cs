namespace Kestrun.Data;

/// <summary>
/// Reads the lists of events that <see cref="AoiMgr"/> and <see cref="PushMgr"/> receive. Each event consists of the
/// number of its type and a text.
/// </summary>
internal static class EventReader
{
    /// <summary>Returns the events of a list. Logs and skips incomplete events.</summary>
    /// <param name="name">The name of these events in the log.</param>
    public static IEnumerable<(int Type, string? Msg)> Read(SpObject batch, string name)
    {
        if (batch["msgList"]?.AsTable() is not { } events)
            yield break;
        foreach (var (_, entry) in events)
        {
            if (entry?["type"] is not { } type || !type.IsInt())
                LogHelper.Warning($"recv {name} type error...");
            else if (entry["msg"] is { } msg)
                yield return (type.AsInt(), msg.AsString());
            else
                LogHelper.Warning($"recv {name} msg error:{type.AsInt()}");
        }
    }

    /// <summary>Logs an error. A damaged record needs only the message, any other error also its stack trace.</summary>
    public static void LogError(string what, Exception e) =>
        LogHelper.Error($"{what}: {(e is InvalidDataException ? e.Message : e)}");
}
