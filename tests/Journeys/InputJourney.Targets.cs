using System.Globalization;
using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <content>Which entity a skill or a click is for.</content>
public sealed partial class InputJourney
{
    private static SceneManager Scene => GlobalContext.sceneManager;

    [Fact]
    public void The_first_skill_attacks_the_chosen_monster_or_the_nearest_one_if_the_choice_was_long_ago()
    {
        const int SOON = 5;
        HeroControl control = EnterSinglePlayer(DANCER);

        Assert.Equal(control.FarRam, ChooseAndAttack(control.FarRam, SOON));
        // By then, the player's choice doesn't count any more.
        Assert.Equal(control.NearRam, ChooseAndAttack(control.FarRam, CHOICE_TIME));
        Assert.Equal(control.NearRam, ChooseAndAttack(null, SOON));

        // Chooses a monster or none, uses the first skill some frames later, and returns the monster that the hero attacks.
        long ChooseAndAttack(long? monster, int framesLater)
        {
            control.Reset();
            string choice = monster is null ? "nil" : $"require('entities').all[{monster}]";
            HeroControl.RunScript($"require('play.target').choose({choice})");
            control.Step(framesLater);
            control.TapKey(Key.D1);
            control.Step(1);
            return GetAttackedMonster();
        }
    }

    /// <summary>Returns the ID of the monster that the hero attacks. There must be one.</summary>
    private static long GetAttackedMonster()
    {
        HeroControl.RunScript("attackedId = require('play.task').getFoe().id");
        using Lua.LuaTable globals = GlobalContext.luaManager.Machine!.GetGlobals();
        return Convert.ToInt64(globals["attackedId"], CultureInfo.InvariantCulture);
    }

    [Fact]
    public void Without_a_monster_in_reach_or_in_view_the_first_skill_hits_the_air()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        // The rams are 16 metres away, and the camera looks in the other direction.
        foreach (long ram in (long[])[control.NearRam, control.FarRam])
            MoveMonster(ram, HeroControl.Home - new Vector3(0, 0, 16));
        HeroControl.TurnCamera(0);
        control.Step(CHOICE_TIME);

        int refusalsBefore = HeroControl.RefusalCount, attacksBefore = HeroControl.AttackCount;
        control.TapKey(Key.D1);
        control.Until(() => HeroControl.AttackCount > attacksBefore, "the attack");

