using Newtonsoft.Json.Linq;

namespace Kestrun.Server;

/// <summary>
/// The sample game: who plays, where, and who sees whom. It takes the client's word for moves and skills, for it has
/// nothing to protect.
/// </summary>
internal sealed class World(LogicSchema schema, Roles roles)
{
    // Why a request is refused. The client shows the text of this number.
    private const int WRONG_NAME = 301;
    private const int NAME_TAKEN = 302;
    private const int NO_SUCH_ROLE = 303;
    private const int NO_SUCH_SCENE = 304;

    private const int LONGEST_NAME = 14;
    private const int PLAYER = 1;
    private const int HUNDREDTHS = 100;

    /// <summary>Where one arrives in each scene, in hundredths.</summary>
    private static readonly Dictionary<int, long[]> mSpawns = ReadSpawns();

    private readonly List<LogicClient> mClients = [];

    public SpObject Answer(LogicClient client, string request, SpObject args)
    {
        SpObject reply = ProtoHelper.GetObj();
        int code = request switch
        {
            "getRoles" => ListRoles(client, args, reply),
            "createPlayer" => CreateRole(client, args, reply),
            "loginPlayer" => LoginRole(client, args),
            "adjustClock" => TellTime(reply),
            "testReq" => Echo(client, args),
            _ when client.Role is null => NO_SUCH_ROLE,
            "tryScene" => PlaceHero(client, args, reply),
            "getPlayerInfo" => DescribeHero(client.Role, reply),
            "move" => Move(client, args),
            "motionMove" => Place(client.Role, args["pos"]!),
            "transmit" => Transmit(client.Role, args),
            "sprint" => Roll(client, args),
            "skill" => UseSkill(client, args),
            "logout" => Leave(client),
            _ => 0,
        };
        reply.Insert("retcode", code);
        return reply;
    }

    /// <summary>The client first has to know where it is.</summary>
    public void AfterReply(LogicClient client, string request)
    {
        if (request == "enterComplete" && client.Role is { } role)
            Enter(client, role.SceneId);
    }

    public int Leave(LogicClient client)
    {
        if (client.Role is null || !mClients.Remove(client))
            return 0;
        TellOthers(client, AoiKind.EntityDel, _ => { });
        client.SceneId = 0;
        client.Role = null;
        roles.Save();
        return 0;
    }

    public void TellAll(AoiKind kind, Action<SpObject> fill)
    {
        foreach (LogicClient client in mClients)
            client.Tell(Around(kind, client.EntityId, fill));
    }

    private int ListRoles(LogicClient client, SpObject args, SpObject reply)
    {
        int server = args["serverId"]!.AsInt();
        SpObject list = ProtoHelper.GetObj();
        foreach (Role role in roles.Of(client.Session.User).Where(role => role.ServerId == server))
            list.Append(Describe(role));
        reply.Insert("playerList", list);
        return 0;
    }

    private int CreateRole(LogicClient client, SpObject args, SpObject reply)
    {
        string name = args["name"]?.AsString() ?? "";
        if (name.Length is 0 or > LONGEST_NAME || name.Any(char.IsControl))
            return WRONG_NAME;
        if (roles.IsTaken(name))
            return NAME_TAKEN;
        var role = new Role
        {
            Name = name,
            Prof = args["prof"]!.AsInt(),
            ServerId = args["serverId"]!.AsInt(),
            SceneId = mSpawns.Keys.First(),
            Created = DateTimeOffset.UtcNow.ToUnixTimeSeconds(),
        };
        roles.Add(client.Session.User, role);
        reply.Insert("player", Describe(role));
        return 0;
    }

    private int LoginRole(LogicClient client, SpObject args)
    {
        long id = args["playerId"]!.AsLong();
        if (roles.Of(client.Session.User).FirstOrDefault(role => role.Id == id) is not { } chosen)
            return NO_SUCH_ROLE;
        // A role plays once. Its older connection is mostly one that was lost.
        if (mClients.Find(other => other.Role == chosen && other != client) is { } older)
        {
            Leave(older);
            older.Close();
        }

        client.Role = chosen;
        if (!mClients.Contains(client))
            mClients.Add(client);
        return 0;
    }

    private static int TellTime(SpObject reply)
    {
        reply.Insert("timestamp", DateTimeOffset.UtcNow.ToUnixTimeMilliseconds());
        return 0;
    }

    /// <summary>
    /// Sends the same back as an event of each kind, by which the client measures how long they take.
    /// </summary>
    private int Echo(LogicClient client, SpObject args)
    {
        int index = args["index"]!.AsInt();
        long time = args["timestamp"]!.AsLong();
        string guid = args["guid"]!.AsString()!;
        long entity = client.Role is null ? 0 : client.EntityId;
        client.Tell(Around(AoiKind.TestAoiData, entity, Fill));
        SpObject push = ProtoHelper.GetObj();
        Fill(push);
        client.Tell(schema.Push(PushKind.TestPushData, push));
        return 0;

        void Fill(SpObject record)
        {
            record.Insert("index", index);
            record.Insert("timestamp", time);
            record.Insert("guid", guid);
        }
    }

