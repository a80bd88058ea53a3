/*
 * Runs the sample game's real scripts in a started client and operates their windows as a player
 * would. StartSampleGame copies the scripts and parameters, starts the client and returns the Lua
 * machine. The tests then open windows or set up a situation with Lua code, click and scroll
 * through the scene's objects, and read results from texts or from Lua globals. Errors that are
 * only logged count as well, since the base class checks for them at the end of a test.
 */
using System.Numerics;
using System.Runtime.CompilerServices;
using Engine;
using Engine.Tests.Platform;
using Kestrun.Tests.Util;
using Lua;

namespace Kestrun.Tests.Script;

/// <summary>Tests the sample game's scripts in the client: their windows, texts and controls.</summary>
public sealed class SampleWindowTests : ScriptHostTest
{
    /// <summary>
    /// Compares the numbers of handles and references before and after a window was used. A handler
    /// or object that the window fails to release would raise one of them or keep the window alive.
    /// </summary>
    [Fact]
    public void A_window_works_and_releases_everything_when_it_closes()
    {
        using var content = new LoadingBundle();
        // The body "Thank you" has 9 bytes, as the header says.
        using var server = new FixedResponseServer("HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\nThank you");
        LuaMachine machine = StartSampleGame();
        Assert.True(machine.Run("Feedback = require('ui.feedback')"));
        // Open the window once before measuring, because the first window also creates what stays in memory.
        machine.Run("Feedback:open(''):close()");
        // Garbage from the start and the first window must be gone before counting, or its later
        // removal could hide a leak.
        CollectGarbage(machine);
        int handlesBefore = machine.HandleCount;
        int referencesBefore = machine.ReferenceCount;

        WeakReference window = SendFeedback(machine, server);
        CollectGarbage(machine);

        // The window counts as released only if no .NET object and no Lua value still refers to
        // it.
        Assert.False(window.IsAlive);
        Assert.Equal(handlesBefore, machine.HandleCount);
        Assert.Equal(referencesBefore, machine.ReferenceCount);
        Assert.Equal(0, SceneObject.Find("Windows")!.Transform.ChildCount);
    }

    /// <summary>
    /// Opens the window for feedback, writes three lines, sends them and closes the window. This is a method of its own, so
    /// that no local variable of the test keeps the window alive.
    /// </summary>
    [MethodImpl(MethodImplOptions.NoInlining)]
    private WeakReference SendFeedback(LuaMachine machine, FixedResponseServer server)
    {
        string[] texts = ["More kestrels", "", "Less wind"];
        Assert.True(machine.Run($"Feedback:open('{server.Address}')"));
        Transform window = SceneObject.Find("Windows")!.Transform.GetChild(0);
        InputField input = window.Find("input")!.GetComponent<InputField>()!;
        foreach (string text in texts)
        {
            input.Value = text;
            Click(window, "add");
        }

        // The first child is the hidden template of a line. The window has ignored the empty text.
        Assert.Equal(["", "More kestrels", "Less wind"],
            GetChildren(window.Find("list/view/lines")!).Select(line => GetText(line, "text")));

        // Sending doesn't block. The answer appears in a later frame, so the test waits for it
        // before it looks at the request.
        Click(window, "send");
        Until(() => GetText(window, "answer") == "Thank you");
        // The lines are joined by a line break, encoded as %0A, and spaces become "+". The ignored
        // empty text leaves no second %0A.
        Assert.EndsWith("text=More+kestrels%0ALess+wind", server.LastRequest);

        Click(window, "close");
        Step(10);
        // The variable still refers to a .NET object. The comparison is true because a destroyed
        // engine object counts as equal to null, and the next line can therefore still track that
        // object.
        Assert.True(window == null);
        return new WeakReference(window);
    }

