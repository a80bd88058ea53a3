using System.Diagnostics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;
using Kestrun.Packer;
using Newtonsoft.Json.Linq;

namespace Kestrun.Journeys;

/// <summary>New versions of the game are published while a player plays.</summary>
public sealed class PublishJourney : GameJourney
{
    /// <summary>The mossram's row in the table "monster", and the ID of its kind.</summary>
    private const int MOSSRAM_ROW = 1004101, MOSSRAM = 21;
    /// <summary>The mossram's health for a hero of level 1, and in the changed version.</summary>
    private const long HEALTH = 360, CHANGED_HEALTH = 777;
    /// <summary>A picture of 64 pixels. In the changed version, another one of 128 pixels has this name.</summary>
    private const string PICTURE = "Prefab/Effect/Shapes/star.png", OTHER_PICTURE = "Prefab/Effect/Shapes/slash.png";
    private const string MODEL = "Prefab/Role/monster/Mossram/mossram.prefab";

    /// <summary>The bundles that differ between the two versions.</summary>
    private static readonly string[] mChangedBundles =
    [
        "lua.assets", "resources_config_stream.assets", "resources_prefab_effect_shapes.assets",
        "resources_prefab_role_monster_mossram.assets", "resources_proto.assets",
    ];

    private int mVersion = 1;
    /// <summary>An object of <see cref="IsolatedServers"/>.</summary>
    private dynamic? mServers;
    private float mPendingServerTime;

    /// <summary>The game's source files, and the packer's output.</summary>
    private string ContentFolder => Path.Combine(Folder, "content");
    private string OutputFolder => Path.Combine(Folder, "game");

    protected override string CreateWebFolder(string folder) => Package.CopyGame(folder);

    [Fact]
    public void Each_published_version_reaches_the_player_with_the_next_login()
    {
        StartServers();
        StartGame();
        Until(() => SceneObject.Find("Windows/notice") != null, "the news");
        Press(Key.Enter);
        Until(() => SceneObject.Find("Windows/notice") == null, "the login window");
        SceneObject.Find("Windows/login/panel/account")!.GetComponent<InputField>()!.Value = "wren1";

        // Publish a changed version while the player is in the login window.
        Publish(isChanged: true);
        int requestsBefore = Web.RequestedPaths.Count;
        Press(Key.Enter);
        EnterFromRoleWindow();
        CheckVersion(isChanged: true, requestsBefore, mChangedBundles);
        Assert.Equal(CHANGED_HEALTH, GetMossramHealth());

        // Publish the next version while the player is in the valley. It is like that of the package, so there is nothing to download.
        Publish(isChanged: false);
        requestsBefore = Web.RequestedPaths.Count;
        LogInAgain();
        CheckVersion(isChanged: false, requestsBefore, []);
        Assert.Equal(HEALTH, GetMossramHealth());

        // Publish a changed version again while the player is in the hollow.
        RequestPlaceChange(HOLLOW);
        WaitForPlace(HOLLOW);
        Publish(isChanged: true);
        requestsBefore = Web.RequestedPaths.Count;
        LogInAgain();
        Assert.Equal(HOLLOW, CurrentPlace);
        CheckVersion(isChanged: true, requestsBefore, mChangedBundles);
    }

    public override void Dispose()
    {
        mServers?.Dispose();
        base.Dispose();
    }

    protected override void OnStep(float seconds)
    {
        base.OnStep(seconds);
        mPendingServerTime += seconds;
        while (mPendingServerTime >= Server.LogicServer.STEP_TIME)
        {
            mServers?.Step();
            mPendingServerTime -= Server.LogicServer.STEP_TIME;
        }
    }

    /// <summary>Publishes the next version, and starts the servers again with it.</summary>
    /// <param name="isChanged">True for a version with changes in each kind of file, false for one like the first.</param>
    private void Publish(bool isChanged)
    {
        WriteFile("tables/monster.json", isChanged, "hpMax = 300 + playerLv * 60", $"hpMax = {CHANGED_HEALTH}");
        WriteFile("scripts/texts/en.lua", isChanged, "names = {}", "names = { Odo = \"Old Odo\" }");
        WriteFile("resources/Proto/common.txt", isChanged, "testReq 3 ", "testReq 333 ");
        WriteFile("resources/" + MODEL, isChanged, "\"children\": [", "\"children\": [{ \"name\": \"crown\" },");
        string picture = Path.Combine(SampleContent.Folder, "resources", isChanged ? OTHER_PICTURE : PICTURE);
        File.Copy(picture, Path.Combine(ContentFolder, "resources", PICTURE), overwrite: true);
        mVersion++;
        WriteFile("publish.json", isChanged: true, "\"resVersion\": 1", $"\"resVersion\": {mVersion}");
        Pack();
        StartServers();
    }

