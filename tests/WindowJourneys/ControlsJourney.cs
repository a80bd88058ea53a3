using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Journeys;

/// <summary>The player leads his hero by mouse and keys.</summary>
public sealed class ControlsJourney : WindowJourney
{
    /// <summary>The model of the hat.</summary>
    private const int HAT = 14;
    /// <summary>The doodad that lifts heroes.</summary>
    private const int KITE = 4;

    private HeroEntity mHero = null!;

    [WindowFact]
    public void The_hero_walks_by_keys_and_by_click_and_the_camera_follows() => Walk(isOnline: true);

    [WindowFact]
    public void So_he_does_alone() => Walk(isOnline: false);

    [WindowFact]
    public void Who_strikes_a_mossram_is_struck_back_and_wears_what_it_leaves_behind() => Fight(isOnline: true);

    [WindowFact]
    public void So_he_does_alone_too() => Fight(isOnline: false);

    [WindowFact]
    public void A_click_on_what_lies_above_the_game_sends_him_nowhere()
    {
        mHero = EnterValley(isOnline: false);
        Until(() => FindPart("valley/place").GetComponent<CanvasGroup>()!.Alpha == 1, "the place's name");
        ClickInVain("Windows/valley/place/name");
        LookAbout();
        HeroControl.RunScript($"""
            local entities = require("entities")
            require("play.target").choose(entities.all[{FindNearest().id}])
            require("hint").showImportant("A line that the player has to read, and that stays for some seconds.")
            """);
        Step(30);
        ClickInVain("Hints/hint/panel");
        LookAbout();
        foreach (string part in (string[])["own/portrait", "own/name", "own/life", "own/progress", "target/portrait", "target/life"])
            ClickInVain($"Windows/valley/{part}");
        SavePicture("clicked in vain");

        KxLuaHelper.RunCase("TestGraphicCase", "");
        Step(5);
        Vector2 toolbar = new(150, Screen.Height - 20);
        Assert.True(Gui.Covers(toolbar));
        Click(toolbar);
        Step(5);
        Assert.True(mHero.IsStateOn(State.STAND), $"the panel of a test case: {mHero.GetCurState()} at {mHero.position}");
    }

    /// <summary>Where somebody has just clicked an answer, the buttons come back below his mouse, and friends may stand there.</summary>
    [WindowFact]
    public void A_skill_is_explained_to_who_moves_the_mouse_there_and_not_below_one_that_rests()
    {
        const int SECOND = 30;
        mHero = EnterValley(isOnline: false);
        Input.Simulate.Mouse(MiddleOf("valley/skills/1"));
        Until(() => ExplainedSkill == "Lunge", "what it does");
        Press(Key.Escape);
        WaitForWindow("menu");
        Assert.Equal("", ExplainedSkill);
        Press(Key.Escape);
        WaitUntilClosed("menu");
        Step(SECOND);
        Assert.Equal("", ExplainedSkill);
        Input.Simulate.Mouse(MiddleOf("valley/skills/1") + Vector2.One);
        Until(() => ExplainedSkill == "Lunge", "what it does");
    }

    /// <summary>Another one might, so that "too far away" alone would be wrong beside somebody huge.</summary>
    [WindowFact]
    public void Who_is_led_by_keys_reads_which_skill_does_not_reach()
    {
        mHero = EnterValley(isOnline: false);
        Vector3 ram = FindNearest().coreData.position;
        KxLuaWrapper.RolePosition(mHero.id, ram.X, ram.Y, ram.Z - 6);
        Input.Simulate.Press(Key.S, down: true);
        Step(5);
        Press(Key.D4);
        Until(() => SceneObject.Find("Hints/hint/panel/text").OrNull()?.GetComponent<Text>()!.Value == "Mossram: too far away for Updraft",
            "the reason");
        Input.Simulate.Press(Key.S, down: false);
    }

    private void ClickInVain(string path)
    {
        Click(SceneObject.Find(path)!);
        Step(5);
        Assert.True(mHero.IsStateOn(State.STAND), path);
    }

    /// <summary>From wherever the mouse is.</summary>
    private void LookAbout()
    {
        Vector3 ahead = Camera.Main!.Transform.Forward;
        Input.Simulate.Button(1, down: true);
        Step();
        Input.Simulate.Mouse(Input.MousePosition + 40 * Vector2.UnitX);
        Step(5);
        Input.Simulate.Button(1, down: false);
        Step();
        Assert.True(Vector3.Dot(ahead, Camera.Main.Transform.Forward) < 0.999f);
    }

