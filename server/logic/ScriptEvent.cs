using Newtonsoft.Json.Linq;

namespace Kestrun.Server;

/// <summary>
/// Events that the client leaves to its scripts. The game's file "Config/told.txt" has their numbers, for the scripts too.
/// </summary>
public enum ScriptEvent
{
    Said,
    Went,
    Fell,
    Won,
    Roams,
    Got,
    Passes,
    Risen,
    Stolen,
    WonBack,
    Robbed,
    Saving,
    HelpedUp,
    Hailed,
}

public static class ScriptEvents
{
    private const string FILE = "Config/told.txt";

    /// <exception cref="InvalidDataException">One of them has no number.</exception>
    public static Dictionary<ScriptEvent, int> ReadNumbers()
    {
        JObject numbers = JObject.Parse(Published.Current.ReadText(FILE));
        return Enum.GetValues<ScriptEvent>().ToDictionary(
            told => told,
            told => (int?)numbers[$"{told}"] ?? throw new InvalidDataException($"{FILE} has no number for \"{told}\""));
    }
}
