using Newtonsoft.Json.Linq;

namespace Kestrun.Server;

/// <summary>
/// Events that clients pass on to their scripts. Their numbers are in the game's file "Config/told.txt", which the
/// scripts also read.
/// </summary>
public enum ScriptEvent
{
    /// <summary>A player has sent a chat message.</summary>
    Said,
    /// <summary>A hero has gone to another place, or has left the game.</summary>
    Went,
    /// <summary>A hero was defeated.</summary>
    Fell,
    /// <summary>A hero has defeated the guardian of a place.</summary>
    Won,
    /// <summary>The place and the position of a friend's hero.</summary>
    Roams,
    /// <summary>The player's hero has received an item.</summary>
    Got,
    /// <summary>An item on the ground will disappear soon.</summary>
    Passes,
    /// <summary>A hero has reached a new level.</summary>
    Risen,
    /// <summary>A monster has stolen an item that was meant for the player's hero.</summary>
    Stolen,
    /// <summary>A thief was defeated, and the stolen item flies back to its owner.</summary>
    WonBack,
    /// <summary>A monster has stolen an item of a friend's hero, or no longer has the item.</summary>
    Robbed,
    /// <summary>Saving the player's heroes has begun to fail, or works again.</summary>
    Saving,
    /// <summary>A hero has helped a defeated one up.</summary>
    HelpedUp,
    /// <summary>A hero has completed the story.</summary>
    Hailed,
}

public static class ScriptEvents
{
    private const string FILE = "Config/told.txt";

    /// <summary>Reads the number of each event from the game's file.</summary>
    /// <exception cref="InvalidDataException">The file lacks the number of an event.</exception>
    public static Dictionary<ScriptEvent, int> ReadNumbers()
    {
        JObject numbers = JObject.Parse(PublishedVersion.Current.ReadText(FILE));
        return Enum.GetValues<ScriptEvent>().ToDictionary(
            kind => kind,
            kind => (int?)numbers[$"{kind}"] ?? throw new InvalidDataException($"{FILE} has no number for \"{kind}\""));
    }
}
