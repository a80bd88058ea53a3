using System.Globalization;

namespace Kestrun;

/// <summary>The data of the player who is in the game.</summary>
public sealed class PlayerInfo
{
    public long playerId;
    /// <summary>The ID of the hero's entity in the current scene.</summary>
    public long entityId;
    public string? name;
    public int prof;
    public int level;
    public long petEntityId;
    public int[]? petMagicList;
    public long petConfigID;
    /// <summary>The ID of the current scene.</summary>
    public int mapId;
    public float mapX;
    public float mapY;
    public float mapZ;
    /// <summary>The server's time at which it sent the player's data.</summary>
    public long timestamp;
    public long registTime;
    /// <summary>The ID of the current dungeon; 0 outside of dungeons.</summary>
    public long dungeonId;
    public string? gangName;
    public int vip;
    /// <summary>The amount of currency that the player has bought.</summary>
    public int rechange;
    public int weaponId;
    public int[]? magicalList;
    public int[]? features;

    private Dictionary<string, object?>? mProps;

    /// <summary>The player's attributes from the server, by name; null until the first arrives.</summary>
    public Dictionary<string, object?>? props => mProps;

    public void UpdateProp(string key, object? value)
    {
        mProps ??= [];
        mProps[key] = value;
    }

    /// <summary>Stores all values that aren't null. Some attributes also have a field here, which is set as well.</summary>
    public void UpdateProps(IReadOnlyDictionary<string, object?>? values)
    {
        mProps ??= [];
        if (values is null)
            return;
        foreach (var (key, value) in values)
        {
            if (value is null)
                continue;
            mProps[key] = value;
            switch (key)
            {
                case "level":
                    level = ToInt(value);
                    break;
                case "name":
                    name = ToText(value);
                    break;
                case "gangName":
                    gangName = ToText(value);
                    break;
                case "vip":
                    vip = ToInt(value);
                    break;
                case "recharge":
                    rechange = ToInt(value);
                    break;
            }
        }
    }

    /// <summary>Resets the data of the role. The data of its pet, its guild and the account's payments stays.</summary>
    public void Clear()
    {
        playerId = 0;
        entityId = 0;
        name = null;
        prof = 0;
        level = 0;
        petEntityId = 0;
        mapId = 0;
        mapX = 0;
        mapY = 0;
        mapZ = 0;
        timestamp = 0;
        registTime = 0;
        dungeonId = 0;
        weaponId = 0;
        magicalList = null;
        features = null;
        mProps = null;
    }

    /// <summary>Converts a number of any type. If it doesn't fit into an int, the result is the nearest int.</summary>
    private static int ToInt(object value) =>
        (int)Math.Clamp(Convert.ToInt64(value, CultureInfo.InvariantCulture), int.MinValue, int.MaxValue);

    private static string? ToText(object value) => Convert.ToString(value, CultureInfo.InvariantCulture);
}
