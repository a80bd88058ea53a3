namespace Kestrun;

/// <summary>The main data of one of the account's roles, which the role window shows.</summary>
public struct PlayerBrief
{
    public long playerId;
    public string name;
    public int prof;
    public int level;
    public int sceneId;
    /// <summary>The ID of the server on which the role was created.</summary>
    public int createSrvId;
    /// <summary>The time at which the role was created; 0 if the server doesn't send it.</summary>
    public long registTime;
    /// <summary>
    /// The items that the role wears, by their IDs in the table "magical_list"; null if the server doesn't send them.
    /// </summary>
    public int[]? magicalList;

    public static PlayerBrief Read(SpObject role) => new()
    {
        playerId = role["id"]!.AsLong(),
        name = role["name"]!.AsString()!,
        prof = role["prof"]!.AsInt(),
        level = role["level"]!.AsInt(),
        sceneId = role["sceneId"]!.AsInt(),
        createSrvId = role["createSrvId"]!.AsInt(),
        registTime = role["registTime"]?.AsLong() ?? 0,
        magicalList = ProtoHelper.ToIntArray(role["magicalList"]),
    };
}

/// <summary>A reply with the roles of the account.</summary>
public sealed class PlayerlistProto : KxProto
{
    public readonly List<PlayerBrief> players = [];

    public override void Clean()
    {
        base.Clean();
        players.Clear();
    }
}

public sealed class PlayerlistProtoParser : KxProtoParser
{
    private readonly PlayerlistProto mProto = new();

    public PlayerlistProtoParser() => protoObj = mProto;

    public override void ParseData(SpObject data)
    {
        if (data["playerList"]?.AsTable() is not { } roles)
            return;
        foreach (var (_, role) in roles)
            mProto.players.Add(PlayerBrief.Read(role!));
    }
}

/// <summary>A reply with a new role.</summary>
public sealed class PlayerProto : KxProto
{
    /// <summary>The new role. If a reply contains none, the role of the last reply stays here.</summary>
    public PlayerBrief player;
}

public sealed class PlayerProtoParser : KxProtoParser
{
    private readonly PlayerProto mProto = new();

    public PlayerProtoParser() => protoObj = mProto;

    public override void ParseData(SpObject data)
    {
        if (data["player"] is { } role)
            mProto.player = PlayerBrief.Read(role);
    }
}
