using Engine;
using Kestrun.Game;
using Kestrun.Server;
using ContextType = Kestrun.GlobalContext.ContextType;

namespace Kestrun.Tests.Net;

/// <summary>The base of tests in which the real client communicates over real sockets, frame by frame.</summary>
public abstract class NetTest : ClientTest
{
    /// <summary>The signature that the login server expects from clients without an SDK.</summary>
    protected const string SIGN = "12345";
    protected const string HERO_NAME = "Rowan";
    /// <summary>The ID of the hero's calling.</summary>
    protected const int CALLING = 2;
    protected const int SERVER_ID = 7;

    protected NetTest()
    {
        WritePackageFile("platform.txt", $$"""
            { "channelKey": "publish", "platformId": 1, "defaultServerSign": "{{SIGN}}" }
            """);
        ResourceHelper.Loader = LoadSchema;
        GlobalContext.Init(ContextType.Start);
        GlobalContext.logManager.LoadPlatFormCfg();
        GlobalContext.platformManager.PreLoad();
        // Remove the channel's last login, which is static and may come from another test.
        GlobalContext.platformManager.DoClean();
        GlobalContext.platformManager.DoLoad();
        GlobalContext.Init(ContextType.Update);
        Step();
    }

    protected static LoginManager Login => GlobalContext.loginManager;
    protected static NetworkManager Network => GlobalContext.networkManager;
    protected static ProtoManager Proto => GlobalContext.protoManager;

    /// <summary>The game's time runs slowly, so that replies arrive before the client's time limits end.</summary>
    protected override float FrameTime => 0.01f;

    protected override void OnStep(float seconds) => LoopbackEcho.WaitForRoundTrip();

    /// <summary>Sets the ports of the local servers, and the account and role with which the client logs in.</summary>
    protected static void SetConnectParams(int loginPort, int logicPort) => ConnectHelper.connectParams = new ConnectParams(
        loginServer: "127.0.0.1", loginPort, logicServer: "127.0.0.1", logicPort, user: "player", $"{SERVER_ID}",
        serverName: "Valley", HERO_NAME, CALLING, sceneId: 999, masterId: "0");

    /// <summary>Returns a list that receives the arguments of each event of this type from now on.</summary>
    protected static List<object?[]> RecordEvents(KxEventType type)
    {
        var events = new List<object?[]>();
        GlobalContext.eventDispatcher.Register(type, args => events.Add(args));
        GlobalContext.eventDispatcher.Register(type, (long a) => events.Add([a]));
        GlobalContext.eventDispatcher.Register(type, (long a, bool b) => events.Add([a, b]));
        return events;
    }

    /// <summary>Loads the schemas that the server also uses. Returns null for all other assets.</summary>
    private static EngineObject? LoadSchema(string path, Type type, bool keep)
    {
        if (!path.StartsWith("Proto/", StringComparison.Ordinal))
            return null;
        return new TextAsset(path, PublishedVersion.Current.Read(path));
    }
}
