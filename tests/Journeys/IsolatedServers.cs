using System.Reflection;
using Kestrun.Server;
using Newtonsoft.Json.Linq;

namespace Kestrun.Journeys;

/// <summary>
/// Servers that have just been started. What they have read of the game they keep for the whole process, so each lives in a
/// world of its own, see <see cref="GameClient"/>.
/// </summary>
public sealed class IsolatedServers : IDisposable
{
    private readonly LoginServer mLogin;
    private readonly LogicServer mLogic;

    /// <param name="web">Its newest version is what they play.</param>
    /// <param name="roles">The folder of the heroes.</param>
    public IsolatedServers(string package, string web, string roles)
    {
        PublishedVersion.SetCurrent(() => PublishedVersion.OpenNewest(package, web));
        string platform = File.ReadAllText(Path.Combine(package, "platform.txt"));
        var sessions = new Sessions();
        mLogin = new LoginServer(sessions, (string)JObject.Parse(platform)["defaultServerSign"]!);
        mLogic = new LogicServer(sessions, roles, hasClock: false);
    }

    public int LoginPort => mLogin.Port;
    public int LogicPort => mLogic.Port;

    /// <returns>One of this class, but as its own world has it.</returns>
    public static dynamic Start(string package, string web, string roles)
    {
        Assembly world = new GameClient.IsolatedContext().LoadFromAssemblyName(typeof(IsolatedServers).Assembly.GetName());
        return Activator.CreateInstance(world.GetType(typeof(IsolatedServers).FullName!)!, package, web, roles)!;
    }

    public void Step() => mLogic.Step();

    public void Dispose()
    {
        mLogic.Dispose();
        mLogin.Dispose();
    }
}
