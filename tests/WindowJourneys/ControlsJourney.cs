using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Journeys;

/// <summary>The player controls the hero by mouse, keys and fingers.</summary>
public sealed class ControlsJourney : WindowJourney
{
    /// <summary>The model of the hat that a mossram leaves behind.</summary>
    private const int HAT_MODEL = 14;
    /// <summary>The row of the table "doodad".</summary>
    private const int KITE = 4;
    private const string FIRST_SKILL_BUTTON = "valley/skills/1";

    private HeroEntity mHero = null!;

    private static HeroData Own => GlobalContext.sceneManager.GetHeroData()!;

    /// <summary>The name of the skill that the window explains at the moment, or an empty text.</summary>
    private static string ExplainedSkill => FindPart("valley/skill").SceneObject.ActiveSelf ? GetText("valley/skill/name") : "";

    [WindowFact]
    public void The_hero_walks_and_uses_a_stone_by_keys_and_clicks_online() => WalkAndUseThings(isOnline: true);

    [WindowFact]
    public void The_hero_walks_and_uses_a_stone_and_a_kite_by_keys_and_clicks_in_single_player() => WalkAndUseThings(isOnline: false);

    [WindowFact]
    public void The_hero_obeys_keys_touches_and_the_mouse_until_it_has_won_a_hat_online() => PlayAndFight(isOnline: true);

    [WindowFact]
    public void The_hero_obeys_keys_touches_and_the_mouse_until_it_has_won_a_hat_in_single_player() => PlayAndFight(isOnline: false);

    [WindowFact]
    public void Clicks_on_parts_of_the_interface_dont_move_the_hero()
    {
        mHero = EnterValley(isOnline: false);
        Until(() => FindPart("valley/place").GetComponent<CanvasGroup>()!.Alpha == 1, "the place's name");
        ClickWithoutEffect("Windows/valley/place/name");
        CheckCameraTurnsByMouse();
        HeroControl.RunScript($"""
            local entities = require("entities")
            require("play.target").choose(entities.all[{FindNearestMonster().id}])
            require("hint").showImportant("A line that the player has to read, and that stays for some seconds.")
            """);
        Step(30);
        ClickWithoutEffect("Hints/hint/panel");
        CheckCameraTurnsByMouse();
        foreach (string part in (string[])["own/portrait", "own/name", "own/life", "own/progress", "target/portrait", "target/life"])
            ClickWithoutEffect($"Windows/valley/{part}");
        SavePicture("clicks without effect");

        // A test case has a panel of its own, which doesn't belong to the game's interface.
        KxLuaHelper.RunCase("TestGraphicCase", "");
        Step(5);
        Vector2 panel = new(150, Screen.Height - 20);
        Assert.True(Gui.Covers(panel));
        Click(panel);
        Step(5);
        Assert.True(mHero.IsStateOn(State.STAND), $"the panel of a test case: {mHero.GetCurState()} at {mHero.position}");
    }

    /// <summary>
    /// When a window closes, the skill buttons can appear below the pointer. The player hasn't asked for an explanation then.
    /// </summary>
    [WindowFact]
    public void A_skill_is_explained_when_the_mouse_moves_to_its_button()
    {
        mHero = EnterValley(isOnline: false);
        Input.Simulate.Mouse(GetCenter(FIRST_SKILL_BUTTON));
        Until(() => ExplainedSkill == "Lunge", "the explanation");

        Press(Key.Escape);
        WaitForWindow("menu");
        Assert.Equal("", ExplainedSkill);
        Press(Key.Escape);
        WaitUntilClosed("menu");
        Step(30);
        Assert.Equal("", ExplainedSkill);

        Input.Simulate.Mouse(GetCenter(FIRST_SKILL_BUTTON) + Vector2.One);
        Until(() => ExplainedSkill == "Lunge", "the explanation");
    }

    /// <summary>Other skills may reach the monster, so "too far away" alone would be wrong.</summary>
    [WindowFact]
    public void The_player_reads_which_skill_doesnt_reach_the_monster()
    {
        mHero = EnterValley(isOnline: false);
        Vector3 ram = FindNearestMonster().coreData.position;
        KxLuaWrapper.RolePosition(mHero.id, ram.X, ram.Y, ram.Z - 6);
        // A hero that is led by a key doesn't walk to the monster by itself.
        Input.Simulate.Press(Key.S, down: true);
        Step(5);
        Press(Key.D4);
        Until(() => HintText == "Mossram: too far away for Updraft", "the reason");
        Input.Simulate.Press(Key.S, down: false);
    }