    /// <summary>Starts the servers with the newest version, after the old ones have stopped.</summary>
    private void StartServers()
    {
        mServers?.Dispose();
        mServers = IsolatedServers.Start(Package.Folder, Path.Combine(OutputFolder, Publisher.WEB), Path.Combine(Folder, "heroes"));
        JArray serverList = JArray.Parse(Web.ServerList);
        foreach (JToken server in serverList)
        {
            server["loginServerPort"] = (int)mServers.LoginPort;
            server["logicServerPort"] = (int)mServers.LogicPort;
        }
        Web.ServerList = serverList.ToString();
    }

    /// <summary>Writes a source file of the game, either as it is in the sample game or with a part of it replaced.</summary>
    private void WriteFile(string file, bool isChanged, string part, string replacement)
    {
        string text = File.ReadAllText(Path.Combine(SampleContent.Folder, file));
        Assert.Contains(part, text);
        File.WriteAllText(Path.Combine(ContentFolder, file), isChanged ? text.Replace(part, replacement) : text);
    }

    /// <summary>Runs the packer in a process of its own, because it needs the engine's world, which the client uses here.</summary>
    private void Pack()
    {
        string packerProgram = typeof(Publisher).Assembly.Location;
        var start = new ProcessStartInfo("dotnet", [packerProgram, "--update", "--keys", OutputFolder, ContentFolder, OutputFolder])
        {
            RedirectStandardError = true,
        };
        using Process packer = Process.Start(start)!;
        string errors = packer.StandardError.ReadToEnd();
        packer.WaitForExit();
        Assert.Equal("", errors);
    }

    private void EnterFromRoleWindow()
    {
        WaitForScene(GlobalConstant.SCENE_LEVEL_CREATE);
        ConnectParams connection = KxLuaHelper.GetConnectParam();
        connection.rolename = "Wren";
        connection.prof = 1;
        KxLuaHelper.SetConnectParam(connection);
        EnterWithRole();
        WaitForAnyPlace();
    }

    /// <summary>
    /// The connection was lost when the old servers stopped. The player confirms the question about that, and logs in again.
    /// </summary>
    private void LogInAgain()
    {
        Until(() => SceneObject.Find("Windows/question") != null, "the question");
        Press(Key.Enter);
        WaitForScene(GlobalConstant.SCENE_LOADING);
        WaitForScene(GlobalConstant.SCENE_LOGIN);
        Until(() => SceneObject.Find("Windows/login") != null, "the login window");
        Press(Key.Enter);
        EnterFromRoleWindow();
    }

    /// <summary>
    /// Checks that the client has downloaded only the changed bundles, and uses the new table, script, picture, model and schema.
    /// </summary>
    private void CheckVersion(bool isChanged, int requestsBefore, string[] downloadedBundles)
    {
        Assert.Equal((ulong)mVersion, GlobalContext.verMgr.currentResVersion);
        Assert.Equal(downloadedBundles, Web.RequestedPaths.Skip(requestsBefore).Select(path => Path.GetFileName(path)!)
            .Where(name => name.EndsWith(".assets", StringComparison.Ordinal)).Order(StringComparer.Ordinal));

        var row = (MonsterConfig)ConfigHelper.GetConfig(ResourceDefine.MonsterCfg, MOSSRAM_ROW)!;
        Assert.Equal(isChanged, row.base_hpMax == $"hpMax = {CHANGED_HEALTH}");

        HeroControl.RunScript(isChanged ? "assert(require('texts').names.Odo)" : "assert(not require('texts').names.Odo)");

        Texture? picture = null;
        Until(() =>
        {
            picture = (Texture?)KxLuaHelper.LoadResource(PICTURE, typeof(Texture));
            return picture != null;
        }, "the picture");
        Assert.Equal(isChanged ? 128 : 64, picture!.Width);

        SceneObject? mossram = null;
        Until(() =>
        {
            mossram = KxLuaHelper.LoadGoInstance(MODEL);
            return mossram != null;
        }, "the model");
        Assert.Equal(isChanged, mossram!.Transform.Find("crown") != null);
        EngineObject.Destroy(mossram);

        // The number of this request is another one in the changed schema.
        bool isAnswered = false;
        ProtoHelper.RegProto("testReq", _ => isAnswered = true);
        ProtoHelper.SendTestProto(0, 0, "");
        Until(() => isAnswered, "an answer by the new schema");
    }

    private long GetMossramHealth()
    {
        FightData? mossram = null;
        Until(() =>
        {
            mossram = FindNearby<FightData>().FirstOrDefault(fighter => fighter.coreData.configID == MOSSRAM);
            return mossram is not null;
        }, "a mossram");
        return mossram!.coreProp.GetLongProp(PropDefine.hpMax);
    }
}
