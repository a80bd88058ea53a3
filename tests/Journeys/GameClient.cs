using System.Collections.Concurrent;
using System.Numerics;
using System.Reflection;
using System.Runtime.Loader;
using Engine;

namespace Kestrun.Journeys;

/// <summary>
/// One of several whole game clients in this process. Engine and client keep much of their state in static members, so each game client
/// loads both assemblies again, with an <see cref="IsolatedClient"/> among them. This class forwards its calls to that object.
/// </summary>
internal sealed class GameClient : IDisposable
{
    private const int HOLLOW = 5001;

    /// <summary>Contexts that no client uses at the moment. They are used again, because their code is compiled already.</summary>
    private static readonly ConcurrentBag<IsolatedContext> mFreeContexts = [];

    private readonly IsolatedContext mContext = mFreeContexts.TryTake(out IsolatedContext? free) ? free : new IsolatedContext();
    /// <summary>The <see cref="IsolatedClient"/> in that context. Here it has another type of the same name, so it can't be cast.</summary>
    private readonly object mClient;

    /// <param name="package">The folder of the packed game.</param>
    /// <param name="data">The folder for the client's own files.</param>
    /// <param name="web">The address of the web server.</param>
    /// <param name="isSinglePlayer">True if this client plays without a logic server.</param>
    public GameClient(string name, string package, string data, string web, bool isSinglePlayer = false)
    {
        Name = name;
        IsSinglePlayer = isSinglePlayer;
        Type clientType = mContext.LoadFromAssemblyName(typeof(IsolatedClient).Assembly.GetName())
            .GetType(typeof(IsolatedClient).FullName!)!;
        mClient = Activator.CreateInstance(clientType, package, data, web, isSinglePlayer)!;
    }

    /// <summary>The name of the player's account and hero.</summary>
    public string Name { get; }
    public bool IsSinglePlayer { get; }

    /// <summary>
    /// True if the hero's health and buffs are decided by this client: in single-player, and in the hollow, where each player fights alone.
    /// </summary>
    public bool SimulatesHero => IsSinglePlayer || PlaceId == HOLLOW;

    /// <summary>True while the test runs no frames of this client, as on a machine that hangs.</summary>
    public bool IsPaused { get; set; }
    /// <summary>True while this client logs in again after a lost connection.</summary>
    public bool IsReconnecting { get; set; }

    public string SceneName => Get<string>(nameof(IsolatedClient.SceneName));
    public string Errors => Get<string>(nameof(IsolatedClient.Errors));
    public long HeroId => Get<long>(nameof(IsolatedClient.HeroId));
    public int PlaceId => Get<int>(nameof(IsolatedClient.PlaceId));
    public bool IsInGame => Get<bool>(nameof(IsolatedClient.IsInGame));
    public int AnsweredPings => Get<int>(nameof(IsolatedClient.AnsweredPings));
    public bool IsQuestionOpen => Get<bool>(nameof(IsolatedClient.IsQuestionOpen));

    public void Dispose()
    {
        ((IDisposable)mClient).Dispose();
        mFreeContexts.Add(mContext);
    }

    public void Step(float seconds) => Call(nameof(IsolatedClient.Step), seconds);
    /// <inheritdoc cref="IsolatedClient.StepAfterPause"/>
    public void StepAfterPause(float seconds) => Call(nameof(IsolatedClient.StepAfterPause), seconds);

    public void LogIn(int loginPort, int logicPort, int calling) =>
        Call(nameof(IsolatedClient.LogIn), loginPort, logicPort, Name, calling);

    public void Enter() => Call(nameof(IsolatedClient.Enter));
    /// <inheritdoc cref="IsolatedClient.SendPing"/>
    public void SendPing() => Call(nameof(IsolatedClient.SendPing));
    /// <inheritdoc cref="IsolatedClient.TrySendPing"/>
    public bool TrySendPing() => Call<bool>(nameof(IsolatedClient.TrySendPing));
    /// <inheritdoc cref="IsolatedClient.ReceiveMessages"/>
    public bool ReceiveMessages() => Call<bool>(nameof(IsolatedClient.ReceiveMessages));
    public void DropConnection() => Call(nameof(IsolatedClient.DropConnection));