    private void ClickWithoutEffect(string path)
    {
        Click(SceneObject.Find(path)!);
        Step(5);
        Assert.True(mHero.IsStateOn(State.STAND), path);
    }

    /// <summary>Drags with the right mouse button, from wherever the pointer is.</summary>
    private void CheckCameraTurnsByMouse()
    {
        Vector3 forward = Camera.Main!.Transform.Forward;
        Input.Simulate.Button(1, down: true);
        Step();
        Input.Simulate.Mouse(Input.MousePosition + 40 * Vector2.UnitX);
        Step(5);
        Input.Simulate.Button(1, down: false);
        Step();
        Assert.True(Vector3.Dot(forward, Camera.Main.Transform.Forward) < 0.999f);
    }

    private void PlayAndFight(bool isOnline)
    {
        mHero = EnterValley(isOnline);
        UseGesturesAndRoll(isOnline);
        OpenMenu(isOnline);
        UseTouchControls(isOnline);

        // While the mouse button is held on a monster, the hero attacks until it falls.
        MonsterData ram = FindNearestMonster();
        long health = GetHealth(ram);
        Input.Simulate.Mouse(ToScreen(ram.coreData.position + 0.7f * Vector3.UnitY));
        Step();
        Input.Simulate.Button(0, down: true);
        Until(() => GetHealth(ram) < health, "a hit");
        SavePicture($"hero attacks {isOnline}");
        // The ram's attack may miss, so wait only for its motion.
        Until(() => GlobalContext.sceneManager.GetObjectById<MonsterEntity>(ram.id)!.IsStateOn(State.SKILL), "the ram's attack");
        SavePicture($"ram attacks {isOnline}");
        Until(() => ram.isDead, "the ram's fall");
        Input.Simulate.Button(0, down: false);
        // The tutorial remembers what the player has done.
        Assert.True(Prefs.Has("learned_strike") && Prefs.Has("learned_roll") && !Prefs.Has("learned_look"));
        Until(() => FindNearby<DropData>().Any(), "the hat");
        SavePicture($"hat {isOnline}");

        // A click on the hat reaches the ground below it, and the hero takes the hat there.
        HeroControl.Click(FindNearby<DropData>().First().coreData.position);
        Until(() => Own.outlook.headID == HAT_MODEL, "the hat on the hero's head");
        Until(() => !FindNearby<DropData>().Any(), "the empty ground");
        Until(() => HintText?.Contains("Traveller's Hat") == true, "the message about the hat");
        Step(30);
        SavePicture($"hero wears hat {isOnline}");

        // The hero has it in the role window and in the next game, too.
        Press(Key.Escape);
        WaitForWindow("menu");
        Click("menu/panel/heroes");
        WaitForWindow("roles");
        Until(() => SceneObject.Find("stage/dancer_wardrobe/head_hat").OrNull() is { ActiveInHierarchy: true }, "the figure with the hat");
        Press(Key.Enter);
        WaitForWindow("valley");
        Until(() => GlobalContext.sceneManager.GetHeroData()?.outlook.headID == HAT_MODEL, "the hat after the next login");
    }

    /// <summary>The first touch shows a stick and buttons for players without a keyboard.</summary>
    private void UseTouchControls(bool isOnline)
    {
        Vector2 up = new(0, 40);
        // A tap into the sky, where no ground is, leads the hero in that direction.
        Tap(new Vector2(Screen.Width / 2, Screen.Height - 20));
        Until(() => mHero.IsStateOn(State.RUN), "the hero to run towards the sky");
        Until(() => FindPart("valley/touch").SceneObject.ActiveSelf, "the stick");

        Vector2 stick = GetCenter("valley/touch/stick");
        Input.Simulate.Finger(1, stick, TouchPhase.Began);
        Step();
        Input.Simulate.Finger(1, stick + up, TouchPhase.Moved);
        Step(3);
        Assert.True(mHero.IsStateOn(State.RUN));
        Step(10);
        SavePicture($"stick {isOnline}");
        // If another finger touches the stick before the first one leaves it, the hero runs on.
        Input.Simulate.Finger(2, stick + up, TouchPhase.Began);
        Step();
        Input.Simulate.Finger(1, stick, TouchPhase.Ended);
        Step(10);
        Assert.True(mHero.IsStateOn(State.RUN));
        Input.Simulate.Finger(2, stick, TouchPhase.Ended);
        Until(() => mHero.IsStateOn(State.STAND), "the end of the run");

        // A finger that leaves the stick while the menu is open ends the run, too.
        Input.Simulate.Finger(2, stick, TouchPhase.Began);
        Step();
        Input.Simulate.Finger(2, stick + up, TouchPhase.Moved);
        Until(() => mHero.IsStateOn(State.RUN), "the next run");
        Tap(GetCenter("valley/menu"));
        WaitForWindow("menu");
        Input.Simulate.Finger(2, stick, TouchPhase.Ended);
        Tap(GetCenter("menu/panel/playOn"));
        WaitUntilClosed("menu");
        Step(3);
        Assert.True(mHero.IsStateOn(State.STAND));

        // A finger that stays on a skill button uses the skill and shows its explanation.
        Input.Simulate.Finger(1, GetCenter(FIRST_SKILL_BUTTON), TouchPhase.Began);
        Until(() => mHero.IsStateOn(State.SKILL), "the attack");
        Until(() => ExplainedSkill == "Lunge", "the explanation");
        SavePicture($"explanation {isOnline}");
        Input.Simulate.Finger(1, GetCenter(FIRST_SKILL_BUTTON), TouchPhase.Ended);
        Until(() => ExplainedSkill == "", "the end of the explanation");

        // The tutorial now shows no keys and no mouse.
        Until(() => FindPart("valley/lesson").SceneObject.ActiveSelf, "the next lesson");
        Assert.False(FindPart("valley/lesson/key1").SceneObject.ActiveSelf || FindPart("valley/lesson/mouse").SceneObject.ActiveSelf);
    }