    [Fact]
    public void A_long_list_creates_only_the_visible_rows()
    {
        using var content = new LoadingBundle();
        // "chosen" is global, so the test can read what the callback received after the click.
        Assert.True(StartSampleGame().Run("""
            local servers = {}
            for i = 1, 1000 do servers[i] = { name = { en = "Server " .. i }, state = "busy" } end
            require("ui.servers"):open(servers, servers[1], function(server) chosen = server.name.en end)
            """));
        ScrollView list = SceneObject.Find("Windows/servers/panel/servers")!.GetComponent<ScrollView>()!;
        // The window has room for only a few of the 1000 rows.
        Assert.InRange(list.Content!.ChildCount, 5, 10);

        // Few rows exist, so the one for "Server 1000" can be found only after scrolling, when a
        // row has been given that server's data.
        ScrollToEnd();
        // Inactive rows are skipped, because hidden children of the list aren't rows that a player
        // could click.
        Transform lastRow = GetChildren(list.Content).Single(row =>
            row.SceneObject.ActiveSelf && GetText(row, "name") == "Server 1000");
        lastRow.GetComponent<Button>()!.OnPointerClick(new PointerEvent());
        Assert.Equal("Server 1000", Evaluate<string>("chosen"));

        void ScrollToEnd()
        {
            // Zero is the lower end of the list. The frames that follow let the scripts fill the
            // rows now in view.
            list.Position = Vector2.Zero;
            Step(2);
        }
    }

    [Fact]
    public void All_rows_of_a_list_have_larger_letters_while_the_game_is_small()
    {
        using var content = new LoadingBundle();
        // The size is set before the start, so the window is created in the small game and has to
        // adapt when the size changes later.
        Screen.Resize(640, 360);
        Assert.True(StartSampleGame().Run("require('ui.servers'):open({}, nil, print)"));
        Transform rows = SceneObject.Find("Windows/servers/panel/servers")!.GetComponent<ScrollView>()!.Content!;
        int fontSizeInSmallGame = GetCommonFontSize();

        Screen.Resize(1136, 640);
        // Gives the scripts a frame to react to the new size.
        Step();

        Assert.True(GetCommonFontSize() < fontSizeInSmallGame);

        // Fails if the rows differ in their size, and also if there is no row at all. Hidden rows
        // are included, so a template that was left out would be noticed.
        int GetCommonFontSize() => Assert.Single(
            GetChildren(rows).Select(row => row.Find("name")!.GetComponent<Text>()!.FontSize).Distinct());
    }

    [Fact]
    public void Both_languages_have_the_same_texts()
    {
        StartSampleGame();

        // Each pair of tables is compared in both directions, since one direction finds only the
        // keys that the second table lacks. The codes are compared on their own, because the
        // comparison doesn't go into nested tables. The result lists the missing keys, so a
        // failure names them.
        string missingKeys = Evaluate<string>("""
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
            """);

        Assert.Equal("", missingKeys);
    }

    /// <summary>Each test of this class fails at its end if an error was logged.</summary>
    [Fact]
    public void Input_and_events_without_a_hero_or_during_a_change_of_scene_cause_no_errors()
    {
        LuaMachine machine = StartSampleGame();
        // While the right mouse button is down, movements of the mouse turn the camera, which follows the hero.
        Input.Simulate.Button(1, down: true);
        // Lets the scripts notice the pressed button before the events are raised.
        Step();

        // The events are raised twice: first without a hero, then after the scene change that
        // interrupts the taking of an item. The handler for "take" stands in for the server's
        // answer.
        Assert.True(machine.Run("""
            local entities, events, server = require("entities"), require("events"), require("server")
            local controls, items = require("play.controls"), require("play.items")
            local function raiseEvents()
                events.raise(events.SHAKE, 3)
                events.raise(events.DRAG, Engine.Vector2(4, 2))
                controls.release()
            end

            -- There is no hero yet.
            raiseEvents()

            -- The scene changes while the hero takes an item.
            entities.heroId, entities.all[1] = 1, { id = 1, x = 0, y = 0, z = 0 }
            server.handle("take", function() return { retcode = 0 } end)
            items.take({ id = 2, x = 1, y = 0, z = 0 })
            events.raise(events.SCENE_CHANGE, 0)
            raiseEvents()
            """));
        // What runs once per frame, such as the camera, meets the missing hero only now.
        Step(3);
    }

