using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>
/// The fight with the Old Cairn, a huge monster in the hollow. A squire helps the hero there. Who only attacks is defeated, and who leaves
/// the red areas on the ground wins.
/// </summary>
public sealed class CairnJourney : GameJourney
{
    /// <summary>What a hero can wear. The spear is left behind by the Old Cairn, and the lantern belongs to the hollow.</summary>
    private const int SPEAR = 2, LANTERN = 9;
    /// <summary>Frames after which the player has noticed what is on the screen.</summary>
    private const int PLAYER_REACTION = 40;
    /// <summary>Frames after which a key press has had its effect.</summary>
    private const int KEY_REACTION = 15;
    private const string ADVICE_FOR_BEGINNERS = "Too strong for a beginner";

    /// <summary>The gates between the two places.</summary>
    private static readonly Vector3 mGateToHollow = new(-20.6f, 0, -3.1f), mGateToValley = new(-10, 0, 14);

    private static SceneManager Scene => GlobalContext.sceneManager;
    private static HeroData Data => Scene.GetHeroData()!;
    private static HeroEntity Hero => Scene.GetObjectById<HeroEntity>(Data.id)!;

    /// <summary>True if the player sees the name and the health of the Old Cairn, as during the whole fight.</summary>
    private static bool IsCairnFighting => IsShown("valley/guardian");

    /// <summary>The player only attacks in the first fight. In the second one, the player also avoids the red areas.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_player_loses_the_first_fight_in_the_hollow_wins_the_second_one_and_returns_with_the_reward(bool isOnline)
    {
        GlobalConstant.IS_NETWORK = isOnline;
        StartGame();
        LogInAndEnter();
        WaitForHero();
        EnterHollow();
        ReadAdvice();

        Fight(isCareful: false);
        Assert.True(Data.isDead);
        GetUpAtEntrance();

        Fight(isCareful: true);
        Assert.False(Data.isDead);
        // Online, the player skips the story about the end of the fight. In single-player it plays to its end.
        if (isOnline)
            SkipStory();
        CheckHollowAfterVictory();
        TakeLoot();
        HealByItem();

        WalkThroughGate(mGateToValley, VALLEY);
        TalkToOdo();
    }

    /// <summary>The squire's advice stays until the player has read it. The player can also hear it again by the key E.</summary>
    private void ReadAdvice()
    {
        WaitForHint(ADVICE_FOR_BEGINNERS);
        Until(() => SceneObject.Find("Windows/valley/place")!.GetComponent<CanvasGroup>()!.Alpha == 1, "the place's name");
        Assert.Contains(ADVICE_FOR_BEGINNERS, HintText);
        Until(() => string.IsNullOrEmpty(HintText), "the end of the advice");
        Press(Key.E);
        WaitForHint(ADVICE_FOR_BEGINNERS);
        Until(() => MessageText.Contains("The gate behind you leads out"), "where the way out is");
    }

    /// <summary>A defeated hero gets up at the entrance. If the squire stands there, it makes room.</summary>
    private void GetUpAtEntrance()
    {
        Until(() => IsShown("valley/defeat/getUp"), "the button to get up");
        Assert.True(Data.IsSoulState());
        HeroControl.RunScript("""require("play.camera").turn(400, 0)""");
        Vector3 entrance = Scene.GetRevivePos();
        BaseEntity squire = Scene.GetObjectById<BaseEntity>(Squire.id)!;
        squire.UpdateToPoint(entrance);

        Click(SceneObject.Find("Windows/valley/defeat/getUp")!);
        Until(() => Hero.IsStateOn(State.STAND) && CanLeave, "the living hero");
        Until(() => Vector3.Distance(squire.position, Hero.position) > 1, "room beside the squire");
        Assert.True(Vector3.Distance(entrance, Hero.position) < 0.1f, $"The hero had to go to {Hero.position}.");

        // The hero and the camera look into the chamber again, to the south.
        Assert.True(GetGroundDirection(Camera.Main!.Transform.Forward).Y < -0.9f);
        Assert.True(GetGroundDirection(Hero.transform!.Forward).Y < -0.9f);
        WaitForHint("come back at level 3");
    }