    /// <summary>Returns the pixel in the centre of a part of a window.</summary>
    private static Vector2 GetCenter(string path)
    {
        RectTransform part = FindPart(path);
        return part.TransformPoint(new Vector3(part.Rect.Center, 0)).AsVector2();
    }

    private static Vector2 ToScreen(Vector3 position) => Camera.Main!.WorldToScreen(position).AsVector2();

    private static long GetHealth(EntityData data) => data.propertyData.GetLongProp(PropDefine.hp);

    private MonsterData FindNearestMonster()
    {
        MonsterData[] monsters = [];
        Until(() =>
        {
            monsters = [.. FindNearby<MonsterData>()];
            return monsters.Length > 0;
        }, "a monster");
        return monsters.MinBy(monster => Vector3.Distance(monster.coreData.position, mHero.position))!;
    }

    private void WalkAndUseThings(bool isOnline)
    {
        mHero = EnterValley(isOnline);
        SavePicture($"valley {isOnline}");
        Transform camera = Camera.Main!.Transform;
        Vector3 start = mHero.position, cameraStart = camera.Position;

        Input.Simulate.Press(Key.W, down: true);
        Step(2);
        Assert.True(mHero.IsStateOn(State.RUN));
        Step(30);
        SavePicture($"hero walks {isOnline}");
        Input.Simulate.Press(Key.W, down: false);
        Step(3);
        Assert.True(mHero.IsStateOn(State.STAND));
        Assert.True(Vector3.Distance(start, mHero.position) > 2);
        Step(30);
        Assert.True(Vector3.Distance(cameraStart, camera.Position) > 2, "The camera hasn't followed the hero.");

        Vector3 turningPoint = mHero.position;
        Click(ToScreen(start));
        Until(() => mHero.IsStateOn(State.RUN), "the way back");
        Until(() => mHero.IsStateOn(State.STAND), "the end of the way");
        SavePicture($"hero is back {isOnline}");
        Assert.True(Vector3.Distance(start, mHero.position) < 0.3f, $"from {turningPoint} to {mHero.position}, not {start}");

        UseStone(isOnline);
        if (!isOnline)
            FlyByKite();
    }

    /// <summary>The hero waves, dances and sits down, runs on at once, and rolls.</summary>
    private void UseGesturesAndRoll(bool isOnline)
    {
        Vector3 start = mHero.position;
        foreach ((Key key, int state) in ((Key, int)[])
            [(Key.D5, State.EMOJI), (Key.D6, State.EMOJI), (Key.D7, State.MEDITATION)])
        {
            Press(key);
            Until(() => mHero.IsStateOn(state), $"the gesture by {key}");
            Step(30);
            SavePicture($"gesture {key} {isOnline}");
        }
        Input.Simulate.Press(Key.S, down: true);
        Step(4);
        Assert.True(mHero.IsStateOn(State.RUN));
        Input.Simulate.Press(Key.S, down: false);
        Step(3);

        // The tables give the length of a roll: 4 metres, and less on a slope.
        const float MIN_ROLL = 3, MAX_ROLL = 4.1f;
        Vector3 rollStart = mHero.position;
        Press(Key.Space);
        Until(() => mHero.IsStateOn(State.SPRINT), "the roll");
        Until(() => mHero.IsStateOn(State.STAND), "the end of the roll");
        Assert.InRange(Vector3.Distance(rollStart, mHero.position), MIN_ROLL, MAX_ROLL);

        mHero.MoveToPoint(start, isForce: false, isIngroneObstruct: false);
        Until(() => Vector3.Distance(mHero.position, start) < 0.3f && mHero.IsStateOn(State.STAND), "the way back");
    }

