using Engine;
using Kestrun.Game;
using Kestrun.Server;
using ContextType = Kestrun.GlobalContext.ContextType;

namespace Kestrun.Tests.Net;

/// <summary>The base of tests that let the real client talk over real sockets, frame by frame.</summary>
public abstract class NetTest : ClientTest
{
    protected const string SIGN = "12345";

    protected NetTest()
    {
        WritePackageFile("platform.txt", $$"""
            { "channelKey": "publish", "platformId": 1, "defaultServerSign": "{{SIGN}}" }
            """);
        ResourceHelper.Loader = LoadSchema;
        GlobalContext.Init(ContextType.Start);
        GlobalContext.logManager.LoadPlatFormCfg();
        GlobalContext.platformManager.PreLoad();
        // The channel's last login outlives the manager.
        GlobalContext.platformManager.DoClean();
        GlobalContext.platformManager.DoLoad();
        GlobalContext.Init(ContextType.Update);
        Step();
    }

    protected static LoginManager Login => GlobalContext.loginManager;
    protected static NetworkManager Network => GlobalContext.networkManager;
    protected static ProtoManager Proto => GlobalContext.protoManager;

    /// <summary>Slow enough that what goes over the network comes before time-outs do.</summary>
    protected override float Pace => 0.01f;

    protected override void OnStep(float seconds) => Echo.Wait();

    /// <summary>Everything of an event that is raised from now on.</summary>
    protected static List<object?[]> Listen(KxEventType type)
    {
        var heard = new List<object?[]>();
        GlobalContext.eventDispatcher.Register(type, args => heard.Add(args));
        GlobalContext.eventDispatcher.Register(type, (long a) => heard.Add([a]));
        GlobalContext.eventDispatcher.Register(type, (long a, bool b) => heard.Add([a, b]));
        return heard;
    }

    /// <summary>The schemas that the server has too.</summary>
    private static EngineObject? LoadSchema(string path, Type type, bool keep) =>
        path.StartsWith("Proto/", StringComparison.Ordinal)
            ? new TextAsset(path, PublishedVersion.Current.Read(path))
            : null;
}