        Assert.Equal(refusalsBefore, HeroControl.RefusalCount);
    }

    [Fact]
    public void Without_automatic_targets_the_hero_attacks_where_it_looks_and_stays_there()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        // This setting turns off automatic targets.
        HeroControl.RunScript("require('settings').set('lock', 0)");
        control.Reset();
        HeroControl.TurnCamera(0);
        control.Step(CAMERA_TIME);
        // The arrow key turns the hero to the south. The near ram is to the north.
        HeroControl.HoldKey(Key.Down);
        control.Step(REACTION_TIME);
        Input.Simulate.Press(Key.Down, down: false);
        control.Until(() => HeroControl.State == State.STAND, "the hero to stand");

        Vector3 position = HeroControl.Hero.position;
        foreach (Key key in (Key[])[Key.D1, Key.D2])
        {
            int attacksBefore = HeroControl.AttackCount;
            control.TapKey(key);
            control.Until(() => HeroControl.AttackCount > attacksBefore, $"the attack by {key}");
            control.Until(() => HeroControl.State == State.STAND, "the end of the attack");
            Assert.True(HeroControl.Hero.forward.Z < -0.95f, $"The hero turns to {HeroControl.Hero.forward} by {key}.");
            Assert.True(Vector3.Distance(position, HeroControl.Hero.position) < 1.5f, $"The hero runs away by {key}.");
        }
    }

    [Fact]
    public void A_rider_gets_off_for_an_attack_only_if_there_is_a_target()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        foreach (bool isRunning in (bool[])[false, true])
        {
            control.Reset();
            control.MoveRamsAway();
            control.Mount();
            if (isRunning)
                HeroControl.HoldKey(Key.W);
            control.Step(CHOICE_TIME);

            int refusalsBefore = HeroControl.RefusalCount;
            control.TapKey(Key.D1);
            control.Step(REACTION_TIME);

            Assert.True(HeroControl.Data.isRide);
            Assert.Equal(refusalsBefore + 1, HeroControl.RefusalCount);
        }

        HeroControl.ReleaseMoveKeys();
        MoveMonster(control.NearRam, HeroControl.Hero.position + new Vector3(0, 0, 2));
        control.Step(REACTION_TIME);
        control.TapKey(Key.D1);
        control.Until(() => !HeroControl.Data.isRide && HeroControl.State == State.SKILL, "the attack on foot");
    }

    /// <summary>A ram is longer than the body with which the client detects clicks, and it walks on while the player aims.</summary>
    [Fact]
    public void A_click_just_beside_a_ram_is_for_the_ram()
    {
        const float DISTANCE_TO_RAM = 0.8f;
        HeroControl control = EnterSinglePlayer(DANCER);
        // Other entities could be nearer to the click.
        HeroControl.RunScript("""
            local entities = require("entities")
            for id, entity in pairs(entities.all) do
                if entity.kind == entities.DOODAD or entity.kind == entities.PLANT then Kestrun.KxLuaWrapper.RemoveEntity(id) end
            end
            """);
        HeroControl.TurnCamera(0);
        control.Step(CAMERA_TIME);

        Vector3 ram = Scene.GetObjectById<MonsterEntity>(control.FarRam)!.position;
        Click(ToScreen(ram + 0.6f * Vector3.UnitY + DISTANCE_TO_RAM * Camera.Main!.Transform.Right));

        control.Until(() => HeroControl.State == State.SKILL, "the attack");
    }

    [Fact]
    public void While_the_mouse_button_is_held_the_hero_follows_the_pointer()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        control.MoveRamsAway();
        HeroControl.TurnCamera(0);
        control.Step(CAMERA_TIME);
        Input.Simulate.Mouse(ToScreen(HeroControl.Home + new Vector3(0, 0, 5)));
        Input.Simulate.Button(0, down: true);
        control.Until(() => HeroControl.State == State.RUN, "the walk");

        Vector3 target = HeroControl.Home + new Vector3(3, 0, 3);
        for (int frame = 0; frame < WALK_TIME; frame++)
        {
            // The camera moves with the hero, so the target is at another pixel in each frame.
            Input.Simulate.Mouse(ToScreen(target));
            control.Step(1);
        }
        Input.Simulate.Button(0, down: false);
        control.Until(() => HeroControl.State == State.STAND, "the end of the walk");

        Vector3 position = HeroControl.Hero.position;
        Assert.True(Vector3.Distance(target, position) < 1, $"The hero is at {position}, not at {target}.");
    }

    /// <summary>Each click on a monster is worth two attacks.</summary>
    [Fact]
    public void A_second_click_at_the_same_pixel_is_for_the_same_monster_and_a_click_elsewhere_ends_the_fight()
    {
        const int ATTACKS_PER_CLICK = 2;
        // After its attacks, the hero stands this far to the south of the ram.
        const float DISTANCE_TO_RAM = 1.7f;
        HeroControl control = EnterSinglePlayer(DANCER);
        // Lead the hero to the ram by a click, and wait until its attacks have ended.
        HeroControl.Click(control.NearRam);
        control.Step(CHOICE_TIME);
        Assert.Equal(State.STAND, HeroControl.State);

        // The player clicks the ram. It walks away, so the second click at the same pixel hits only the ground.
        int attacksBefore = HeroControl.AttackCount;
        Vector3 clickedPosition = HeroControl.Hero.position + DISTANCE_TO_RAM * Vector3.UnitZ;
        HeroControl.Click(control.NearRam);
        control.Step(REACTION_TIME);
        MoveMonster(control.NearRam, clickedPosition + new Vector3(2.5f, 0, 1));
        HeroControl.Click(clickedPosition, isSamePointer: true);
        control.Until(() => HeroControl.AttackCount > attacksBefore + ATTACKS_PER_CLICK, "an attack for the second click");

        // The player moves the mouse, and clicks the ground elsewhere.
        HeroControl.Click(HeroControl.Meadow);
        control.Until(() => Vector3.Distance(HeroControl.Hero.position, HeroControl.Meadow) < 0.5f, "the way out of the fight");
    }

    [Fact]
    public void A_chosen_target_is_forgotten_after_ten_seconds_without_a_fight()
    {
        const int SECOND = 30;
        const string HAS_TARGET = "require('play.target').get() ~= nil";
        HeroControl control = EnterSinglePlayer(DANCER);

        // This key chooses a monster.
        control.TapKey(Key.Tab);
        Assert.True(HeroControl.CheckScript(HAS_TARGET));
        control.Step(9 * SECOND);
        Assert.True(HeroControl.CheckScript(HAS_TARGET));

        control.Step(2 * SECOND);
        Assert.False(HeroControl.CheckScript(HAS_TARGET));
    }

    [Fact]
    public void The_game_leads_to_a_far_monster_only_if_none_is_near()
    {
        const string HAS_FAR_FOE = "require('play.target').findFarFoe() ~= nil";
        HeroControl control = EnterSinglePlayer(DANCER);
        // Two rams stand near the hero.
        Assert.False(HeroControl.CheckScript(HAS_FAR_FOE));

        // On the ridge there is no monster, so the rams are the nearest ones.
        HeroControl.Hero.UpdateToPoint(new(20, 3.6f, -2));
        control.Step(REACTION_TIME);
        Assert.True(HeroControl.CheckScript(HAS_FAR_FOE));
    }

    [Fact]
    public void Without_a_chosen_target_the_hero_attacks_the_monster_that_a_friend_fights()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        long friend = control.CreateEntity(EntityType.Player, 1, new(-2.5f, 0, 2));
        foreach (bool isFriendFighting in (ReadOnlySpan<bool>)[false, true])
        {
            control.Reset();
            MoveMonster(control.NearRam, HeroControl.Home + new Vector3(0.3f, 0, 4));
            control.Step(REACTION_TIME);
            if (isFriendFighting)
                HeroControl.ReportHit(friend, control.FarRam);

            control.TapKey(Key.D1);

            long expectedTarget = isFriendFighting ? control.FarRam : control.NearRam;
            Assert.True(HeroControl.CheckScript($"require('play.target').get().id == {expectedTarget}"));
        }
    }

    [Fact]
    public void A_click_on_a_name_is_for_the_entity_that_has_it()
    {
        HeroControl control = EnterSinglePlayer(DANCER);

        ClickName(control.Trader);
        control.Until(() => IsShown("talk"), "the talk");

        ClickName(control.FarRam);
        control.Until(() => HeroControl.State == State.SKILL, "the attack");

        void ClickName(long owner)
        {
            control.Reset();
            TurnCameraTo(Scene.GetEntityData(owner)!.coreData.position);
            control.Step(CAMERA_TIME);
            Click(FindName(owner));
        }
    }

    /// <param name="ramDistance">Metres from the trader towards the hero.</param>
    [Theory]
    [InlineData(3, false)]
    [InlineData(-4, true)]
    public void A_click_where_a_name_and_the_body_of_another_entity_overlap_is_for_the_nearer_entity(
        float ramDistance, bool isTraderExpected)
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        Vector3 trader = Scene.GetEntityData(control.Trader)!.coreData.position;
        Vector3 toTrader = trader - HeroControl.Home;
        TurnCameraTo(trader);
        control.Step(CAMERA_TIME);
        Vector2 name = FindName(control.Trader);
        var ram = Scene.GetObjectById<MonsterEntity>(control.FarRam)!;
        ram.UpdateToPoint(trader - ramDistance * Vector3.Normalize(toTrader));
        control.Step(REACTION_TIME);
        // The ram is so high that the name is in front of it or behind it.
        CapsuleCollider body = ram.transform!.GetComponent<CapsuleCollider>()!;
        body.Height = 20;
        body.Radius = 1;
        body.Center = Vector3.Zero;

        Click(name);

        control.Until(() => IsShown("talk") || HeroControl.State == State.SKILL, "the talk or the attack");
        Assert.Equal(isTraderExpected, IsShown("talk"));
    }

    /// <summary>The player opens the input field just before or just after the talk begins.</summary>
    [Fact]
    public void Writing_a_message_just_after_a_click_on_the_trader_chooses_no_answer_in_the_talk()
    {
        // The player types one letter in each frame, until the hero would certainly have reached the trader.
        const int LETTERS = WALK_TIME;
        // A talk that has just opened needs some frames to disappear.
        const int CLOSING_FRAMES = REACTION_TIME;
        HeroControl control = EnterSinglePlayer(DANCER);
        foreach (int framesAfterClick in (int[])[0, 5, 10, 12, 14, 16, 18, 20, 25, 30])
        {
            control.Reset();
            HeroControl.Click(control.Trader);
            control.Step(framesAfterClick);
            control.TapKey(Key.Enter);

            // In a talk, the key E selects the next answer.
            for (int frame = 0; frame < LETTERS; frame++)
            {
                Input.Simulate.Type("e");
                control.TapKey(Key.E);
                bool isTalkClosed = frame < CLOSING_FRAMES || !IsShown("talk");
                Assert.True(IsShown("valley/say") && isTalkClosed, $"The hero talks, {framesAfterClick} and {frame} frames later.");
            }
            control.TapKey(Key.Enter);
            control.Until(() => MessageText.EndsWith(new string('e', LETTERS)), "the message");
        }
    }

    private static void MoveMonster(long id, Vector3 position) => Scene.GetObjectById<MonsterEntity>(id)!.UpdateToPoint(position);

    private static Vector2 ToScreen(Vector3 position) => Camera.Main!.WorldToScreen(position).AsVector2();

    /// <summary>Turns the camera from the hero's first position to another one.</summary>
    private static void TurnCameraTo(Vector3 position)
    {
        Vector3 direction = position - HeroControl.Home;
        HeroControl.TurnCamera((int)(MathF.Atan2(direction.X, direction.Z) * 180 / MathF.PI));
    }

    /// <summary>Returns the pixel in the middle of the name above an entity.</summary>
    private static Vector2 FindName(long owner)
    {
        HudRenderer name = SceneObject.Find($"HudCamera/{owner}/name")!.GetComponent<HudRenderer>()!;
        Vector3 position = SceneObject.Find("HudCamera")!.GetComponent<Camera>()!.WorldToViewport(name.Bounds.Center);
        return new(position.X * Screen.Width, position.Y * Screen.Height);
    }
}
