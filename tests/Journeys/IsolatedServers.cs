using System.Reflection;
using Kestrun.Server;
using Newtonsoft.Json.Linq;

namespace Kestrun.Journeys;

/// <summary>
/// A login and a logic server that have read a certain version of the game. Servers keep what they have read in static members, so each new
/// version needs its own copies of the assemblies, see <see cref="GameClient"/>.
/// </summary>
public sealed class IsolatedServers : IDisposable
{
    private readonly LoginServer mLoginServer;
    private readonly LogicServer mLogicServer;

    /// <param name="package">The folder of the packed game.</param>
    /// <param name="web">The folder with the updates. The servers use the newest version there.</param>
    /// <param name="roles">The folder with the players' heroes.</param>
    public IsolatedServers(string package, string web, string roles)
    {
        PublishedVersion.SetCurrent(() => PublishedVersion.OpenNewest(package, web));
        string platform = File.ReadAllText(Path.Combine(package, "platform.txt"));
        var sessions = new Sessions();
        mLoginServer = new LoginServer(sessions, (string)JObject.Parse(platform)["defaultServerSign"]!);
        mLogicServer = new LogicServer(sessions, roles, hasClock: false);
    }

    public int LoginPort => mLoginServer.Port;
    public int LogicPort => mLogicServer.Port;

    /// <summary>Creates an object of this class from new copies of the assemblies. It is another type there, so it can't be cast.</summary>
    public static dynamic Start(string package, string web, string roles)
    {
        Assembly assembly = new GameClient.IsolatedContext().LoadFromAssemblyName(typeof(IsolatedServers).Assembly.GetName());
        return Activator.CreateInstance(assembly.GetType(typeof(IsolatedServers).FullName!)!, package, web, roles)!;
    }

    public void Step() => mLogicServer.Step();

    public void Dispose()
    {
        mLogicServer.Dispose();
        mLoginServer.Dispose();
    }
}
