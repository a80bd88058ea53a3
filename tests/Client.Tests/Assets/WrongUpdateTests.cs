using System.Text;
using Engine;
using Kestrun.Game;
using Kestrun.Packer;
using Kestrun.Server;
using Newtonsoft.Json.Linq;
using ContextType = Kestrun.GlobalContext.ContextType;

namespace Kestrun.Tests.Assets;

/// <summary>
/// Faulty updates must never prevent the next update, nor playing offline. Each test starts the client several times,
/// up to the login scene. The packer refuses some of these faults, but a game may have received such an update in
/// another way.
/// </summary>
public sealed class WrongUpdateTests : WorldTest
{
    private const string CONFIG = "Assets/Resources/Config/config.txt";
    private const string TEXTS = "Assets/Resources/Config/Msg/en/main.txt";
    private const string TABLE = "Assets/Resources/Config/stream/functionablist.bytes";
    private const string MAIN_SCRIPT = "Main.lua";
    /// <summary>A version gets this number of tries, see <see cref="VersionMgr"/>.</summary>
    private const int MAX_FAILURES = 2;
    /// <summary>The value of <see cref="VersionInUse"/> if the client uses the package's content, and no update.</summary>
    private const int PACKAGE = 0;

    /// <summary>
    /// The faults, each with the changed bundles and with the change of the version file. The texts are part of
    /// messages such as "still waiting for the login after no texts".
    /// </summary>
    private static readonly (string Name, Dictionary<string, byte[]> Bundles, Action<JObject>? ChangeVersionFile)[] mFaults =
    [
        ("texts saved as UTF-16", Change(TEXTS, Encoding.Unicode.GetBytes("\uFEFF{ \"21\": \"Loading\" }")), null),
        ("a text that is a number", Change(TEXTS, """{ "21": 5 }"""), null),
        ("a text without a code", Change(TEXTS, """{ "loading": "Loading" }"""), null),
        ("no texts", Change(TEXTS, ""), null),
        ("parameters saved as UTF-16", Change(CONFIG, Encoding.Unicode.GetBytes("\uFEFF{ \"langId\": \"en\" }")), null),
        ("parameters with a missing brace", Change(CONFIG, """{ "langId": "en" """), null),
        ("no parameters", Change(CONFIG, ""), null),
        ("an unknown language", Change(CONFIG, """{ "langId": "xx" }"""), null),
        ("a scene that isn't a number", Change(CONFIG, """{ "langId": "en", "newBiewMapId": "nowhere" }"""), null),
        ("a switch that is a list", Change(CONFIG, """{ "langId": "en", "isCleanLuaCache": [1] }"""), null),
        ("a limit that isn't a number", Change(CONFIG, """{ "langId": "en", "maxABLoadingCount": "many" }"""), null),
        ("a wrong parameter of a start step", Change(CONFIG, """{ "langId": "en", "skipUpdate": "yes" }"""), null),
        ("an unreachable content server", Change(CONFIG, """{ "langId": "en", "cdn": "http://127.0.0.1:1/" }"""), null),
        ("a content server without a URL", Change(CONFIG, """{ "langId": "en", "cdn": "soon" }"""), null),
        ("an invalid table", Change(TABLE, "no table"), null),
        ("an invalid bundle", new() { ["resources_config_stream.assets"] = [1, 2, 3] }, null),
        ("an invalid manifest", new() { [ResMgr.AB_MANIFEST_NAME] = [1, 2, 3] }, null),
        ("a manifest without a list of dependencies", ChangeDependencies("null"), null),
        ("a bundle that depends on itself", ChangeDependencies($"[\"{GetBundleName(CONFIG)}\"]"), null),
        ("a dependency that doesn't exist", ChangeDependencies("[\"resources_none.assets\"]"), null),
        ("scripts that throw an error", Change(MAIN_SCRIPT, "error('no')"), null),
        ("scripts with a syntax error", Change(MAIN_SCRIPT, "end"), null),
        ("no main script", Change("Other.lua", ""), null),
        ("scripts that always log in again",
            Change(MAIN_SCRIPT, "function Kestrun.KxLuaCore.onEvent() Kestrun.KxLuaHelper.Relogin() end"), null),
        ("wrong texts and a background file", Change(TEXTS, """{ "21": 5 }"""), AddBackgroundFile),
        ("only confidential files", [],
            version => version["conf"] = new JArray(version["resources"]!.Select(file => file["name"]))),
        ("an unknown bundle to load first", [],
            version => version["init_preload_list"] = new JArray("resources_none.assets")),
        ("bundles without names to load first", [],
            version => version["init_preload_list"] = new JArray(JValue.CreateNull(), 5)),
        ("bundles without names for the login", [],
            version => version["login_preload_list"] = new JArray(JValue.CreateNull())),
        ("no script bundle", [], version => version["lua"] = new JArray()),
        ("no bundles", [], version => version["resources"] = new JArray()),
        ("a file without a checksum", [], version => version["resources"]![0]!["md5"] = JValue.CreateNull()),
        ("a size that isn't a number", [], version => version["resources"]![0]!["size"] = "large"),
        ("a file that is listed twice", [],
            version => ((JArray)version["resources"]!).Add(version["resources"]![0]!)),
        ("a list of files that is a text", [], version => version["resources"] = "none"),
    ];

