namespace Kestrun;

/// <summary>What the client supports, by names that scripts can pass to IsSettingOn.</summary>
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

    /// <summary>True if the client supports what the name stands for. False if it doesn't know the name.</summary>
    public static bool IsOn(string name) => settings.GetValueOrDefault(name);
}
