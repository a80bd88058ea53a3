using System.Diagnostics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;
using Kestrun.Packer;
using Newtonsoft.Json.Linq;

namespace Kestrun.Journeys;

/// <summary>A studio's day: versions come out while somebody plays.</summary>
public sealed class PublishJourney : GameJourney
{
    /// <summary>Its row, and the number of its model.</summary>
    private const int RAM = 1004101, MOSSRAM = 21;
    private const string STAR = "Prefab/Effect/Shapes/star.png", OTHER_PICTURE = "Prefab/Effect/Shapes/slash.png";
    private const string MODEL = "Prefab/Role/monster/Mossram/mossram.prefab";

    private static readonly string[] mChanged =
    [
        "lua.assets", "resources_config_stream.assets", "resources_prefab_effect_shapes.assets",
        "resources_prefab_role_monster_mossram.assets", "resources_proto.assets",
    ];

    private int mVersion = 1;
    private dynamic? mServers;
    private float mOwed;

    private string Content => Path.Combine(Folder, "content");
    private string Output => Path.Combine(Folder, "game");

    protected override string CreateWebFolder(string folder) => Package.CopyGame(folder);

    [Fact]
    public void Each_version_reaches_the_player_wherever_he_is()
    {
        Publish(isNew: false, isUpdate: false);
        StartGame();
        Until(() => SceneObject.Find("Windows/notice") != null, "the news");
        Press(Key.Enter);
        Until(() => SceneObject.Find("Windows/notice") == null, "the login window");
        SceneObject.Find("Windows/login/panel/account")!.GetComponent<InputField>()!.Value = "wren1";
        int asked = Publish(isNew: true);
        Press(Key.Enter);
        // The player goes on by himself.
        EnterFromRoles();
        Check(isNew: true, asked, mChanged);
        Assert.Equal(777, LifeOfRam());

        asked = Publish(isNew: false);
        Return();
        Check(isNew: false, asked, []);
        Assert.Equal(360, LifeOfRam());

        KxLuaHelper.DoSchemeChangeScene(HOLLOW, 0, 0, 0, 0);
        WaitForPlace(HOLLOW);
        asked = Publish(isNew: true);
        Return();
        Assert.Equal(HOLLOW, CurrentPlace);
        Check(isNew: true, asked, mChanged);
    }

    public override void Dispose()
    {
        mServers?.Dispose();
        base.Dispose();
    }

    protected override void OnStep(float seconds)
    {
        base.OnStep(seconds);
        for (mOwed += seconds; mOwed >= Server.LogicServer.STEP_TIME; mOwed -= Server.LogicServer.STEP_TIME)
            mServers?.Step();
    }

    /// <summary>Brings out the next version, and starts the servers again.</summary>
    /// <returns>What the web server had been asked for before.</returns>
    private int Publish(bool isNew, bool isUpdate = true)
    {
        if (isUpdate)
        {
            Change("tables/monster.json", isNew, "hpMax = 300 + playerLv * 60", "hpMax = 777");
            Change("scripts/texts/en.lua", isNew, "names = {}", "names = { Odo = \"Old Odo\" }");
            Change("resources/Proto/common.txt", isNew, "testReq 3 ", "testReq 333 ");
            Change("resources/" + MODEL, isNew, "\"children\": [", "\"children\": [{ \"name\": \"crown\" },");
            string picture = Path.Combine(SampleContent.Folder, "resources", isNew ? OTHER_PICTURE : STAR);
            File.Copy(picture, Path.Combine(Content, "resources", STAR), overwrite: true);
            Change("publish.json", true, "\"resVersion\": 1", $"\"resVersion\": {++mVersion}");
            Pack();
        }
        mServers?.Dispose();
        mServers = IsolatedServers.Start(Package.Folder, Path.Combine(Output, Publisher.WEB), Path.Combine(Folder, "heroes"));
        JArray servers = JArray.Parse(Web.ServerList);
        foreach (JToken server in servers)
            (server["loginServerPort"], server["logicServerPort"]) = ((int)mServers.LoginPort, (int)mServers.LogicPort);
        Web.ServerList = servers.ToString();
        return Web.RequestedPaths.Count;
    }

    private void Change(string file, bool isNew, string part, string other)
    {
        string text = File.ReadAllText(Path.Combine(SampleContent.Folder, file));
        Assert.Contains(part, text);
        File.WriteAllText(Path.Combine(Content, file), isNew ? text.Replace(part, other) : text);
    }

    /// <summary>In a process of its own, as the engine's world here is the player's.</summary>
    private void Pack()
    {
        using Process packer = Process.Start(new ProcessStartInfo(
            "dotnet", [typeof(Publisher).Assembly.Location, "--update", "--keys", Output, Content, Output])
        { RedirectStandardError = true })!;
        string problems = packer.StandardError.ReadToEnd();
        packer.WaitForExit();
        Assert.Equal("", problems);
    }

    private void EnterFromRoles()
    {
        WaitForScene(GlobalConstant.SCENE_LEVEL_CREATE);
        ConnectParams connection = KxLuaHelper.GetConnectParam();
        (connection.rolename, connection.prof) = ("Wren", 1);
        KxLuaHelper.SetConnectParam(connection);
        KxLuaHelper.DoSchemeEnterGame();
        WaitForPlace(null);
    }

    /// <summary>The connection is lost with the old servers. The player wants to go on, and logs in again.</summary>
    private void Return()
    {
        Until(() => SceneObject.Find("Windows/question") != null, "the question");
        Press(Key.Enter);
        WaitForScene(GlobalConstant.SCENE_LOADING);
        WaitForScene(GlobalConstant.SCENE_LOGIN);
        Until(() => SceneObject.Find("Windows/login") != null, "the login window");
        Press(Key.Enter);
        EnterFromRoles();
    }

    private void Check(bool isNew, int asked, string[] fetched)
    {
        Assert.Equal((ulong)mVersion, GlobalContext.verMgr.currentResVersion);
        Assert.Equal(fetched, Web.RequestedPaths.Skip(asked).Select(path => Path.GetFileName(path)!)
            .Where(name => name.EndsWith(".assets", StringComparison.Ordinal)).Order(StringComparer.Ordinal));
        var row = (MonsterConfig)ConfigHelper.GetConfig(ResourceDefine.MonsterCfg, RAM)!;
        Assert.Equal(isNew, row.base_hpMax == "hpMax = 777");
        string script = isNew ? "assert(require('texts').names.Odo)" : "assert(not require('texts').names.Odo)";
        HeroControl.RunScript(script);
        Texture? star = null;
        SceneObject? ram = null;
        Until(() => (star = (Texture?)KxLuaHelper.LoadResource(STAR, typeof(Texture))) != null, "the picture");
        Until(() => (ram = KxLuaHelper.LoadGoInstance(MODEL)) != null, "the model");
        Assert.Equal(isNew ? 128 : 64, star!.Width);
        Assert.Equal(isNew, ram!.Transform.Find("crown") != null);
        EngineObject.Destroy(ram);
        bool isAnswered = false;
        ProtoHelper.RegProto("testReq", _ => isAnswered = true);
        ProtoHelper.SendTestProto(0, 0, "");
        Until(() => isAnswered, "an answer by the new schema");
    }

    private long LifeOfRam()
    {
        FightData? ram = null;
        Until(() => (ram = FindRam()) is not null, "a ram");
        return ram!.coreProp.GetLongProp(PropDefine.hpMax);
    }

    private static FightData? FindRam() => FindNearby<FightData>().FirstOrDefault(being => being.coreData.configID == MOSSRAM);
}