    // A field initializer, because the engine asks for the game's folders before the constructor runs.
    private readonly SampleGame mGame = new();
    /// <summary>The newest version on the server.</summary>
    private int mVersion = 1;
    private int mFramesWithLoginWindow;

    protected override HostOptions Options => new() { PackagePath = mGame.PackageFolder, DataPath = mGame.DataFolder };

    /// <summary>The file that a start leaves behind if it doesn't reach its first window.</summary>
    private string MarkerFile => Path.Combine(mGame.WritableFolder, "starting.txt");

    /// <summary>
    /// The version of the parameters in use. Each valid update has its own number there, and the package has 0.
    /// </summary>
    private static int VersionInUse => ConfigHelper.GetParamConfig()!.GetInt("news", 0);

    [Fact]
    public void After_any_faulty_update_the_player_can_play_offline_and_gets_the_next_update()
    {
        // Each fault logs its own errors.
        ExpectErrors();
        foreach (var (name, bundles, changeVersionFile) in mFaults)
        {
            mVersion++;
            mGame.PublishAlteredVersion(mVersion, bundles, changeVersionFile);
            StartClient(isOffline: false);
            Until(
                () => HasLoginWindow() || HasVersionFailed() || GlobalContext.progressInfo.error is not null,
                $"the login or an error after {name}");
            QuitAndRestart();

            StartClient(isOffline: true);
            Until(HasLoginWindow, $"the offline login after {name}");
            QuitAndRestart();

            PublishValidVersion();
            StartClient(isOffline: false);
            Until(HasLoginWindow, $"the login with the next update after {name}");
            Assert.True(VersionInUse == mVersion, $"The version {VersionInUse} is in use after {name}.");
            QuitAndRestart();
        }
    }

    /// <summary>A single failure can have other reasons, such as a power cut.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_version_is_still_used_after_one_failed_start(bool isOffline)
    {
        ExpectErrors();
        InstallValidUpdate();
        // Several times, because failures must not add up when the starts between them are successful.
        for (int i = 0; i < 3; i++)
        {
            WriteMarkerFile(failures: 1);

            StartClient(isOffline);
            Until(() => HasLoginWindow() || HasVersionFailed(), "the login");

            Assert.False(HasVersionFailed());
            Assert.Equal(mVersion, VersionInUse);
            EnterScene();
            Assert.False(File.Exists(MarkerFile));
            QuitAndRestart();
        }
    }

    /// <summary>
    /// The client would ask the player whether to try the version again. But the sample game can't show this question.
    /// </summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void After_two_failed_starts_the_package_is_used_if_the_player_can_not_be_asked(bool isOffline)
    {
        ExpectErrors();
        InstallValidUpdate();
        WriteMarkerFile(MAX_FAILURES);

        // The second start finds out the same.
        for (int i = 0; i < 2; i++)
        {
            StartClient(isOffline);
            Until(HasVersionFailed, "the client to give up the version");
            Until(HasLoginWindow, "the login");
            Assert.Equal(PACKAGE, VersionInUse);
            QuitAndRestart();
        }
    }

    /// <summary>
    /// The client asks whether to use a failed version again. An incomplete version can have failed, too, because the game
    /// already uses those of its files that were downloaded.
    /// </summary>
    [Fact]
    public void An_offline_player_is_also_asked_about_a_failed_version_that_is_incomplete()
    {
        ExpectErrors();
        InstallValidUpdate();
        mVersion++;
        // The server doesn't have the background file, so this version stays incomplete.
        mGame.PublishAlteredVersion(mVersion, Change(CONFIG, """{ "langId": "en", "news": 1 }"""), AddBackgroundFile);
        StartClient(isOffline: false);
        Until(HasLoginWindow, "the incomplete update");
        QuitAndRestart();
        WriteMarkerFile(MAX_FAILURES);

        StartClient(isOffline: true);

        // The client asks the player as soon as this is true.
        Until(HasVersionFailed, "the client to give up the version");
    }