    /// <summary>
    /// While the button is down the hero strikes until it falls. A click, and he wears its hat, also when he comes again.
    /// </summary>
    private void Fight(bool isOnline)
    {
        mHero = EnterValley(isOnline);
        TellWithoutWords(isOnline);
        LookAtHimself(isOnline);
        UseFingers(isOnline);
        MonsterData ram = FindNearest();
        long life = LifeOf(ram);
        Vector3 seen = Camera.Main!.WorldToScreen(ram.coreData.position + 0.7f * Vector3.UnitY);
        Input.Simulate.Mouse(new Vector2(seen.X, seen.Y));
        Step();
        Input.Simulate.Button(0, down: true);
        Until(() => LifeOf(ram) < life, "a blow");
        SavePicture($"strikes {isOnline}");
        // With some luck its blow costs him nothing.
        Until(() => GlobalContext.sceneManager.GetObjectById<MonsterEntity>(ram.id)!.IsStateOn(State.SKILL), "the ram's answer");
        SavePicture($"struck {isOnline}");
        Until(() => ram.isDead, "its end");
        Input.Simulate.Button(0, down: false);
        Assert.True(Prefs.Has("learned_strike") && Prefs.Has("learned_roll") && !Prefs.Has("learned_look"));
        Until(() => FindNearby<DropData>().Any(), "what it leaves behind");
        SavePicture($"won {isOnline}");

        // A click goes through what lies there, to the ground.
        Vector3 thing = FindNearby<DropData>().First().coreData.position;
        HeroControl.Click(thing);
        Until(() => Own.outlook.headID == HAT, "its hat on his head");
        Until(() => !FindNearby<DropData>().Any(), "the empty ground");
        Until(() => SceneObject.Find("Hints/hint/panel/text").OrNull()?.GetComponent<Text>()!.Value.Contains("Traveller's Hat") == true,
            "the news of it");
        Step(30);
        SavePicture($"wears {isOnline}");

        Press(Key.Escape);
        WaitForWindow("menu");
        Click("menu/panel/heroes");
        WaitForWindow("roles");
        Until(() => SceneObject.Find("stage/dancer_hat") != null, "her figure with it");
        Press(Key.Enter);
        WaitForWindow("valley");
        Until(() => GlobalContext.sceneManager.GetHeroData()?.outlook.headID == HAT, "the hat of yesterday");
    }

    /// <summary>With the first touch come a stick and buttons for those who have no keys.</summary>
    private void UseFingers(bool isOnline)
    {
        // Nobody is there, and no ground: he goes that way.
        Tap(new Vector2(Screen.Width / 2, Screen.Height - 20));
        Until(() => mHero.IsStateOn(State.RUN), "his way towards the sky");
        Until(() => FindPart("valley/touch").SceneObject.ActiveSelf, "the stick");
        Vector2 stick = MiddleOf("valley/touch/stick");
        Input.Simulate.Finger(1, stick, TouchPhase.Began);
        Step();
        Input.Simulate.Finger(1, stick + new Vector2(0, 40), TouchPhase.Moved);
        Step(3);
        Assert.True(mHero.IsStateOn(State.RUN));
        Step(10);
        SavePicture($"stick {isOnline}");
        // Another finger on it goes on where the first one leaves off.
        Input.Simulate.Finger(2, stick + new Vector2(0, 40), TouchPhase.Began);
        Step();
        Input.Simulate.Finger(1, stick, TouchPhase.Ended);
        Step(10);
        Assert.True(mHero.IsStateOn(State.RUN));
        Input.Simulate.Finger(2, stick, TouchPhase.Ended);
        Until(() => mHero.IsStateOn(State.STAND), "its end");

        // Whoever lifts his finger while the menu is open doesn't run on afterwards.
        Input.Simulate.Finger(2, stick, TouchPhase.Began);
        Step();
        Input.Simulate.Finger(2, stick + new Vector2(0, 40), TouchPhase.Moved);
        Until(() => mHero.IsStateOn(State.RUN), "his way");
        Tap(MiddleOf("valley/menu"));
        WaitForWindow("menu");
        Input.Simulate.Finger(2, stick, TouchPhase.Ended);
        Tap(MiddleOf("menu/panel/playOn"));
        WaitUntilClosed("menu");
        Step(3);
        Assert.True(mHero.IsStateOn(State.STAND));
        Input.Simulate.Finger(1, MiddleOf("valley/skills/1"), TouchPhase.Began);
        Until(() => mHero.IsStateOn(State.SKILL), "his blow");
        Until(() => ExplainedSkill == "Lunge", "what it does, under a finger that stays");
        SavePicture($"explains {isOnline}");
        Input.Simulate.Finger(1, MiddleOf("valley/skills/1"), TouchPhase.Ended);
        Until(() => ExplainedSkill == "", "its end");
        Until(() => FindPart("valley/lesson").SceneObject.ActiveSelf, "what is worth doing next");
        Assert.False(FindPart("valley/lesson/key1").SceneObject.ActiveSelf || FindPart("valley/lesson/mouse").SceneObject.ActiveSelf);
    }

