namespace Kestrun.Data;

/// <summary>Both kinds of events come in batches of the same form, each as the number of its type and a text.</summary>
internal static class EventList
{
    /// <summary>Leaves out those that are incomplete.</summary>
    /// <param name="name">What the log calls these events.</param>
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

    /// <summary>One line for a bad record. For all else it counts where it happened.</summary>
    public static void Report(string what, Exception e) =>
        LogHelper.Error($"{what}: {(e is InvalidDataException ? e.Message : e)}");
}