    [Fact]
    public void The_failed_starts_of_another_package_do_not_count()
    {
        ExpectErrors();
        InstallValidUpdate();
        File.WriteAllText(MarkerFile, $"{mVersion} {MAX_FAILURES} other package");

        StartClient(isOffline: true);
        Until(HasLoginWindow, "the login");

        Assert.Equal(mVersion, VersionInUse);
    }

    [Fact]
    public void A_game_that_ends_while_it_waits_for_the_server_list_has_not_failed()
    {
        ExpectErrors();
        InstallValidUpdate();
        // Without its last server list, the client has to download one. The step "InitLua" waits for that.
        File.Delete(Path.Combine(mGame.DataFolder, "persistent/Downloaded/server.json"));
        mGame.Server.Faults.Add(new WebFault(WebFaultKind.NoAnswer, "static/server"));

        // End the login as often as a version may fail, each time while the client waits for the server list.
        StartClient(isOffline: false);
        for (int i = 0; i < MAX_FAILURES; i++)
        {
            Until(() => GlobalContext.luaManager != null && GlobalContext.chainNodeMgr.activeNodes.Contains("InitLua"), "the scripts");
            Step(5);
            GlobalContext.appMgr.Relogin(bReset: true);
            Until(() => !GlobalContext.chainNodeMgr.activeNodes.Contains("InitLua"), "the new login");
        }
        mGame.Server.Faults.Clear();
        Until(HasLoginWindow, "the login");

        Assert.Equal(mVersion, VersionInUse);
    }

    /// <summary>
    /// The parameters in an update can name another content server. Here that server has the list of the next version's files,
    /// but not the files themselves. Only the usual server has them.
    /// </summary>
    [Fact]
    public void An_update_that_names_an_incomplete_server_does_not_prevent_the_next_one()
    {
        ExpectErrors();
        mVersion++;
        string parameters = $$"""{ "langId": "en", "cdn": "{{mGame.Server.Address}}lists/" }""";
        mGame.PublishAlteredVersion(mVersion, Change(CONFIG, parameters));
        StartClient(isOffline: false);
        Until(HasLoginWindow, "the update");
        QuitAndRestart();

        PublishValidVersion();
        // Copy only the list of files to the other server.
        string versionFile = $"Resources/{mVersion}/Windows/version.7z";
        string webFolder = Path.Combine(mGame.OutputFolder, Publisher.WEB);
        Files.Replace(Path.Combine(webFolder, "lists", versionFile), File.ReadAllBytes(Path.Combine(webFolder, versionFile)));
        StartClient(isOffline: false);
        Until(HasLoginWindow, "the login");

        Assert.Equal(mVersion, VersionInUse);
    }

    [Fact]
    public void Closing_the_game_while_it_loads_neither_loses_the_update_nor_downloads_it_again()
    {
        ExpectErrors();
        InstallValidUpdate();
        int downloads = CountDownloads();

        // Close the game at different steps of its start.
        for (int frames = 1; frames < 40; frames += 3)
        {
            StartClient(isOffline: false);
            Step(frames);
            QuitAndRestart();
            StartClient(isOffline: true);
            Until(HasLoginWindow, "the offline login");
            Assert.Equal(mVersion, VersionInUse);
            QuitAndRestart();
        }

        StartClient(isOffline: false);
        Until(HasLoginWindow, "the login");
        Assert.Equal(mVersion, VersionInUse);
        Assert.Equal(downloads, CountDownloads());
    }

    [Fact]
    public void The_marker_file_of_another_game_that_is_starting_does_not_count_as_a_failure()
    {
        ExpectErrors();
        InstallValidUpdate();
        int updateVersion = mVersion;
        // With this number of failures in the file, the client would use the package instead of the update. But the
        // file is locked, so the other game is still running and hasn't failed.
        WriteMarkerFile(MAX_FAILURES);
        using var heldByOtherGame = new LockedFile(MarkerFile);

        StartClient(isOffline: true);
        Until(HasLoginWindow, "the login");

        Assert.Equal(updateVersion, VersionInUse);
    }

    public override void Dispose()
    {
        base.Dispose();
        mGame.Dispose();
    }

