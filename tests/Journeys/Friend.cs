using System.Collections.Concurrent;
using System.Numerics;
using System.Reflection;
using System.Runtime.Loader;
using Engine;

namespace Kestrun.Journeys;

/// <summary>
/// One of several whole clients in this process. Engine and client keep much for the whole process, so each friend has both for
/// himself, and a <see cref="Seat"/> in there.
/// </summary>
internal sealed class Friend : IDisposable
{
    private const int HOLLOW = 5001;

    /// <summary>Those that nobody uses just now. What is compiled in them serves the next friend.</summary>
    private static readonly ConcurrentBag<OwnWorld> mFree = [];

    private readonly OwnWorld mWorld = mFree.TryTake(out OwnWorld? free) ? free : new OwnWorld();
    private readonly object mSeat;

    /// <param name="isAlone">He plays by himself, without a logic server.</param>
    public Friend(string name, string package, string data, string web, bool isAlone = false)
    {
        Name = name;
        IsAlone = isAlone;
        Type seat = mWorld.LoadFromAssemblyName(typeof(Seat).Assembly.GetName()).GetType(typeof(Seat).FullName!)!;
        mSeat = Activator.CreateInstance(seat, package, data, web, isAlone)!;
    }

    public string Name { get; }
    public bool IsAlone { get; }
    /// <summary>His own client says what blows cost and how he is: he is alone, or in the hollow.</summary>
    public bool Decides => IsAlone || Place == HOLLOW;
    public string Stage => Tell<string>("get_Stage");
    public string Errors => Tell<string>("get_Errors");
    public long Hero => Tell<long>("get_Hero");
    public int Place => Tell<int>("get_Place");
    public bool IsThere => Tell<bool>("get_IsThere");
    public int Answered => Tell<int>("get_Answered");

    public void Dispose()
    {
        ((IDisposable)mSeat).Dispose();
        mFree.Add(mWorld);
    }

    public void Step(float seconds) => Tell(nameof(Seat.Step), seconds);
    public void LogIn(int loginPort, int logicPort, int calling) => Tell(nameof(Seat.LogIn), loginPort, logicPort, Name, calling);
    public void Enter() => Tell(nameof(Seat.Enter));
    public void Ask() => Tell(nameof(Seat.Ask));
    /// <inheritdoc cref="Seat.TryAsk"/>
    public bool TryAsk() => Tell<bool>(nameof(Seat.TryAsk));
    /// <inheritdoc cref="Seat.Listen"/>
    public bool Listen() => Tell<bool>(nameof(Seat.Listen));
    public bool IsAsked => Tell<bool>("get_IsAsked");
    public void LoseConnection() => Tell(nameof(Seat.LoseConnection));
    public void Wake(float seconds) => Tell(nameof(Seat.Wake), seconds);
    /// <summary>His machine gives him no frames.</summary>
    public bool IsAsleep { get; set; }
    /// <summary>He is on the way in once more.</summary>
    public bool IsReturning { get; set; }

    public void Press(Key key, bool down) => Tell(nameof(Seat.Press), (int)key, down);
    public void Run(string script) => Tell(nameof(Seat.Run), script);

    /// <inheritdoc cref="Seat.Watch"/>
    public void Watch((string Name, long Id)[] fighters) => Tell(nameof(Seat.Watch), [fighters]);

    /// <inheritdoc cref="Seat.Tell"/>
    public Dictionary<string, string> Tell() => Tell<Dictionary<string, string>>(nameof(Seat.Tell));

    public void Throw(float away, float seconds) => Tell(nameof(Seat.Throw), away, seconds);
    /// <inheritdoc cref="Seat.Put"/>
    public void Put(Vector3 place) => Tell(nameof(Seat.Put), place);
    /// <inheritdoc cref="Seat.Bring"/>
    public long Bring(int row, Vector3 place) => Tell<long>(nameof(Seat.Bring), row, place);

    /// <inheritdoc cref="Seat.Look"/>
    public List<(long Id, Vector3 Place, int State, bool IsShown)> Look(long[] fighters) =>
        Tell<List<(long, Vector3, int, bool)>>(nameof(Seat.Look), fighters);

    /// <inheritdoc cref="Seat.IsSeen"/>
    public bool IsSeen(long id, long rider) => Tell<bool>(nameof(Seat.IsSeen), id, rider);

    /// <inheritdoc cref="Seat.CountArrows"/>
    public int CountArrows() => Tell<int>(nameof(Seat.CountArrows));

    /// <inheritdoc cref="Seat.See"/>
    public (Vector3 Place, Vector3 Forward, Dictionary<string, string> Traits) See(long id) =>
        Tell<(Vector3, Vector3, Dictionary<string, string>)>(nameof(Seat.See), id);

    private void Tell(string what, params object[] values) => Tell<object?>(what, values);

    private T Tell<T>(string what, params object[] values) => (T)mSeat.GetType().InvokeMember(what,
        BindingFlags.InvokeMethod | BindingFlags.Public | BindingFlags.Instance | BindingFlags.DoNotWrapExceptions,
        null, mSeat, values, null)!;

    /// <summary>All else is the same for everybody.</summary>
    internal sealed class OwnWorld() : AssemblyLoadContext("friend")
    {
        private static readonly Type[] mTypes =
            [typeof(Seat), typeof(Host), typeof(GlobalContext), typeof(Desktop.FirstScene), typeof(Server.LogicServer)];

        private static readonly HashSet<string> mOwn = [.. mTypes
            .Select(type => type.Assembly.GetName().Name!), "Lua"];

        protected override Assembly? Load(AssemblyName name) => mOwn.Contains(name.Name!)
            ? LoadFromAssemblyPath(Path.Combine(AppContext.BaseDirectory, name.Name + ".dll"))
            : null;
    }
}