    private int PlaceHero(LogicClient client, SpObject args, SpObject reply)
    {
        int scene = args["sceneId"]!.AsInt();
        if (!mSpawns.TryGetValue(scene, out long[]? spawn))
            return NO_SUCH_SCENE;
        TellOthers(client, AoiKind.EntityDel, _ => { });
        client.SceneId = 0;
        Role role = client.Role!;
        long[] wanted = [args["mapx"]!.AsLong(), args["mapy"]!.AsLong(), args["mapz"]!.AsLong()];
        if (wanted.Any(part => part != 0))
            role.Position = wanted;
        else if (role.SceneId != scene || role.Position is null)
            role.Position = spawn;
        role.SceneId = scene;

        reply.Insert("eid", client.EntityId);
        Insert(reply, ["mapx", "mapy", "mapz"], role.Position);
        reply.Insert("sceneId", scene);
        reply.Insert("dungeonId", args["dungeonId"]!.AsLong());
        return 0;
    }

    private static int DescribeHero(Role role, SpObject reply)
    {
        SpObject attributes = ProtoHelper.GetObj();
        attributes.Insert("name", role.Name);
        attributes.Insert("level", role.Level);
        reply.Insert("extraAttr", attributes);
        return TellTime(reply);
    }

    private int Move(LogicClient client, SpObject args)
    {
        SpObject from = args["curpos"]!;
        SpObject to = args["tarpos"]!;
        Place(client.Role!, from);
        TellOthers(client, AoiKind.EntityMove, record =>
        {
            Insert(record, ["curx", "cury", "curz"], Read(from));
            Insert(record, ["tarx", "tary", "tarz"], Read(to));
            record.Insert("speed", args["speed"]!.AsLong());
            record.Insert("isSkilling", args["skilling"]!.AsInt());
        });
        return 0;
    }

    private int Roll(LogicClient client, SpObject args)
    {
        Place(client.Role!, args["pos"]!);
        TellOthers(client, AoiKind.EntityRoll, record => InsertPosition(record, client.Role!));
        return 0;
    }

    private int UseSkill(LogicClient client, SpObject args)
    {
        Place(client.Role!, args["pos"]!);
        TellOthers(client, AoiKind.EntitySkillNew, record =>
        {
            record.Insert("exprId", args["skill"]!.AsInt());
            InsertPosition(record, client.Role!);
            Insert(record, ["forwardx", "forwardy", "forwardz"], Read(args["forward"]!));
        });
        return 0;
    }

    private static int Transmit(Role role, SpObject args)
    {
        role.Position = [args["mapx"]!.AsLong(), args["mapy"]!.AsLong(), args["mapz"]!.AsLong()];
        return 0;
    }

    private static int Place(Role role, SpObject position)
    {
        role.Position = Read(position);
        return 0;
    }

    private void Enter(LogicClient client, int scene)
    {
        client.SceneId = scene;
        TellOthers(client, AoiKind.EntityAdd, record => DescribeEntity(record, client.Role!));
        foreach (LogicClient other in OthersOf(client))
            client.Tell(Around(AoiKind.EntityAdd, other.EntityId, record => DescribeEntity(record, other.Role!)));
    }

    private IEnumerable<LogicClient> OthersOf(LogicClient client) =>
        mClients.Where(other => other != client && other.SceneId == client.SceneId && other.SceneId != 0);

    private void TellOthers(LogicClient client, AoiKind kind, Action<SpObject> fill)
    {
        foreach (LogicClient other in OthersOf(client).ToArray())
            other.Tell(Around(kind, client.EntityId, fill));
    }

    private byte[] Around(AoiKind kind, long entity, Action<SpObject> fill)
    {
        SpObject record = ProtoHelper.GetObj();
        record.Insert("eid", entity);
        fill(record);
        return schema.Around(kind, record);
    }

    private void DescribeEntity(SpObject record, Role role)
    {
        record.Insert("etype", PLAYER);
        record.Insert("objId", (long)role.Prof);
        record.Insert("name", role.Name);
        record.Insert("prof", role.Prof);
        record.Insert("level", role.Level);
        InsertPosition(record, role);
        Insert(record, ["forwardx", "forwardy", "forwardz"], [0, 0, HUNDREDTHS]);
        SpObject attributes = ProtoHelper.GetObj();
        attributes.Insert("level", role.Level);
        SpObject extra = ProtoHelper.GetObj();
        extra.Insert("extraAttr", attributes);
        record.Insert("extra", schema.ToText("PlayerExtraInfo", extra));
    }

    private static SpObject Describe(Role role)
    {
        SpObject record = ProtoHelper.GetObj();
        record.Insert("id", role.Id);
        record.Insert("name", role.Name);
        record.Insert("prof", role.Prof);
        record.Insert("level", role.Level);
        record.Insert("sceneId", role.SceneId);
        record.Insert("createSrvId", role.ServerId);
        record.Insert("registTime", role.Created);
        return record;
    }

    private static void InsertPosition(SpObject record, Role role) =>
        Insert(record, ["posx", "posy", "posz"], role.Position ?? mSpawns[role.SceneId]);

    private static void Insert(SpObject record, ReadOnlySpan<string> names, ReadOnlySpan<long> values)
    {
        for (int i = 0; i < names.Length; i++)
            record.Insert(names[i], values[i]);
    }

    private static long[] Read(SpObject vector) =>
        [vector["x"]!.AsLong(), vector["y"]!.AsLong(), vector["z"]!.AsLong()];

    private static Dictionary<int, long[]> ReadSpawns() => JObject.Parse(Resources.Read("level.json")).Properties()
        .Where(level => level.Value is JObject)
        .ToDictionary(level => (int)level.Value["id"]!, level => level.Value["spawnPos"]?.First is JArray point
            ? [.. point.Select(part => (long)((double)part * HUNDREDTHS))]
            : new long[3]);
}
