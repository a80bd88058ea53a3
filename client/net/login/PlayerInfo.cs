using System.Globalization;

namespace Kestrun;

/// <summary>The player who is in the game.</summary>
public sealed class PlayerInfo
{
    public long playerId;
    /// <summary>The hero in the current scene.</summary>
    public long entityId;
    public string? name;
    public int prof;
    public int level;
    public long petEntityId;
    public int[]? petMagicList;
    public long petConfigID;
    /// <summary>The current scene.</summary>
    public int mapId;
    public float mapX;
    public float mapY;
    public float mapZ;
    /// <summary>The server's time when it sent the player's data.</summary>
    public long timestamp;
    public long registTime;
    /// <summary>0 outside dungeons.</summary>
    public long dungeonId;
    public string? gangName;
    public int vip;
    /// <summary>How much was recharged.</summary>
    public int rechange;
    public int weaponId;
    public int[]? magicalList;
    public int[]? features;

    private Dictionary<string, object?>? mProps;

    /// <summary>The server's attributes by name; null before the first.</summary>
    public Dictionary<string, object?>? props => mProps;

    public void UpdateProp(string key, object? value) => (mProps ??= [])[key] = value;

    /// <summary>Takes over all that isn't null. Some attributes have a field besides.</summary>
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

    /// <summary>Forgets the role. What belongs to its pet, its guild and the account's payments stays.</summary>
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

    /// <summary>A number may come wider than it needs to.</summary>
    private static int ToInt(object value) =>
        (int)Math.Clamp(Convert.ToInt64(value, CultureInfo.InvariantCulture), int.MinValue, int.MaxValue);

    private static string? ToText(object value) => Convert.ToString(value, CultureInfo.InvariantCulture);
}
