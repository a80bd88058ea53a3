using Kestrun.Config;

namespace Kestrun.Server;

/// <summary>Requests for the roles of an account: to list them, to create one, and to start or stop playing one.</summary>
internal sealed class RoleRequests(World world)
{
    private const int MAX_NAME_LENGTH = 14;
    /// <summary>
    /// The highest number of roles in an account, on all servers in the game's list together. They must fit into one reply.
    /// </summary>
    private const int MAX_ROLES = 50;

    public void AddTo(RequestTable table)
    {
        table.Add("getRoles", ListRoles);
        table.Add("createPlayer", CreateRole);
        table.Add("loginPlayer", LogIn);
        table.Add("logout", LogOut);
    }

    private int ListRoles(IPlayer player, SpObject args, SpObject reply)
    {
        SpObject list = ProtoHelper.GetObj();
        // The request names the server that the player has chosen. All servers in the game's list are this one, with one
        // world, so the player finds all heroes on each of them.
        foreach (Role role in world.Roles.GetRoles(player.User).TakeLast(MAX_ROLES))
            list.Append(Describe(role));
        reply.Insert("playerList", list);
        return 0;
    }

    private int CreateRole(IPlayer player, SpObject args, SpObject reply)
    {
        string name = args["name"]?.AsString() ?? "";
        if (name.Length > MAX_NAME_LENGTH || !TextPatterns.Name().IsMatch(name))
            return Refusal.WRONG_NAME;
        int calling = args.GetRequired("prof").AsInt();
        if (Tables.Find<PlayerConfig>(ResourceDefine.PlayerCfg, calling) is null)
            return Refusal.NO_SUCH_ROLE;
        if (world.Roles.IsNameTaken(name))
            return Refusal.NAME_TAKEN;
        if (world.Roles.GetRoles(player.User).Count >= MAX_ROLES)
            return Refusal.TOO_MANY_ROLES;
        var role = new Role
        {
            Name = name,
            Prof = calling,
            ServerId = args.GetRequired("serverId").AsInt(),
            SceneId = world.StartPlace.Id,
            Created = DateTimeOffset.UtcNow.ToUnixTimeSeconds(),
        };
        world.Roles.Add(player.User, role);
        reply.Insert("player", Describe(role));
        return 0;
    }

    private int LogIn(IPlayer player, SpObject args, SpObject reply)
    {
        long id = args.GetRequired("playerId").AsLong();
        if (world.Roles.GetRoles(player.User).FirstOrDefault(role => role.Id == id) is not { } chosen)
            return Refusal.NO_SUCH_ROLE;
        world.Join(player, chosen);
        return 0;
    }

    private int LogOut(Hero hero, SpObject args, SpObject reply)
    {
        world.Leave(hero.Player!);
        return 0;
    }

    private SpObject Describe(Role role)
    {
        SpObject record = ProtoHelper.GetObj();
        record.Insert("id", role.Id);
        record.Insert("name", role.Name);
        record.Insert("prof", role.Prof);
        record.Insert("level", role.Level);
        // The current content may lack the place where the hero was, and clients couldn't enter it.
        record.Insert("sceneId", World.HasPlace(role.SceneId) ? role.SceneId : world.StartPlace.Id);
        record.Insert("createSrvId", role.ServerId);
        record.Insert("registTime", role.Created);
        record.Insert("magicalList", role.DescribeWornItems());
        return record;
    }
}
