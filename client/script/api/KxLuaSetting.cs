namespace Kestrun;

/// <summary>The features of this client that scripts can ask for by name.</summary>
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

    /// <summary>True if the client has the feature. False if it doesn't know the name.</summary>
    public static bool IsOn(string name) => settings.GetValueOrDefault(name);
}