    private void SkipStory()
    {
        Until(() => SceneObject.Find("Windows/story")!.GetComponent<CanvasGroup>()!.Alpha == 1, "the story");
        // A change of the window's size must not fail on the hero of the story, which has no name.
        HeroControl.RunScript("require('events').raise(require('events').RESIZED)");
        // A key that the player pressed for the fight doesn't skip the story.
        Press(Key.Escape);
        Until(() => Level == "2", "the new level");

        // A click into the picture doesn't skip it, either. Only the button does.
        Step(PLAYER_REACTION);
        Click(SceneObject.Find("Windows/story/all")!);
        Step(KEY_REACTION);
        Assert.True(IsShown("story"));
        Click(SceneObject.Find("Windows/story/skip")!);
        Step(KEY_REACTION);
        Assert.False(IsShown("story"));
    }

    private void CheckHollowAfterVictory()
    {
        Until(() => !IsShown("story"), "the end of the story");
        Until(() => CanLeave, "the way out");
        Assert.True(Hero.isActive);
        Assert.Equal(1, Time.Scale);
        Until(() => Level == "2", "the new level");

        // The Old Cairn's stones lie there. Nobody can walk through them or stand inside them.
        Assert.False(KxLuaWrapper.RoleCanReach(Hero.id, 0, 0, -8));
        foreach (long id in FindNearby<FightData>().Where(IsSquire).Select(data => data.id).Append(Hero.id))
        {
            Vector3 position = Scene.GetObjectById<BaseEntity>(id)!.position;
            Assert.True(KxLuaWrapper.RoleCanReach(Hero.id, position.X, 0, position.Z), $"{id} stands inside the stones, at {position}.");
        }
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_player_who_leaves_while_the_Old_Cairn_falls_can_play_on_after_the_return(bool isOnline)
    {
        GlobalConstant.IS_NETWORK = isOnline;
        EnterHollowFromStart();
        WakeCairn();
        DefeatCairn();
        // The story begins in slow motion.
        Until(() => Time.Scale < 1, "the story");

        if (isOnline)
        {
            LoseConnectionAndReturn();
        }
        else
        {
            // A single-player game has no connection to lose, so the player logs out.
            KxLuaHelper.Relogin();
            WaitForScene(GlobalConstant.SCENE_LOGIN);
            Assert.Equal(1, Time.Scale);
            LogInAndEnter();
            // The hero has the reward for the victory.
            Assert.NotEqual(0, Data.propertyData.GetLongProp("exp"));
            Assert.Contains(SPEAR, Data.coreData.magicalList!);
        }

        WaitForHero();
        // If the story went on, the player would see it by then.
        Step(KEY_REACTION);
        Assert.False(IsShown("story") || Data.IsHideState());
        Assert.Equal(1, Time.Scale);
        AssertCanWalk();
    }

    /// <summary>The last attack of the Old Cairn can still hit the hero.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_hero_that_falls_together_with_the_Old_Cairn_has_won(bool fallsDuringStory)
    {
        GlobalConstant.IS_NETWORK = false;
        EnterHollowFromStart();
        WakeCairn();
        DefeatCairn();
        if (fallsDuringStory)
        {
            Until(() => IsShown("story"), "the story");
            Step(PLAYER_REACTION);
        }
        Data.coreProp.SetProp(PropDefine.hp, 0L);

        Until(() => IsShown("story"), "the story");
        Until(() => !IsShown("story") && IsShown("valley/defeat/getUp"), "the button to get up");
        Click(SceneObject.Find("Windows/valley/defeat/getUp")!);
        Until(() => Hero.IsStateOn(State.STAND) && !Data.IsHideState() && CanLeave, "the living hero");

        Assert.False(IsCairnFighting);
        Assert.True(FindNearby<DropData>().Any(), "The Old Cairn has left no item behind.");
        AssertCanWalk();
    }

    private void AssertCanWalk()
    {
        Vector3 start = Hero.position;
        Input.Simulate.Press(Key.W, down: true);
        Until(() => Vector3.Distance(start, Hero.position) > 1, "the hero to walk");
        Input.Simulate.Press(Key.W, down: false);
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void An_attack_ends_the_ride_also_in_the_hollow(bool isOnline)
    {
        const int PONY = 4;
        GlobalConstant.IS_NETWORK = isOnline;
        StartGame();
        LogInAndEnter();
        if (isOnline)
            ChangeServerWorld(world => world.PlayerHeroes.Single().Wear(PONY));
        else
            HeroControl.RunScript($"require('offline.wardrobe').putOn({PONY})");
        EnterHollow();

        ToggleRide(isRiding: true);
        // The script uses the skill at once. After a key press, the hero would first walk to the Old Cairn.
        HeroControl.RunScript("require('play.hero').useSkill(1)");
        Until(() => !Data.isRide && Hero.IsStateOn(State.STAND), "the end of the attack");
        ToggleRide(isRiding: true);
        ToggleRide(isRiding: false);

        void ToggleRide(bool isRiding)
        {
            Press(Key.R);
            Until(() => Data.isRide == isRiding && Hero.IsStateOn(State.STAND), isRiding ? "the horse" : "the hero on foot");
        }
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void The_hero_has_its_abilities_and_the_help_of_its_kestrel_also_in_the_hollow(bool isOnline)
    {
        // The feature (passive ability) that a hero gets for its skills.
        const int SKILL_FEATURE = 102;
        GlobalConstant.IS_NETWORK = isOnline;
        EnterHollowFromStart();
        Assert.Contains(SKILL_FEATURE, Data.featureData.GetFeatureList());

        WakeCairn();
        BaseEntity kestrel = Scene.GetObjectById<BaseEntity>(FindNearby<PetData>().Single().id)!;
        MonsterData cairn = FindNearby<MonsterData>().Single();
        UntilWithFullHealth(() =>
        {
            Attack(Hero, cairn);
            return kestrel.IsStateOn(State.SKILL);
        }, "the kestrel's attack");
    }

    [Fact]
    public void The_squire_doesnt_stay_between_the_hero_and_the_camera()
    {
        const float DISTANCE = 1.8f;
        const int FIGHT_FRAMES = 100;
        // The squire may first have to leave a red area, which takes this number of frames.
        const int MAX_HIDDEN_FRAMES = 45;
        GlobalConstant.IS_NETWORK = false;
        EnterHollowFromStart();
        BaseEntity? squire = null;
        Until(() =>
        {
            squire = FindNearby<PlayerData>().Where(data => !Scene.IsHero(data.id))
                .Select(data => Scene.GetObjectById<BaseEntity>(data.id)).FirstOrDefault();
            return squire is { isActive: true };
        }, "the squire");

        foreach (int cameraDirection in (int[])[0, 90, 180, 270])
        {
            HeroControl.TurnCamera(cameraDirection);
            Step(PLAYER_REACTION);
            PutSquireBeforeHero();
            Step(PLAYER_REACTION);
            Until(() => squire!.IsStateOn(State.STAND) && !IsHidingHero(), $"a free view at {cameraDirection} degrees");
        }

        // In the fight, too.
        HeroControl.TurnCamera(180);
        WakeCairn();
        Until(() => squire!.IsStateOn(State.SKILL), "the squire's first attack");
        foreach (int cameraDirection in (int[])[0, 90, 180, 270])
        {
            HeroControl.TurnCamera(cameraDirection);
            for (int frame = 0; frame < FIGHT_FRAMES || squire!.IsStateOn(State.SKILL); frame++)
                StepWithFullHealth();
            PutSquireBeforeHero();
            int hiddenFrames = 0;
            for (int frame = 0; frame < FIGHT_FRAMES; frame++)
            {
                StepWithFullHealth();
                if (IsHidingHero())
                    hiddenFrames++;
            }
            Assert.True(hiddenFrames < MAX_HIDDEN_FRAMES,
                $"The squire hides the hero for {hiddenFrames} frames at {cameraDirection} degrees.");
        }

        void StepWithFullHealth()
        {
            RestoreHealth();
            Step();
        }

        void PutSquireBeforeHero()
        {
            Vector2 toCamera = -GetGroundDirection(Camera.Main!.Transform.Forward);
            squire!.UpdateToPoint(Hero.position + DISTANCE * new Vector3(toCamera.X, 0, toCamera.Y));
        }

        bool IsHidingHero()
        {
            const float BODY_WIDTH = 0.8f;
            Vector3 offset = squire!.position - Hero.position;
            Vector2 toCamera = -GetGroundDirection(Camera.Main!.Transform.Forward);
            bool isBeforeHero = offset.X * toCamera.X + offset.Z * toCamera.Y > 0;
            return isBeforeHero && Math.Abs(offset.X * toCamera.Y - offset.Z * toCamera.X) < BODY_WIDTH;
        }
    }

    /// <summary>The player reads that a fallen squire will be back. The game never suggests to help it up.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_fallen_squire_gets_up_again_whenever_the_hero_falls(bool isOnline)
    {
        // Frames for which the squire lies there, and after which the player would see that it needs help.
        const int REST_TIME = 150, PROMPT_TIME = 20;
        GlobalConstant.IS_NETWORK = isOnline;
        EnterHollowFromStart();
        // HeroFallsAfter is the number of frames from the squire's fall to the hero's. If it is null, the hero falls when the squire is up
        // again.
        (string Name, bool IsThrown, int? HeroFallsAfter)[] cases =
        [
            ("only the squire falls", false, null),
            ("only the squire falls, and is thrown", true, null),
            ("both fall at once", false, 0),
            ("the hero falls later", false, REST_TIME),
            ("the hero falls later, and the squire is thrown", true, REST_TIME),
        ];
        foreach ((string name, bool isThrown, int? heroFallsAfter) in cases)
        {
            WakeCairn();
            Assert.False(Squire.IsEnemy(Data) || Data.IsEnemy(Squire), "The hero and the squire are enemies.");
            Assert.True(Squire.IsEnemy(FindNearby<MonsterData>().Single()));
            BaseEntity squire = Scene.GetObjectById<BaseEntity>(Squire.id)!;

            // The squire falls.
            if (isThrown)
            {
                Squire.flyHandler.duration = 0.4f;
                Squire.flyHandler.pos = squire.position + 1.5f * Vector3.UnitZ;
                Squire.flyHandler.DirtyData();
                Step(3);
            }
            squire.UpdateToPoint(Hero.position + 2 * Vector3.UnitX);
            Squire.coreProp.SetProp(PropDefine.hp, 0L);
            if (heroFallsAfter != 0)
                UntilWithFullHealth(() => MessageText.Contains("out of breath"), "the squire's message");

            // Meanwhile, the game doesn't suggest to help it.
            int frames = 0;
            if (heroFallsAfter is null)
            {
                UntilWithFullHealth(() =>
                {
                    bool isOver = frames >= PROMPT_TIME;
                    frames++;
                    return isOver || IsHelpSuggested();
                }, "the squire's rest");
            }
            Assert.False(IsHelpSuggested());

            // The squire gets up, before or after the hero falls.
            if (heroFallsAfter is not null)
            {
                UntilWithFullHealth(() =>
                {
                    bool isOver = frames >= heroFallsAfter;
                    frames++;
                    return isOver;
                }, "the moment of the hero's fall");
                FallAndGetUp();
            }
            UntilWithFullHealth(() => squire.GetCurState() is State.STAND or State.RUN or State.SKILL, $"the squire: {name}");
            if (heroFallsAfter is null)
                FallAndGetUp();
        }

        // The hero leaves the hollow or loses the connection while the squire lies there.
        foreach (bool isConnectionLost in isOnline ? (bool[])[false, true] : [false])
        {
            WakeCairn();
            Squire.coreProp.SetProp(PropDefine.hp, 0L);
            UntilWithFullHealth(() => MessageText.Contains("out of breath"), "the squire's message");
            if (isConnectionLost)
                LoseConnectionAndReturn();
            else
                LeaveAndReturn();
            Until(() => FindNearby<FightData>().Any(IsSquire) && Scene.GetObjectById<BaseEntity>(Squire.id)?.IsStateOn(State.STAND) == true,
                $"the next squire, after a lost connection: {isConnectionLost}");
        }

        static bool IsHelpSuggested() => HeroControl.CheckScript("require('play.prompt').getAction() == 'help'");

        void FallAndGetUp()
        {
            Data.coreProp.SetProp(PropDefine.hp, 0L);
            Until(() => IsShown("valley/defeat/getUp"), "the button to get up");
            Assert.DoesNotContain("Friends", SceneObject.Find("Windows/valley/defeat/shade")!.GetComponent<Text>()!.Value);
            Click(SceneObject.Find("Windows/valley/defeat/getUp")!);
            Until(() => Hero.IsStateOn(State.STAND) && CanLeave, "the living hero");
        }
    }

    /// <summary>The Old Cairn can walk over the squire, and stay there.</summary>
    [Fact]
    public void The_squire_steps_out_from_between_the_Old_Cairns_feet()
    {
        const float FOOT_DISTANCE = 1.9f;
        GlobalConstant.IS_NETWORK = false;
        EnterHollowFromStart();
        WakeCairn();
        BaseEntity cairn = Scene.GetObjectById<BaseEntity>(FindNearby<MonsterData>().First().id)!;
        BaseEntity squire = Scene.GetObjectById<BaseEntity>(Squire.id)!;
        Until(() => squire.IsStateOn(State.STAND) && cairn.IsStateOn(State.SKILL), "a moment in which both stay where they are");
        squire.UpdateToPoint(cairn.position + new Vector3(0.5f, 0, 0));

        // The squire may still finish an attack, but must not begin another one there.
        Step(3);
        Until(() => !squire.IsStateOn(State.SKILL), "the end of an attack");
        Until(() =>
        {
            Assert.False(squire.IsStateOn(State.SKILL), "The squire attacks there.");
            return Vector3.Distance(squire.position, cairn.position) > FOOT_DISTANCE;
        }, "the squire to step out");
    }

    [Fact]
    public void The_Old_Cairn_turns_to_a_hero_at_its_side_before_its_first_attack()
    {
        GlobalConstant.IS_NETWORK = false;
        EnterHollowFromStart();

        // The Old Cairn lies at (0, 0, -7) and looks along the Z axis.
        Hero.UpdateToPoint(new(5, 0, -7));
        Until(() => IsCairnFighting, "the Old Cairn");
        BaseEntity cairn = Scene.GetObjectById<BaseEntity>(FindNearby<MonsterData>().Single().id)!;
        // An attack turns it at once, so look at its direction in the frame before.
        Vector3 direction = default;
        Until(() =>
        {
            if (cairn.IsStateOn(State.SKILL))
                return true;
            direction = cairn.transform!.Forward;
            return false;
        }, "the first attack");

        Vector2 directionToHero = GetGroundDirection(Hero.position - cairn.position);
        Assert.True(Vector2.Dot(GetGroundDirection(direction), directionToHero) > 0.9f);
    }

    [Fact]
    public void The_squire_avoids_at_least_three_of_four_attacks()
    {
        const int ATTACKS = 16;
        GlobalConstant.IS_NETWORK = false;
        EnterHollowFromStart();
        WakeCairn();
        BaseEntity cairn = Scene.GetObjectById<BaseEntity>(FindNearby<MonsterData>().Single().id)!;
        int attacks = 0, hits = 0;
        bool wasAttacking = false, isSquireHit = false;
        UntilWithFullHealth(() =>
        {
            long maxHealth = Squire.propertyData.GetLongProp(PropDefine.hpMax);
            isSquireHit |= Squire.propertyData.GetLongProp(PropDefine.hp) < maxHealth;
            Squire.coreProp.SetProp(PropDefine.hp, maxHealth);

            bool isAttacking = cairn.IsStateOn(State.SKILL);
            if (wasAttacking && !isAttacking)
            {
                attacks++;
                if (isSquireHit)
                    hits++;
                isSquireHit = false;
            }
            wasAttacking = isAttacking;
            return attacks == ATTACKS;
        }, "the attacks");
        Assert.True(hits <= ATTACKS / 4, $"{hits} of {attacks} attacks have hit the squire.");
    }

    [Fact]
    public void A_hero_that_walks_past_the_Old_Cairn_wakes_it_and_finds_the_gate_barred()
    {
        // Metres from the middle of the chamber to its wall. The Old Cairn sleeps 7 metres to the south of the middle.
        const float CHAMBER_RADIUS = 11;
        // The gate behind the Old Cairn.
        var gate = new Vector3(4.5f, 1.5f, -25.4f);
        GlobalConstant.IS_NETWORK = false;
        EnterHollowFromStart();

        // At the wall, the hero is so far from the Old Cairn that it sleeps on, and the gate is open.
        Hero.UpdateToPoint(new(CHAMBER_RADIUS, 0, 0));
        Step(PLAYER_REACTION);
        Assert.True(!IsCairnFighting && KxLuaWrapper.RoleCanReach(Hero.id, gate.X, gate.Y, gate.Z));

        // The key E never leads past the Old Cairn, but to the gate through which the hero has come.
        HeroControl.TurnCamera(GetDirection(gate));
        Step(PLAYER_REACTION);
        Assert.True(HeroControl.CheckScript("require('play.prompt').getAction() == nil"));
        HeroControl.TurnCamera(GetDirection(mGateToValley));
        Until(() => HeroControl.CheckScript("require('play.prompt').getAction() == 'leave'"), "the sign at the exit");

        // On the way to the gate, the hero wakes it.
        KxLuaWrapper.RoleMove(Hero.id, gate.X, gate.Y, gate.Z, speed: 0, isIngroneObstruct: false);
        Until(() => IsCairnFighting, "the Old Cairn");
        Assert.False(KxLuaWrapper.RoleCanReach(Hero.id, gate.X, gate.Y, gate.Z));

        // In front of the bars, the player reads why the gate is closed, and the key E isn't for leaving.
        Hero.UpdateToPoint(gate + 2 * Vector3.UnitZ);
        HeroControl.TurnCamera(180);
        Until(() => MessageText.Contains("Barred"), "the reason");
        Step(PLAYER_REACTION);
        HeroControl.RunScript("assert(require('play.prompt').getAction() ~= 'leave')");
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_hero_can_leave_through_the_entrance_before_the_fight_and_after_a_defeat(bool isOnline)
    {
        GlobalConstant.IS_NETWORK = isOnline;
        EnterHollowFromStart();
        WalkThroughGate(mGateToValley, VALLEY);

        EnterHollow();
        WakeCairn();
        Data.coreProp.SetProp(PropDefine.hp, 0L);
        Until(() => IsShown("valley/defeat/getUp"), "the button to get up");
        Click(SceneObject.Find("Windows/valley/defeat/getUp")!);
        Until(() => Hero.IsStateOn(State.STAND) && CanLeave, "the living hero");
        WalkThroughGate(mGateToValley, VALLEY);

        // The hero can come back to the fight.
        EnterHollow();
        WakeCairn();
    }

    [Fact]
    public void A_hero_that_left_the_fight_and_comes_back_finds_the_gates_open()
    {
        GlobalConstant.IS_NETWORK = false;
        EnterHollowFromStart();
        WakeCairn();
        Material floor = Floor;
        Until(() => floor.GetFloat("_Bars") == 1, "the shadow of the bars");

        LeaveAndReturn();

        Until(() => CanLeave && Floor.GetFloat("_Bars") == 0, "an open gate without the shadow of bars");
        // The scene uses the floor's old material again if that is still in memory. This call keeps it there until now.
        GC.KeepAlive(floor);
    }

    /// <summary>Online, the squire is an entity that the server controls. In single-player it is another player's.</summary>
    private static bool IsSquire(FightData data) => data is DeputyData or PlayerData and not HeroData;

    private static FightData Squire => FindNearby<FightData>().Single(IsSquire);

    private static Material Floor => SceneObject.Find("map/hollow/floor")!.GetComponent<MeshRenderer>()!.SharedMaterial!;

    /// <summary>True if nothing bars the way to the gate to the valley.</summary>
    private static bool CanLeave => KxLuaWrapper.RoleCanReach(Hero.id, mGateToValley.X, 0, mGateToValley.Z);

    private static string Level => SceneObject.Find("Windows/valley/own/portrait/level/number")!.GetComponent<Text>()!.Value;

    private void EnterHollowFromStart()
    {
        StartGame();
        LogInAndEnter();
        EnterHollow();
    }

    private void EnterHollow() => WalkThroughGate(mGateToHollow, HOLLOW);

    private void LeaveAndReturn()
    {
        RequestPlaceChange(VALLEY);
        WaitForPlace(VALLEY);
        RequestPlaceChange(HOLLOW);
        WaitForPlace(HOLLOW);
    }

    /// <summary>Walks to a gate, and waits for the place behind it.</summary>
    private void WalkThroughGate(Vector3 gate, int nextPlace)
    {
        KxLuaWrapper.RoleMove(Hero.id, gate.X, 0, gate.Z, speed: 0, isIngroneObstruct: false);
        Until(() => GlobalContext.flowManager.isRunning, "the gate");
        WaitForPlace(nextPlace);
        WaitForHero();
    }

    private void WaitForHint(string text) => Until(() => HintText?.Contains(text) == true, "the squire's advice");

    private static void DefeatCairn() => FindNearby<MonsterData>().First().coreProp.SetProp(PropDefine.hp, 0L);

    private static void RestoreHealth() =>
        Data.coreProp.SetProp(PropDefine.hp, Data.propertyData.GetLongProp(PropDefine.hpMax));

    /// <summary>Runs frames until a condition holds, and heals the hero before each of them, so that it can't be defeated.</summary>
    private void UntilWithFullHealth(Func<bool> condition, string what) => Until(() =>
    {
        RestoreHealth();
        return condition();
    }, what);

    /// <summary>The hero picks up what the Old Cairn has left behind, wears it, and keeps the lantern.</summary>
    private void TakeLoot()
    {
        DropData? drop = null;
        Until(() =>
        {
            drop = FindNearby<DropData>().FirstOrDefault();
            return drop is not null;
        }, "the item");
        Vector3 position = drop!.coreData.position;
        Until(() => Camera.Main!.WorldToViewport(position) is { X: > 0 and < 1, Y: > 0 and < 1, Z: > 0 }, "a view of the item");
        Transform? name = null;
        Until(() =>
        {
            name = SceneObject.Find($"HudCamera/{drop.id}").OrNull()?.Transform.GetChild(0);
            return name != null;
        }, "the item's name");
        Assert.True(name!.Position.Y > ((HudMgr)Scene.hudMgr!).CalcHudPosition(position).Y, "The name hangs below the item.");
        CheckArrowsToLoot(drop);

        Until(() =>
        {
            // The hero may first have to finish an attack, or to step aside from the squire.
            if (Hero.IsStateOn(State.STAND))
                KxLuaWrapper.RoleMove(Hero.id, position.X, position.Y, position.Z, speed: 0, isIngroneObstruct: false);
            return Vector3.Distance(Hero.position, position) < 2;
        }, "the way to the item");
        Press(Key.E);
        Until(() => Data.coreData.magicalList is { Length: 2 } worn && worn.Contains(LANTERN), "the new item beside the lantern");
    }

    /// <summary>Returns the direction from the hero to a position, in degrees.</summary>
    private static int GetDirection(Vector3 position)
    {
        Vector3 offset = position - Hero.position;
        return (int)float.RadiansToDegrees(MathF.Atan2(offset.X, offset.Z));
    }

    /// <summary>Turns the camera away from the item. Until the player sees it again, arrows lead there.</summary>
    private void CheckArrowsToLoot(DropData drop)
    {
        HeroControl.RunScript("""
            local kites = require("play.kites")
            local findWaypoint = kites.findWaypoint
            function kites.findWaypoint(hero, goal)
                arrowGoalId = goal.id
                return findWaypoint(hero, goal)
            end
            """);
        int direction = GetDirection(drop.coreData.position);

        HeroControl.TurnCamera(direction + 180);
        Until(() => HeroControl.CheckScript($"arrowGoalId == {drop.id}"), "arrows to the item");

        HeroControl.TurnCamera(direction);
        Step(PLAYER_REACTION);
    }

    /// <summary>
    /// In the hollow, the server doesn't know the hero's health. So the client must heal the hero when it gets the item for that.
    /// </summary>
    private void HealByItem()
    {
        // The row of the table "goods_type".
        const int HEALING_HORN = 12;
        const long LOW_HEALTH = 10;
        Data.coreProp.SetProp(PropDefine.hp, LOW_HEALTH);
        Step();
        HeroControl.RunScript($"require('server').raise('Got', {{ itemId = {HEALING_HORN}, life = 0 }})");
        long maxHealth = Data.propertyData.GetLongProp(PropDefine.hpMax);
        Assert.InRange(Data.propertyData.GetLongProp(PropDefine.hp), LOW_HEALTH + 1, maxHealth - 1);
    }

    /// <summary>The trader Odo sees the new weapon, and remembers the victory in the next talk.</summary>
    private void TalkToOdo()
    {
        NpcData? odo = null;
        Until(() =>
        {
            odo = FindNearby<NpcData>().SingleOrDefault();
            return odo is not null;
        }, "Odo");

        // The hero and the camera look to him, because the player wants to show him the reward.
        const float MAX_ANGLE = 5;
        Vector3 directionToOdo = (odo!.coreData.position - Hero.position) with { Y = 0 };
        Assert.InRange(Angles.GetAngle(Hero.forward, directionToOdo), 0, MAX_ANGLE);
        Assert.InRange(Angles.GetAngle(Camera.Main!.Transform.Forward with { Y = 0 }, directionToOdo), 0, MAX_ANGLE);

        foreach (string expected in (string[])["under the Old Cairn", "hero of the valley"])
        {
            HeroControl.Click(odo.id);
            Until(() => IsShown("talk"), "the talk with Odo");
            Assert.Contains(expected, SceneObject.Find("Windows/talk/panel/text")!.GetComponent<Text>()!.Value);
            Press(Key.Escape);
            Until(() => !IsShown("talk"), "the end of the talk");
        }
    }

    /// <summary>Fights until either the hero or the Old Cairn has fallen.</summary>
    /// <param name="isCareful">True if the player leaves the red areas in time.</param>
    private void Fight(bool isCareful)
    {
        WakeCairn();
        Assert.Equal("The Old Cairn", SceneObject.Find("Windows/valley/guardian/name")!.GetComponent<Text>()!.Value);
        Assert.False(CanLeave);
        if (GlobalConstant.IS_NETWORK && !isCareful)
        {
            // After a lost connection, the hero stands at the entrance, and the Old Cairn sleeps again.
            LoseConnectionAndReturn(whileAsked: AssertUnhurtWhileAsked);
            Until(() => CanLeave && !IsCairnFighting, "the end of the fight");
            WakeCairn();
        }

        var player = new SimulatedFighter(SimulatedFighter.AllSkills, caution: isCareful ? 1 : 0, rolls: true);
        bool areStepsHeard = false;
        Until(() =>
        {
            player.Step();
            if (isCareful && !areStepsHeard)
                areStepsHeard = LetCairnWalk();
            return Data.isDead || IsShown("story");
        }, "the end of the fight");
        Assert.True(areStepsHeard || !isCareful, "The Old Cairn's steps can't be heard.");
        player.ReleaseKeys();
    }

    /// <summary>While a question covers the game, the player can't fight, so nothing may hurt the hero.</summary>
    private void AssertUnhurtWhileAsked()
    {
        const int LONG_TIME = 600;
        long health = Data.propertyData.GetLongProp(PropDefine.hp);
        Step(LONG_TIME);
        Assert.Equal(health, Data.propertyData.GetLongProp(PropDefine.hp));
    }

    /// <summary>
    /// Sends the Old Cairn to the hero when it stands. By itself, it may stay in one position for the whole fight.
    /// </summary>
    /// <returns>Whether its steps can be heard.</returns>
    private static bool LetCairnWalk()
    {
        MonsterEntity? cairn = FindNearby<MonsterData>()
            .Select(monster => Scene.GetObjectById<MonsterEntity>(monster.id))
            .FirstOrDefault(monster => monster is { isActive: true });
        if (cairn is null)
            return false;
        if (cairn.IsStateOn(State.STAND))
            KxLuaWrapper.RoleMove(cairn.id, Hero.position.X, Hero.position.Y, Hero.position.Z, speed: 0, isIngroneObstruct: false);
        return cairn.IsStateOn(State.RUN) && cairn.transform!.SceneObject.GetComponents<AudioSource>()
            .Any(source => source.IsPlaying && source.Clip!.Name.Contains("tread"));
    }

    /// <summary>Runs into the chamber until the fight begins. On the way, the hero's steps must sound as on stone.</summary>
    private void WakeCairn()
    {
        Input.Simulate.Press(Key.W, down: true);
        bool areStonesHeard = false;
        Until(() =>
        {
            areStonesHeard |= Hero.transform!.SceneObject.GetComponents<AudioSource>()
                .Any(source => source.Clip.OrNull()?.Name.Contains("stone") == true);
            return IsCairnFighting;
        }, "the Old Cairn");
        Assert.True(areStonesHeard, "The hero's steps don't sound as on stone.");
        Until(() => string.IsNullOrEmpty(HintText), "the end of the advice, which covers the Old Cairn's head");
        Input.Simulate.Press(Key.W, down: false);
    }

    private static Vector2 GetGroundDirection(Vector3 direction) => Vector2.Normalize(new(direction.X, direction.Z));
}
