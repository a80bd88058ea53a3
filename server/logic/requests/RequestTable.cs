namespace Kestrun.Server;

/// <summary>Answers a request by filling its reply.</summary>
/// <returns>0, or one of <see cref="Refusal"/>.</returns>
internal delegate int Answer<in TAsker>(TAsker asker, SpObject args, SpObject reply);

/// <summary>What clients may ask for, by the names of the schemas, and who answers.</summary>
internal sealed class RequestTable
{
    private readonly Dictionary<string, Answer<IPlayer>> mAnswers = [];
    private readonly World mWorld;
    private readonly HashSet<string> mMissed = [];

    public RequestTable(World world)
    {
        mWorld = world;
        ClockRequests.AddTo(this);
        new RoleRequests(world).AddTo(this);
        new SceneRequests(world).AddTo(this);
        MotionRequests.AddTo(this);
        FightRequests.AddTo(this);
        RideRequests.AddTo(this);
        BlessingRequests.AddTo(this);
        GestureRequests.AddTo(this);
        new TalkRequests(world).AddTo(this);
        ThingRequests.AddTo(this);
        DeedRequests.AddTo(this);
    }

    public void Add(string request, Answer<IPlayer> answer) => mAnswers.Add(request, answer);

    /// <summary>A request that makes sense only in the game.</summary>
    public void Add(string request, Answer<Hero> answer) => mAnswers.Add(request, (player, args, reply) =>
        player.Hero is { } hero ? answer(hero, args, reply) : Refusal.NO_SUCH_ROLE);

    /// <summary>A request that nobody answers is refused, as for who plays alone.</summary>
    public SpObject Answer(string request, IPlayer player, SpObject args)
    {
        SpObject reply = ProtoHelper.GetObj();
        int code;
        if (mAnswers.TryGetValue(request, out Answer<IPlayer>? answer))
            code = answer(player, args, reply);
        else
        {
            code = Refusal.NOT_NOW;
            if (mMissed.Add(request))
                mWorld.Report($"nobody answers the request \"{request}\"");
        }
        reply.Insert("retcode", code);
        return reply;
    }
}
