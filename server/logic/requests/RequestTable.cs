namespace Kestrun.Server;

/// <summary>Handles a request and fills its reply.</summary>
/// <typeparam name="TPlayer"><see cref="IPlayer"/>, or <see cref="Hero"/> for requests that need one.</typeparam>
/// <returns>0 for success, or one of <see cref="Refusal"/>.</returns>
internal delegate int RequestHandler<in TPlayer>(TPlayer player, SpObject args, SpObject reply);

/// <summary>All requests of clients, by their names in the schemas, with the methods that handle them.</summary>
internal sealed class RequestTable
{
    private readonly Dictionary<string, RequestHandler<IPlayer>> mHandlers = [];
    private readonly World mWorld;
    private readonly HashSet<string> mUnknownRequests = [];

    public RequestTable(World world)
    {
        mWorld = world;
        ClockRequests.AddTo(this);
        new RoleRequests(world).AddTo(this);
        new SceneRequests(world).AddTo(this);
        MotionRequests.AddTo(this);
        FightRequests.AddTo(this);
        RideRequests.AddTo(this);
        ObjectRequests.AddTo(this);
        GestureRequests.AddTo(this);
        new ChatRequests(world).AddTo(this);
        PickupRequests.AddTo(this);
        DeedRequests.AddTo(this);
    }

    public void Add(string request, RequestHandler<IPlayer> handler) => mHandlers.Add(request, handler);

    /// <summary>Adds a request that only works for players with a hero in the game.</summary>
    public void Add(string request, RequestHandler<Hero> handler) => mHandlers.Add(request, (player, args, reply) =>
        player.Hero is { } hero ? handler(hero, args, reply) : Refusal.NO_SUCH_ROLE);

    /// <summary>
    /// Handles a request, and returns the reply. An unknown request is refused, as it is for players who play alone.
    /// </summary>
    public SpObject Handle(string request, IPlayer player, SpObject args)
    {
        SpObject reply = ProtoHelper.GetObj();
        int code;
        if (mHandlers.TryGetValue(request, out RequestHandler<IPlayer>? handler))
            code = handler(player, args, reply);
        else
        {
            code = Refusal.NOT_NOW;
            if (mUnknownRequests.Add(request))
                mWorld.Report($"the request \"{request}\" has no handler; add one to {nameof(RequestTable)}");
        }
        reply.Insert("retcode", code);
        return reply;
    }
}