    /// <summary>
    /// The same hero tries twice, first as a soul and then risen. The first attempt must send no
    /// request, so the single request counted at the end comes from the second and shows that the
    /// soul alone prevented the first.
    /// </summary>
    [Fact]
    public void A_defeated_hero_cannot_mount_a_horse()
    {
        Assert.True(StartSampleGame().Run("""
            local entities, server = require("entities"), require("server")
            -- After its defeat, a hero is a soul until it rises again.
            local hero = { id = 1, x = 0, y = 0, z = 0, rideMagicId = 4, isSoul = 1 }
            entities.heroId, entities.all[1] = 1, hero
            rideRequests = 0
            server.handle("ride", function() rideRequests = rideRequests + 1 return { retcode = 0 } end)
            server.handle("remember", function() return { retcode = 0 } end)

            require("play.riding").toggle()
            assert(rideRequests == 0)

            hero.isSoul = 0
            require("play.riding").toggle()
            """));
        Assert.Equal(1, Evaluate<int>("rideRequests"));
    }

    /// <summary>
    /// The replaced getMonsterShape returns an empty table, so there is nothing to find for skill
    /// 2. An error in useSkill would make Run return false.
    /// </summary>
    [Fact]
    public void Using_a_skill_that_the_hero_lacks_after_a_transformation_causes_no_error() =>
        Assert.True(StartSampleGame().Run("""
            local entities = require("entities")
            entities.heroId, entities.all[1] = 1, { id = 1, x = 0, y = 0, z = 0 }
            -- The hero has become a monster that has no skills.
            require("play.blessings").getMonsterShape = function() return {} end
            require("play.hero").useSkill(2, { id = 2, x = 1, y = 0, z = 0 })
            """));

    /// <summary>
    /// Scripts and parameters must be in place before the client is initialized, because the
    /// modules are loaded and run during the start.
    /// </summary>
    private LuaMachine StartSampleGame()
    {
        CopyScripts();
        LoadParameters();
        GlobalContext.Init(GlobalContext.ContextType.Start);
        GlobalContext.Init(GlobalContext.ContextType.Update);
        Until(() => Scripts.IsComplete);
        return Scripts.Machine!;
    }

    private void CopyScripts()
    {
        // The path below this folder, without its extension, becomes the script's name:
        // "scripts/ui/servers.lua" is written as "ui/servers".
        string folder = Path.Combine(SampleContent.Folder, "scripts");
        foreach (string script in Directory.GetFiles(folder, "*.lua", SearchOption.AllDirectories))
            WriteScript(Path.ChangeExtension(Path.GetRelativePath(folder, script), null), File.ReadAllText(script));
    }

    /// <summary>Loads the table with parameters, because most modules read their parameters when they are loaded.</summary>
    private void LoadParameters()
    {
        WritePackageFile("test.txt", File.ReadAllText(Path.Combine(SampleContent.Folder, "resources/Config/config.txt")));
        // The file must be written before this call, which loads it.
        StreamManager.Instance.PreLoad();
    }

    /// <summary>
    /// Hidden children are included, such as the template of a line. The number of children is
    /// fixed at the call, but the children are fetched only as the result is enumerated.
    /// </summary>
    private static IEnumerable<Transform> GetChildren(Transform parent) =>
        Enumerable.Range(0, parent.ChildCount).Select(parent.GetChild);

    /// <summary>
    /// A wrong path ends the test with a NullReferenceException.
    /// </summary>
    private static string GetText(Transform parent, string path) => parent.Find(path)!.GetComponent<Text>()!.Value;

    /// <summary>
    /// Calls the button's handler directly, so this works whether or not something covers the
    /// button.
    /// </summary>
    private static void Click(Transform window, string button) =>
        window.Find(button)!.GetComponent<Button>()!.OnPointerClick(new PointerEvent());

    /// <summary>
    /// Removes all unused objects of Lua and .NET. This takes several rounds, because objects of one side can keep objects of
    /// the other side alive.
    /// </summary>
    private void CollectGarbage(LuaMachine machine)
    {
        // In each round, frames pass first, so that delayed work can finish. The second collection
        // by .NET removes objects that were waiting for their finalizers during the first.
        for (int i = 0; i < 3; i++)
        {
            Step(3);
            machine.CollectGarbage();
            GC.Collect();
            GC.WaitForPendingFinalizers();
            GC.Collect();
        }
        // The last finalizers of .NET may have released Lua objects, which only another collection
        // in Lua removes.
        machine.CollectGarbage();
    }
}