    private static Vector2 MiddleOf(string path)
    {
        RectTransform part = FindPart(path);
        return part.TransformPoint(new Vector3(part.Rect.Center, 0)).AsVector2();
    }

    private static string ExplainedSkill => FindPart("valley/skill").SceneObject.ActiveSelf ? GetText("valley/skill/name") : "";
    private static HeroData Own => GlobalContext.sceneManager.GetHeroData()!;
    private static long LifeOf(EntityData data) => data.propertyData.GetLongProp(PropDefine.hp);

    private MonsterData FindNearest()
    {
        MonsterData[] rams = [];
        Until(() =>
        {
            rams = [.. FindNearby<MonsterData>()];
            return rams.Length > 0;
        }, "a beast");
        return rams.MinBy(ram => Vector3.Distance(ram.coreData.position, mHero.position))!;
    }

    private void Walk(bool isOnline)
    {
        mHero = EnterValley(isOnline);
        SavePicture($"valley {isOnline}");
        Transform camera = Camera.Main!.Transform;
        Vector3 start = mHero.position, eye = camera.Position;

        Input.Simulate.Press(Key.W, down: true);
        Step();
        Step();
        Assert.True(mHero.IsStateOn(State.RUN));
        Step(30);
        SavePicture($"walks {isOnline}");
        Input.Simulate.Press(Key.W, down: false);
        Step(3);
        Assert.True(mHero.IsStateOn(State.STAND));
        Assert.True(Vector3.Distance(start, mHero.position) > 2);
        Step(30);
        Assert.True(Vector3.Distance(eye, camera.Position) > 2);

        Vector3 here = mHero.position;
        Vector3 way = Camera.Main.WorldToScreen(start);
        Click(new Vector2(way.X, way.Y));
        Until(() => mHero.IsStateOn(State.RUN), "his way");
        Until(() => mHero.IsStateOn(State.STAND), "its end");
        SavePicture($"came back {isOnline}");
        Assert.True(Vector3.Distance(start, mHero.position) < 0.3f, $"from {here} to {mHero.position}, not {start}");
        BeBlessed(isOnline);
        if (!isOnline)
            FlyByKite();
    }

    /// <summary>He waves, dances and sits down, and runs on from each at once.</summary>
    private void TellWithoutWords(bool isOnline)
    {
        Vector3 start = mHero.position;
        foreach ((Key key, int state) in ((Key, int)[])
            [(Key.D5, State.EMOJI), (Key.D6, State.EMOJI), (Key.D7, State.MEDITATION)])
        {
            Press(key);
            Until(() => mHero.IsStateOn(state), $"what {key} does");
            Step(30);
            SavePicture($"gesture {key} {isOnline}");
        }
        Input.Simulate.Press(Key.S, down: true);
        Step(4);
        Assert.True(mHero.IsStateOn(State.RUN));
        Input.Simulate.Press(Key.S, down: false);
        Step(3);
        // The key rolls him as far as the tables say, over the ground.
        Vector3 before = mHero.position;
        Press(Key.Space);
        Until(() => mHero.IsStateOn(State.SPRINT), "his roll");
        Until(() => mHero.IsStateOn(State.STAND), "its end");
        Assert.InRange(Vector3.Distance(before, mHero.position), 3, 4.1f);
        mHero.MoveToPoint(start, false, false);
        Until(() => Vector3.Distance(mHero.position, start) < 0.3f && mHero.IsStateOn(State.STAND), "his way back");
    }

    private void LookAtHimself(bool isOnline)
    {
        Input.Simulate.Mouse(MiddleOf("valley/skills/3"));
        Until(() => ExplainedSkill == "Kestrel's Dive", "what the skill does");
        Press(Key.Escape);
        WaitForWindow("menu");
        Assert.Equal("", ExplainedSkill);
        Until(() => FindPart("menu/figure").SceneObject.ActiveSelf, "his figure");
        Step(10);
        SavePicture($"menu {isOnline}");
        Press(Key.Escape);
        WaitUntilClosed("menu");
        Assert.DoesNotContain(Camera.All, camera => camera.Name == "figure");
    }