    /// <summary>The menu shows the hero, and hides the explanation of a skill.</summary>
    private void OpenMenu(bool isOnline)
    {
        Input.Simulate.Mouse(GetCenter("valley/skills/3"));
        Until(() => ExplainedSkill == "Kestrel's Dive", "the explanation");
        Press(Key.Escape);
        WaitForWindow("menu");
        Assert.Equal("", ExplainedSkill);
        Until(() => FindPart("menu/figure").SceneObject.ActiveSelf, "the hero's figure");
        Step(10);
        SavePicture($"menu {isOnline}");

        Press(Key.Escape);
        WaitUntilClosed("menu");
        // The camera that has drawn the figure is removed with the menu.
        Assert.DoesNotContain(Camera.All, camera => camera.Name == "figure");
    }

    /// <summary>The hero gets a buff from the stone beside the path by a click, and another one by a key.</summary>
    private void UseStone(bool isOnline)
    {
        DoodadData stone = FindNearby<DoodadData>().MinBy(other => Vector3.Distance(other.coreData.position, mHero.position))!;
        CapsuleCollider? body = null;
        Until(() =>
        {
            body = GlobalContext.sceneManager.GetObjectById<DoodadEntity>(stone.id)?.transform.OrNull()?.GetComponent<CapsuleCollider>();
            return body != null;
        }, "the stone");
        Click(ToScreen(body!.Transform.TransformPoint(body.Center)));
        Until(() => FindStoneBuff() != 0, "a buff");
        int firstBuff = FindStoneBuff();
        Until(() => FindPart("valley/blessings/1").SceneObject.ActiveInHierarchy, "the buff's icon");
        SavePicture($"buff {isOnline}");

        Press(Key.E);
        Until(() => FindStoneBuff() is not 0 and var buff && buff != firstBuff, "another buff");
    }

    /// <summary>Returns the hero's buff from a stone, or 0 if there is none.</summary>
    private static int FindStoneBuff() => Enumerable.Range(101, 5).FirstOrDefault(buff => Own.buffData.IsHaveBuff(buff, 0));

    /// <summary>The hero flies up to the ridge by a click on the kite. From above, the kite leads nowhere.</summary>
    private void FlyByKite()
    {
        var below = new Vector3(8, 0.1f, 8);
        mHero.UpdateToPoint(below);
        Step(40);
        DoodadData kite = FindNearby<DoodadData>().Single(doodad => doodad.coreData.configID == KITE);
        Transform? body = null;
        Until(() =>
        {
            body = GlobalContext.sceneManager.GetObjectById<DoodadEntity>(kite.id)?.transform;
            return body != null;
        }, "the kite");

        // The kite's line leans to one side. A click into the air on its other side isn't for the kite.
        HeroControl.RunScript(
            "task = require('play.task') local to = task.approach function task.approach(entity) clicked = entity to(entity) end");
        Click(ToScreen(body!.TransformPoint(new Vector3(0, 4.5f, 0.1f))));
        Step(2);
        HeroControl.RunScript("assert(not clicked, clicked and clicked.name) task.stop() require('play.hero').stop()");

        // A click on the top of the kite is.
        mHero.UpdateToPoint(below);
        Step(40);
        SavePicture("kite");
        Click(ToScreen(body.TransformPoint(new Vector3(0, 5.2f, -1.1f))));
        Until(() => mHero.position.Y > 3, "the flight");
        Until(() => mHero.IsStateOn(State.STAND), "the end of the flight");

        // On the ridge, the kite is near, but the way down to it is long. So the key E doesn't choose it.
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
        // After a click on the kite, the player reads that it leads only up.
        HeroControl.TurnCamera(270);
        Step(60);
        SavePicture("kite from above");
        Click(ToScreen(body.TransformPoint(new Vector3(0, 4.6f, -1.1f))));
        Until(() => HintText?.Contains("only fly up") == true, "the reason");
        HeroControl.RunScript("assert(not require('play.task').isActive())");

        // The arrows that show the way use the kite only from below.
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
}
