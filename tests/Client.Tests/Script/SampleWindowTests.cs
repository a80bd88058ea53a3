using System.Numerics;
using System.Runtime.CompilerServices;
using Engine;
using Engine.Tests.Platform;
using Kestrun.Tests.Util;
using Lua;

namespace Kestrun.Tests.Script;

/// <summary>Windows of the sample game, and what they share.</summary>
public sealed class SampleWindowTests : ScriptHostTest
{
    [Fact]
    public void A_window_works_and_leaves_nothing_behind()
    {
        using var content = new LoadingBundle();
        using var server = new FixedResponseServer("HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\nThank you");
        LuaMachine machine = StartSample();
        Assert.True(machine.Run("Feedback = require('ui.feedback')"));
        OpenAndClose();
        Settle(machine);
        (int, int) before = (machine.HandleCount, machine.ReferenceCount);

        WeakReference window = Use(machine, server);
        Settle(machine);
        Assert.False(window.IsAlive);
        Assert.Equal(before, (machine.HandleCount, machine.ReferenceCount));
        Assert.Equal(0, SceneObject.Find("Windows")!.Transform.ChildCount);

        void OpenAndClose() => machine.Run("Feedback:open(''):close()");
    }

    [Fact]
    public void A_long_list_has_only_the_rows_that_are_seen()
    {
        using var content = new LoadingBundle();
        Assert.True(StartSample().Run("""
            local all = {}
            for i = 1, 1000 do all[i] = { name = { en = "Server " .. i }, state = "busy" } end
            require("ui.servers"):open(all, all[1], function(server) chosen = server.name.en end)
            """));
        ScrollView list = SceneObject.Find("Windows/servers/panel/servers")!.GetComponent<ScrollView>()!;
        Transform rows = list.Content!;
        Assert.InRange(rows.ChildCount, 5, 10);

        list.Position = Vector2.Zero;
        Step(2);
        Transform last = Enumerable.Range(0, rows.ChildCount).Select(rows.GetChild)
            .Single(row => row.SceneObject.ActiveSelf && TextOf(row, "name") == "Server 1000");
        last.GetComponent<Button>()!.OnPointerClick(new PointerEvent());
        Assert.Equal("Server 1000", Ask<string>("chosen"));
    }

    [Fact]
    public void All_rows_of_a_list_have_larger_letters_as_long_as_the_game_is_small()
    {
        using var content = new LoadingBundle();
        Screen.Resize(640, 360);
        Assert.True(StartSample().Run("require('ui.servers'):open({}, nil, print)"));
        Transform rows = SceneObject.Find("Windows/servers/panel/servers")!.GetComponent<ScrollView>()!.Content!;
        int small = SizeOfAll();
        Screen.Resize(1136, 640);
        Step();
        Assert.True(SizeOfAll() < small);

        int SizeOfAll() => Assert.Single(Enumerable.Range(0, rows.ChildCount)
            .Select(row => rows.GetChild(row).Find("name")!.GetComponent<Text>()!.FontSize).Distinct());
    }

    [Fact]
    public void Both_languages_have_all_texts()
    {
        StartSample();
        Assert.Equal("", Ask<string>("""
            (function()
                local missing = {}
                local function compare(a, b)
                    for key in pairs(a) do
                        if not b[key] then missing[#missing + 1] = tostring(key) end
                    end
                end
                local en, cn = require("texts.en"), require("texts.cn")
                compare(en, cn) compare(cn, en) compare(en.codes, cn.codes) compare(cn.codes, en.codes)
                return table.concat(missing, " ")
            end)()
            """));
    }

    [Fact]
    public void What_comes_between_two_places_disturbs_nobody()
    {
        LuaMachine machine = StartSample();
        Input.Simulate.Button(1, down: true);
        Step();
        Assert.True(machine.Run("""
            local entities, events, server = require("entities"), require("events"), require("server")
            local controls, items = require("play.controls"), require("play.items")
            local function come()
                events.raise(events.SHAKE, 3)
                events.raise(events.DRAG, Engine.Vector2(4, 2))
                controls.release()
            end
            come()
            entities.heroId, entities.all[1] = 1, { id = 1, x = 0, y = 0, z = 0 }
            server.handle("take", function() return { retcode = 0 } end)
            items.take({ id = 2, x = 1, y = 0, z = 0 })
            events.raise(events.SCENE_CHANGE, 0)
            come()
            """));
        Step(3);
    }

