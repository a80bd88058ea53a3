namespace Kestrun;

/// <summary>Switches by which scripts find out what this client can do.</summary>
internal static class KxLuaSetting
{
    private static readonly Dictionary<string, bool> settings = new()
    {
        ["USE_NEW_ONDATA"] = true,
        ["USE_CUSTOM_OUTLINE"] = true,
        ["USE_HAIR_SCREEN"] = true,
        ["SCENE_MASK"] = true,
        ["CLIENT_CONFIG_TEXT_ASSET"] = true,
        ["LOAD_NPC_VOICE_ASYNC"] = true,
    };

    /// <summary>False also for a switch that this client doesn't know.</summary>
    public static bool IsOn(string name) => settings.GetValueOrDefault(name);
}