    /// <summary>Returns the number of bundles that were requested from the server.</summary>
    private int CountDownloads() => mGame.Server.RequestedPaths.Count(path => path.EndsWith(".assets", StringComparison.Ordinal));

    private void InstallValidUpdate()
    {
        PublishValidVersion();
        StartClient(isOffline: false);
        Until(HasLoginWindow, "the update");
        QuitAndRestart();
    }

    private void PublishValidVersion()
    {
        mVersion++;
        mGame.PublishAlteredVersion(mVersion, Change(CONFIG, $$"""{ "langId": "en", "news": {{mVersion}} }"""));
    }

    /// <summary>Writes the file that a start leaves behind when the game dies.</summary>
    private void WriteMarkerFile(int failures)
    {
        string packageId = File.ReadAllText(Path.Combine(mGame.WritableFolder, "package.txt"));
        File.WriteAllText(MarkerFile, $"{mVersion} {failures} {packageId}");
    }

    /// <summary>Tells the client that the player has entered a scene, so the version in use works.</summary>
    private static void EnterScene() => GlobalContext.verMgr.OnFirstWindowOpened(hasEnteredScene: true);

    private void StartClient(bool isOffline)
    {
        mFramesWithLoginWindow = 0;
        Scenes.Define(GlobalConstant.SCENE_LOADING, () => new SceneObject("loading").AddComponent<LoadingScript>());
        Scenes.Define(GlobalConstant.SCENE_LOGIN, () => new SceneObject("login").AddComponent<LoginScript>());
        GlobalConstant.IS_NETWORK = !isOffline;
        GlobalContext.isTestUpdate = !isOffline;
        Scenes.Load(GlobalConstant.SCENE_LOADING);
    }

    /// <summary>True if the login window has been open for some frames without any error of the scripts.</summary>
    private bool HasLoginWindow() => mFramesWithLoginWindow > 3;

    protected override void OnStep(float seconds)
    {
        // While this object exists, the client is checking whether the scripts work.
        bool isChecking = SceneObject.Find("FirstWindow") != null;
        bool isOpen = SceneObject.Find(SampleGame.LOGIN_WINDOW_NAME) != null && !isChecking;
        mFramesWithLoginWindow = isOpen ? mFramesWithLoginWindow + 1 : 0;
    }

    /// <summary>True if the client doesn't use the version any more because it has failed too often.</summary>
    private static bool HasVersionFailed() =>
        GlobalContext.currContextType != ContextType.None && GlobalContext.verMgr.HasVersionFailed;

    private static void AddBackgroundFile(JObject version) => ((JArray)version["resources"]!).Add(new JObject
    {
        ["name"] = "resources_late.assets",
        ["md5"] = new string('0', 32),
        ["size"] = 1,
        ["grade"] = 1,
    });

    private static Dictionary<string, byte[]> Change(string asset, string text) => Change(asset, Encoding.UTF8.GetBytes(text));

    /// <summary>Returns the bundle of an asset with a new content. It contains no other asset.</summary>
    private static Dictionary<string, byte[]> Change(string asset, byte[] content) =>
        CreateBundle(GetBundleName(asset), asset, nameof(TextAsset), content);

    /// <summary>Returns a manifest that only has the dependencies of the bundle with the parameters.</summary>
    /// <param name="dependencies">A list in JSON.</param>
    private static Dictionary<string, byte[]> ChangeDependencies(string dependencies)
    {
        string manifest = $$"""{ "{{GetBundleName(CONFIG)}}": {{dependencies}} }""";
        return CreateBundle(
            ResMgr.AB_MANIFEST_NAME, Manifest.ASSET_NAME, nameof(Manifest), Encoding.UTF8.GetBytes(manifest));
    }

    private static string GetBundleName(string asset)
    {
        bool isScript = asset.EndsWith(".lua", StringComparison.Ordinal);
        return isScript ? ResMgr.LUA_AB_NAME : ResMgr.GetABCacheKeyByAssetPath(asset.Replace(Bundle.RESOURCES_ROOT, ""));
    }

    /// <summary>Returns a table with one bundle, which contains one asset.</summary>
    private static Dictionary<string, byte[]> CreateBundle(string name, string asset, string assetType, byte[] content)
    {
        using var file = new MemoryStream();
        BundleWriter.Write(file, new BundleInfo { Name = name, Assets = { [asset] = [assetType] } }, [(asset, content)]);
        return new() { [name] = file.ToArray() };
    }
}