    /// <summary>One click on the stone beside the path, and once more by key, which brings another blessing.</summary>
    private void BeBlessed(bool isOnline)
    {
        DoodadData stone = FindNearby<DoodadData>().MinBy(other => Vector3.Distance(other.coreData.position, mHero.position))!;
        CapsuleCollider? body = null;
        Until(() => (body = GlobalContext.sceneManager.GetObjectById<DoodadEntity>(stone.id)?.transform.OrNull()?
            .GetComponent<CapsuleCollider>()) != null, "the stone");
        Vector3 seen = Camera.Main!.WorldToScreen(body!.Transform.TransformPoint(body.Center));
        Click(new Vector2(seen.X, seen.Y));
        int first = 0;
        Until(() => (first = FindBlessing()) != 0, "a blessing");
        Until(() => FindPart("valley/blessings/1").SceneObject.ActiveInHierarchy, "its picture");
        SavePicture($"blessed {isOnline}");
        Press(Key.E);
        Until(() => FindBlessing() is not 0 and var next && next != first, "another one");
    }

    /// <summary>A click on any part of it is enough, also on its top.</summary>
    private void FlyByKite()
    {
        mHero.UpdateToPoint(new Vector3(8, 0.1f, 8));
        Step(40);
        DoodadData kite = FindNearby<DoodadData>().Single(thing => thing.coreData.configID == KITE);
        Transform? body = null;
        Until(() => (body = GlobalContext.sceneManager.GetObjectById<DoodadEntity>(kite.id)?.transform) != null, "the kite");
        // Its line leans. What is seen behind the air on its other side can be clicked.
        HeroControl.RunScript(
            "task = require('play.task') local to = task.approach function task.approach(entity) whom = entity to(entity) end");
        Vector3 air = Camera.Main!.WorldToScreen(body!.TransformPoint(new Vector3(0, 4.5f, 0.1f)));
        Click(new Vector2(air.X, air.Y));
        Step(2);
        HeroControl.RunScript("assert(not whom, whom and whom.name) task.stop() require('play.hero').stop()");
        mHero.UpdateToPoint(new Vector3(8, 0.1f, 8));
        Step(40);
        Vector3 top = Camera.Main.WorldToScreen(body.TransformPoint(new Vector3(0, 5.2f, -1.1f)));
        SavePicture("kite");
        Click(new Vector2(top.X, top.Y));
        Until(() => mHero.position.Y > 3, "his flight");
        Until(() => mHero.IsStateOn(State.STAND), "its end");
        // From the edge above it the way to the kite is long, however near it is.
        Vector3 edge = kite.coreData.position + new Vector3(5, 3.3f, 0);
        KxLuaWrapper.RolePosition(mHero.id, edge.X, edge.Y, edge.Z);
        Step(10);
        HeroControl.RunScript($"""
            local task, entities = require("play.task"), require("entities")
            local own, kite = entities.getHero(), entities.all[{kite.id}]
            assert(entities.getDistance(own, kite) < 6 and own.y > 3, own.x .. " " .. own.y .. " " .. own.z)
            local to, chosen = task.approach, nil
            task.approach = function(entity) chosen = entity end
            require("play.prompt").interact()
            task.approach = to
            assert(not chosen or chosen.id ~= {kite.id})
            """);
        // Nor does a click on it lead anywhere, down to what lies behind least of all.
        HeroControl.TurnCamera(270);
        Step(60);
        top = Camera.Main.WorldToScreen(body.TransformPoint(new Vector3(0, 4.6f, -1.1f)));
        SavePicture("kite from above");
        Click(new Vector2(top.X, top.Y));
        Until(() => SceneObject.Find("Hints/hint/panel/text").OrNull()?.GetComponent<Text>()!.Value.Contains("only fly up") == true,
            "the reason");
        HeroControl.RunScript("assert(not require('play.task').isActive())");
        // Arrows lead up there by the kite, where he would have to go round on foot, and nowhere else.
        HeroControl.RunScript($$"""
            local entities, kites = require("entities"), require("play.kites")
            local kite, own = entities.all[{{kite.id}}], entities.getHero()
            local up = { x = own.x, y = own.y, z = own.z }
            local below = { x = 8, y = 0.1, z = 8 }
            assert(kites.findWaypoint(below, up) == kite, "up")
            assert(kites.findWaypoint(own, up) == up, "there")
            assert(kites.findWaypoint(own, below) == below, "down")
            """);
    }

    private static int FindBlessing() => Enumerable.Range(101, 5).FirstOrDefault(buff => Own.buffData.IsHaveBuff(buff, 0));
}
