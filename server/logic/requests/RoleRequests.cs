using Kestrun.Config;

namespace Kestrun.Server;

/// <summary>The account's roles: which there are, a new one, and the one to play.</summary>
internal sealed class RoleRequests(World world)
{
    private const int LONGEST_NAME = 14;
    /// <summary>Of an account, on all servers that it names. The list of them has to fit into a reply.</summary>
    private const int MOST_ROLES = 50;

    public void AddTo(RequestTable table)
    {
        table.Add("getRoles", List);
        table.Add("createPlayer", Create);
        table.Add("loginPlayer", LogIn);
        table.Add("logout", LogOut);
    }

    private int List(IPlayer player, SpObject args, SpObject reply)
    {
        SpObject list = ProtoHelper.GetObj();
        foreach (Role role in RolesOf(player, args).TakeLast(MOST_ROLES))
            list.Append(Describe(role));
        reply.Insert("playerList", list);
        return 0;
    }

    private int Create(IPlayer player, SpObject args, SpObject reply)
    {
        string name = args["name"]?.AsString() ?? "";
        if (name.Length > LONGEST_NAME || !Writing.Name().IsMatch(name))
            return Refusal.WRONG_NAME;
        int calling = args.Need("prof").AsInt();
        if (Tables.Find<PlayerConfig>(ResourceDefine.PlayerCfg, calling) is null)
            return Refusal.NO_SUCH_ROLE;
        if (world.Roles.IsTaken(name))
            return Refusal.NAME_TAKEN;
        if (world.Roles.Of(player.User).Count >= MOST_ROLES)
            return Refusal.TOO_MANY_ROLES;
        var role = new Role
        {
            Name = name,
            Prof = calling,
            ServerId = args.Need("serverId").AsInt(),
            SceneId = world.Home.Id,
            Created = DateTimeOffset.UtcNow.ToUnixTimeSeconds(),
        };
        world.Roles.Add(player.User, role);
        reply.Insert("player", Describe(role));
        return 0;
    }

    private int LogIn(IPlayer player, SpObject args, SpObject reply)
    {
        long id = args.Need("playerId").AsLong();
        if (world.Roles.Of(player.User).FirstOrDefault(role => role.Id == id) is not { } chosen)
            return Refusal.NO_SUCH_ROLE;
        world.Join(player, chosen);
        return 0;
    }

    private int LogOut(Hero hero, SpObject args, SpObject reply)
    {
        world.Leave(hero.Player!);
        return 0;
    }

    private IEnumerable<Role> RolesOf(IPlayer player, SpObject args)
    {
        int server = args.Need("serverId").AsInt();
        return world.Roles.Of(player.User).Where(role => role.ServerId == server);
    }

    private SpObject Describe(Role role)
    {
        SpObject record = ProtoHelper.GetObj();
        record.Insert("id", role.Id);
        record.Insert("name", role.Name);
        record.Insert("prof", role.Prof);
        record.Insert("level", role.Level);
        // With other content the place where he was may be gone. Nobody would let him in there.
        record.Insert("sceneId", World.HasPlace(role.SceneId) ? role.SceneId : world.Home.Id);
        record.Insert("createSrvId", role.ServerId);
        record.Insert("registTime", role.Created);
        record.Insert("magicalList", role.DescribeLooks());
        return record;
    }
}
