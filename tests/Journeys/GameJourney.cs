using System.Diagnostics;
using System.Numerics;
using Engine;
using Engine.Tests;
using Kestrun.Desktop;
using Kestrun.Game;
using Kestrun.Server;
using Newtonsoft.Json.Linq;
using Xunit;

namespace Kestrun.Journeys;

/// <summary>
/// The base of journeys that play the whole client, without a window, against servers of their own. Most call what the
/// scripts would.
/// </summary>
public abstract class GameJourney : WorldTest
{
    protected const string CHANNEL = "publish";

    private static readonly TimeSpan mPatience = TimeSpan.FromSeconds(30);

    // The base constructor asks for the options, which need these.
    private static string mFolder = "";
    private LoginServer mLoginServer = null!;
    private LogicServer mLogicServer = null!;

    protected GameJourney()
    {
        GlobalContext.isTestUpdate = true;
        StartGameServers();
    }

    protected static WebServer Web { get; private set; } = null!;

    protected override HostOptions Options
    {
        get
        {
            mFolder = Directory.CreateTempSubdirectory("kestrun-journey").FullName;
            Web = new WebServer(MakeWebFolder(mFolder));
            return new HostOptions
            {
                PackagePath = Package.CopyFor(Path.Combine(mFolder, "package"), Web.Address),
                DataPath = Path.Combine(mFolder, "data"),
            };
        }
    }

    /// <summary>What installed games update from.</summary>
    /// <param name="folder">Gone after the journey.</param>
    protected virtual string MakeWebFolder(string folder) => Package.WebFolder;

    public override void Dispose()
    {
        if (GlobalContext.currContextType != GlobalContext.ContextType.None)
            GlobalContext.Clean();
        GlobalContext.isTestUpdate = false;
        StopGameServers();
        base.Dispose();
        Web.Dispose();
        Directory.Delete(mFolder, recursive: true);
        GC.SuppressFinalize(this);
    }

    /// <param name="eachFrame">Looks on.</param>
    protected void Start(Action? eachFrame = null)
    {
        Assert.True(FirstScene.Open());
        UntilScene(GlobalConstant.SCENE_LOADING);
        Until(() =>
        {
            eachFrame?.Invoke();
            return Scenes.ActiveName == GlobalConstant.SCENE_LOGIN;
        }, "the login scene");
    }

    /// <summary>What the login window does.</summary>
    protected void LogIn(string role = "Wren")
    {
        ConnectParams connection = KxLuaHelper.GetConnectParam();
        connection.loginServerPort = mLoginServer.Port;
        connection.logicServerPort = mLogicServer.Port;
        connection.user = "journey";
        connection.rolename = role;
        connection.prof = 1;
        KxLuaHelper.SetConnectParam(connection);
        KxLuaHelper.DoSchemeLoginGame();
    }

    protected void UntilScene(string name) => Until(() => Scenes.ActiveName == name, $"the scene \"{name}\"");

    protected void Until(Func<bool> holds, string what)
    {
        for (long start = Stopwatch.GetTimestamp(); !holds(); Thread.Sleep(1))
        {
            if (Stopwatch.GetElapsedTime(start) > mPatience)
            {
                string active = string.Join(", ", GlobalContext.chainNodeMgr.activeNodes);
                Assert.Fail($"still waiting for {what}, at {active}: {GlobalContext.progressInfo.error}");
            }
            Step();
        }
    }

    /// <summary>A question of the client itself: not of the scripts, which may not even be there.</summary>
    /// <returns>What it says.</returns>
    protected string UntilAsked()
    {
        Until(() => SceneObject.Find("msgText").OrNull()?.ActiveInHierarchy == true, "the question");
        Step(2);
        return SceneObject.Find("msgText")!.GetComponent<Text>()!.Value;
    }

    protected void Press(Key key)
    {
        Input.Simulate.Press(key, down: true);
        Step();
        Input.Simulate.Press(key, down: false);
        Step();
    }

    protected void Click(SceneObject element)
    {
        var part = (RectTransform)element.Transform;
        Vector3 middle = part.TransformPoint(new Vector3(part.Rect.Center, 0));
        Input.Simulate.Mouse(new Vector2(middle.X, middle.Y));
        Step();
        Input.Simulate.Button(0, down: true);
        Step();
        Input.Simulate.Button(0, down: false);
        Step();
    }

    /// <summary>With a world in which nobody has any role.</summary>
    protected void StartGameServers()
    {
        string platform = File.ReadAllText(Path.Combine(Package.Folder, "platform.txt"));
        var sessions = new Sessions();
        mLoginServer = new LoginServer(sessions, (string)JObject.Parse(platform)["defaultServerSign"]!);
        mLogicServer = new LogicServer(sessions);
        Web.ListServers(mLoginServer, mLogicServer);
    }

    protected void StopGameServers()
    {
        mLoginServer.Dispose();
        mLogicServer.Dispose();
    }
}