    [Fact]
    public void Who_has_fallen_mounts_no_horse()
    {
        Assert.True(StartSample().Run("""
            local entities, server = require("entities"), require("server")
            local own = { id = 1, x = 0, y = 0, z = 0, rideMagicId = 4, isSoul = 1 }
            entities.heroId, entities.all[1] = 1, own
            rides = 0
            server.handle("ride", function() rides = rides + 1 return { retcode = 0 } end)
            server.handle("remember", function() return { retcode = 0 } end)
            require("play.riding").toggle()
            own.isSoul = 0
            require("play.riding").toggle()
            """));
        Assert.Equal(1, Ask<int>("rides"));
    }

    [Fact]
    public void Who_becomes_a_ram_on_his_way_to_a_foe_forgets_what_he_meant_to_do() => Assert.True(StartSample().Run("""
        local entities = require("entities")
        entities.heroId, entities.all[1] = 1, { id = 1, x = 0, y = 0, z = 0 }
        require("play.blessings").getMonsterShape = function() return {} end
        require("play.hero").useSkill(2, { id = 2, x = 1, y = 0, z = 0 })
        """));

    private LuaMachine StartSample()
    {
        CopyScripts();
        LoadParameters();
        GlobalContext.Init(GlobalContext.ContextType.Start);
        GlobalContext.Init(GlobalContext.ContextType.Update);
        Until(() => Scripts.IsComplete);
        return Scripts.Machine!;
    }

    [MethodImpl(MethodImplOptions.NoInlining)]
    private WeakReference Use(LuaMachine machine, FixedResponseServer server)
    {
        Assert.True(machine.Run($"Feedback:open('{server.Address}')"));
        Transform window = SceneObject.Find("Windows")!.Transform.GetChild(0);
        InputField input = window.Find("input")!.GetComponent<InputField>()!;
        foreach (string line in (string[])["More kestrels", "", "Less wind"])
        {
            input.Value = line;
            Click(window, "add");
        }

        Transform lines = window.Find("list/view/lines")!;
        Assert.Equal(["", "More kestrels", "Less wind"],
            Enumerable.Range(0, lines.ChildCount).Select(i => TextOf(lines.GetChild(i), "text")));

        Click(window, "send");
        Until(() => TextOf(window, "answer") == "Thank you");
        Assert.EndsWith("text=More+kestrels%0ALess+wind", server.LastRequest);
        Click(window, "close");
        Step(10);
        Assert.True(window == null);
        return new WeakReference(window);
    }

    private static string TextOf(Transform parent, string path) => parent.Find(path)!.GetComponent<Text>()!.Value;

    private static void Click(Transform window, string button) =>
        window.Find(button)!.GetComponent<Button>()!.OnPointerClick(new PointerEvent());

    private void Settle(LuaMachine machine)
    {
        for (int i = 0; i < 3; i++)
        {
            Step(3);
            machine.CollectGarbage();
            GC.Collect();
            GC.WaitForPendingFinalizers();
            GC.Collect();
        }

        machine.CollectGarbage();
    }

    /// <summary>Most modules read theirs when they are loaded.</summary>
    private void LoadParameters()
    {
        WritePackageFile("test.txt", File.ReadAllText(Path.Combine(SampleContent.Folder, "resources/Config/config.txt")));
        StreamManager.Instance.PreLoad();
    }

    private void CopyScripts()
    {
        string folder = Path.Combine(SampleContent.Folder, "scripts");
        foreach (string script in Directory.GetFiles(folder, "*.lua", SearchOption.AllDirectories))
            WriteScript(Path.ChangeExtension(Path.GetRelativePath(folder, script), null), File.ReadAllText(script));
    }
}