    public void Press(Key key, bool down) => Call(nameof(IsolatedClient.Press), (int)key, down);
    public void RunScript(string script) => Call(nameof(IsolatedClient.RunScript), script);

    /// <inheritdoc cref="IsolatedClient.StartRecording"/>
    public void StartRecording((string Name, long Id)[] fighters) => Call(nameof(IsolatedClient.StartRecording), [fighters]);

    /// <inheritdoc cref="IsolatedClient.GetRecording"/>
    public Dictionary<string, string> GetRecording() => Call<Dictionary<string, string>>(nameof(IsolatedClient.GetRecording));

    /// <inheritdoc cref="HeroControl.ThrowHero"/>
    public void ThrowHero(float distance, float seconds) => Call(nameof(IsolatedClient.ThrowHero), distance, seconds);
    /// <inheritdoc cref="IsolatedClient.MoveHero"/>
    public void MoveHero(Vector3 position) => Call(nameof(IsolatedClient.MoveHero), position);
    /// <inheritdoc cref="IsolatedClient.CreateMonster"/>
    public long CreateMonster(int row, Vector3 position) => Call<long>(nameof(IsolatedClient.CreateMonster), row, position);

    /// <inheritdoc cref="IsolatedClient.FindVisibleFighters"/>
    public List<(long Id, Vector3 Position, int State, bool IsShown)> FindVisibleFighters(long[] ids) =>
        Call<List<(long, Vector3, int, bool)>>(nameof(IsolatedClient.FindVisibleFighters), ids);

    /// <inheritdoc cref="IsolatedClient.IsShownOnce"/>
    public bool IsShownOnce(long playerId, long driverId) => Call<bool>(nameof(IsolatedClient.IsShownOnce), playerId, driverId);

    /// <inheritdoc cref="IsolatedClient.CountArrows"/>
    public int CountArrows() => Call<int>(nameof(IsolatedClient.CountArrows));

    /// <inheritdoc cref="IsolatedClient.GetEntityState"/>
    public (Vector3 Position, Vector3 Forward, Dictionary<string, string> Properties) GetEntityState(long id) =>
        Call<(Vector3, Vector3, Dictionary<string, string>)>(nameof(IsolatedClient.GetEntityState), id);

    private T Get<T>(string property) => Call<T>("get_" + property);

    private void Call(string method, params object[] arguments) => Call<object?>(method, arguments);

    private T Call<T>(string method, params object[] arguments) => (T)mClient.GetType().InvokeMember(method,
        BindingFlags.InvokeMethod | BindingFlags.Public | BindingFlags.Instance | BindingFlags.DoNotWrapExceptions,
        binder: null, mClient, arguments, culture: null)!;

    /// <summary>Loads its own copies of the game's assemblies, with their own static members, and shares all others.</summary>
    /// <param name="changedAssemblies">A folder with changed versions of some of the game's assemblies, or null.</param>
    internal sealed class IsolatedContext(string? changedAssemblies = null) : AssemblyLoadContext("game client")
    {
        private static readonly Type[] mIsolatedTypes =
            [typeof(IsolatedClient), typeof(Host), typeof(GlobalContext), typeof(Desktop.FirstScene), typeof(Server.LogicServer)];

        private static readonly HashSet<string> mIsolatedAssemblies =
            [.. mIsolatedTypes.Select(type => type.Assembly.GetName().Name!), "Lua"];

        protected override Assembly? Load(AssemblyName name)
        {
            if (!mIsolatedAssemblies.Contains(name.Name!))
                return null;
            string file = name.Name + ".dll";
            string? changed = changedAssemblies is null ? null : Path.Combine(changedAssemblies, file);
            return LoadFromAssemblyPath(File.Exists(changed) ? changed : Path.Combine(AppContext.BaseDirectory, file));
        }
    }
}
