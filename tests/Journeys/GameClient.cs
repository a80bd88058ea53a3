using System.Collections.Concurrent;
using System.Numerics;
using System.Reflection;
using System.Runtime.Loader;
using Engine;

namespace Kestrun.Journeys;

/// <summary>
/// One of several whole clients in this process. Engine and client keep much for the whole process, so each friend has both for
/// himself, and a <see cref="IsolatedClient"/> in there.
/// </summary>
internal sealed class GameClient : IDisposable
{
    private const int HOLLOW = 5001;

    /// <summary>Those that nobody uses just now. What is compiled in them serves the next friend.</summary>
    private static readonly ConcurrentBag<IsolatedContext> mFree = [];

    private readonly IsolatedContext mWorld = mFree.TryTake(out IsolatedContext? free) ? free : new IsolatedContext();
    private readonly object mSeat;

    /// <param name="isAlone">He plays by himself, without a logic server.</param>
    public GameClient(string name, string package, string data, string web, bool isAlone = false)
    {
        Name = name;
        IsSinglePlayer = isAlone;
        Type seat = mWorld.LoadFromAssemblyName(typeof(IsolatedClient).Assembly.GetName()).GetType(typeof(IsolatedClient).FullName!)!;
        mSeat = Activator.CreateInstance(seat, package, data, web, isAlone)!;
    }

    public string Name { get; }
    public bool IsSinglePlayer { get; }
    /// <summary>His own client says what blows cost and how he is: he is alone, or in the hollow.</summary>
    public bool SimulatesHero => IsSinglePlayer || PlaceId == HOLLOW;
    public string SceneName => GetRecording<string>("get_SceneName");
    public string Errors => GetRecording<string>("get_Errors");
    public long HeroId => GetRecording<long>("get_HeroId");
    public int PlaceId => GetRecording<int>("get_PlaceId");
    public bool IsInGame => GetRecording<bool>("get_IsInGame");
    public int AnsweredPings => GetRecording<int>("get_AnsweredPings");

    public void Dispose()
    {
        ((IDisposable)mSeat).Dispose();
        mFree.Add(mWorld);
    }

    public void Step(float seconds) => GetRecording(nameof(IsolatedClient.Step), seconds);
    public void LogIn(int loginPort, int logicPort, int calling) =>
        GetRecording(nameof(IsolatedClient.LogIn), loginPort, logicPort, Name, calling);
    public void Enter() => GetRecording(nameof(IsolatedClient.Enter));
    public void SendPing() => GetRecording(nameof(IsolatedClient.SendPing));
    /// <inheritdoc cref="IsolatedClient.TrySendPing"/>
    public bool TrySendPing() => GetRecording<bool>(nameof(IsolatedClient.TrySendPing));
    /// <inheritdoc cref="IsolatedClient.ReceiveMessages"/>
    public bool ReceiveMessages() => GetRecording<bool>(nameof(IsolatedClient.ReceiveMessages));
    public bool IsQuestionOpen => GetRecording<bool>("get_IsQuestionOpen");
    public void DropConnection() => GetRecording(nameof(IsolatedClient.DropConnection));
    public void StepAfterPause(float seconds) => GetRecording(nameof(IsolatedClient.StepAfterPause), seconds);
    /// <summary>His machine gives him no frames.</summary>
    public bool IsPaused { get; set; }
    /// <summary>He is on the way in once more.</summary>
    public bool IsReconnecting { get; set; }

    public void Press(Key key, bool down) => GetRecording(nameof(IsolatedClient.Press), (int)key, down);
    public void RunScript(string script) => GetRecording(nameof(IsolatedClient.RunScript), script);

    /// <inheritdoc cref="IsolatedClient.StartRecording"/>
    public void StartRecording((string Name, long Id)[] fighters) => GetRecording(nameof(IsolatedClient.StartRecording), [fighters]);

    /// <inheritdoc cref="IsolatedClient.GetRecording"/>
    public Dictionary<string, string> GetRecording() => GetRecording<Dictionary<string, string>>(nameof(IsolatedClient.GetRecording));

    public void ThrowHero(float away, float seconds) => GetRecording(nameof(IsolatedClient.ThrowHero), away, seconds);
    /// <inheritdoc cref="IsolatedClient.MoveHero"/>
    public void MoveHero(Vector3 place) => GetRecording(nameof(IsolatedClient.MoveHero), place);
    /// <inheritdoc cref="IsolatedClient.CreateMonster"/>
    public long CreateMonster(int row, Vector3 place) => GetRecording<long>(nameof(IsolatedClient.CreateMonster), row, place);

    /// <inheritdoc cref="IsolatedClient.FindVisibleFighters"/>
    public List<(long Id, Vector3 Place, int State, bool IsShown)> FindVisibleFighters(long[] fighters) =>
        GetRecording<List<(long, Vector3, int, bool)>>(nameof(IsolatedClient.FindVisibleFighters), fighters);

    /// <inheritdoc cref="IsolatedClient.IsShownOnce"/>
    public bool IsShownOnce(long id, long rider) => GetRecording<bool>(nameof(IsolatedClient.IsShownOnce), id, rider);

    /// <inheritdoc cref="IsolatedClient.CountArrows"/>
    public int CountArrows() => GetRecording<int>(nameof(IsolatedClient.CountArrows));

    /// <inheritdoc cref="IsolatedClient.GetEntityState"/>
    public (Vector3 Place, Vector3 Forward, Dictionary<string, string> Traits) GetEntityState(long id) =>
        GetRecording<(Vector3, Vector3, Dictionary<string, string>)>(nameof(IsolatedClient.GetEntityState), id);

    private void GetRecording(string what, params object[] values) => GetRecording<object?>(what, values);

    private T GetRecording<T>(string what, params object[] values) => (T)mSeat.GetType().InvokeMember(what,
        BindingFlags.InvokeMethod | BindingFlags.Public | BindingFlags.Instance | BindingFlags.DoNotWrapExceptions,
        null, mSeat, values, null)!;

    /// <summary>All else is the same for everybody.</summary>
    internal sealed class IsolatedContext() : AssemblyLoadContext("friend")
    {
        private static readonly Type[] mTypes =
            [typeof(IsolatedClient), typeof(Host), typeof(GlobalContext), typeof(Desktop.FirstScene), typeof(Server.LogicServer)];

        private static readonly HashSet<string> mOwn = [.. mTypes
            .Select(type => type.Assembly.GetName().Name!), "Lua"];

        protected override Assembly? Load(AssemblyName name) => mOwn.Contains(name.Name!)
            ? LoadFromAssemblyPath(Path.Combine(AppContext.BaseDirectory, name.Name + ".dll"))
            : null;
    }
}
