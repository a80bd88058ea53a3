namespace Kestrun;

/// <summary>A role of the account.</summary>
public struct PlayerBrief
{
    public long playerId;
    public string name;
    public int prof;
    public int level;
    public int sceneId;
    /// <summary>The server on which it was created.</summary>
    public int createSrvId;
    /// <summary>When it was created; 0 when the server doesn't say.</summary>
    public long registTime;
    /// <summary>What it wears, by the rows of "magical_list"; null when the server doesn't say.</summary>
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
        magicalList = role["magicalList"] is { } worn ? ProtoHelper.ToIntArray(worn) : null,
    };
}

/// <summary>The roles of the account.</summary>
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

/// <summary>A role that has just been created.</summary>
public sealed class PlayerProto : KxProto
{
    /// <summary>That of the reply before, when this one brings none.</summary>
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
