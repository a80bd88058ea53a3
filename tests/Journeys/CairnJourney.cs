using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>
/// The whole fight with the Old Cairn, by keys and at full life: whoever only strikes is beaten, and who leaves the
/// places where the ground glows red wins.
/// </summary>
public sealed class CairnJourney : GameJourney
{
    /// <summary>Rows of what can be worn.</summary>
    private const int SPEAR = 2, LANTERN = 9;
    /// <summary>What heals, in "goods_type".</summary>
    private const int HORN = 12;
    /// <summary>Frames in which the player sees that a story is told, and within which a press ends it then.</summary>
    private const int SEEING = 40, SOON = 15;

    private static SceneManager Scene => GlobalContext.sceneManager;
    private static HeroData Data => Scene.GetHeroData()!;
    private static HeroEntity Hero => Scene.GetObjectById<HeroEntity>(Data.id)!;

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Who_stands_still_is_beaten_and_who_steps_aside_wins(bool isOnline)
    {
        GlobalConstant.IS_NETWORK = isOnline;
        StartGame();
        LogInAndEnter();
        Until(() => HeroControl.IsGameVisible && Hero is { isActive: true }, "the valley");
        GoTo(-20.6f, -3.1f, HOLLOW);
        HearSquire("Too strong for a beginner");
        // Nothing that comes next waits until he has read that.
        Until(() => SceneObject.Find("Windows/valley/place")!.GetComponent<CanvasGroup>()!.Alpha == 1, "the place's name");
        Assert.Contains("Too strong for a beginner", Hint);
        Until(() => Hint.Length == 0, "the end of her words");
        Press(Key.E);
        HearSquire("Too strong for a beginner");
        Until(() => MessageText.Contains("The gate you came through leads out"), "where the way out is");

        Fight(isCareful: false);
        Assert.True(Data.isDead);
        Until(() => IsShown("valley/defeat/getUp"), "the way back");
        Assert.True(Data.IsSoulState());
        HeroControl.RunScript("""require("play.camera").turn(400, 0)""");
        // His squire stands where he gets up, and it is she who makes room.
        Vector3 entrance = Scene.GetRevivePos();
        BaseEntity squire = Scene.GetObjectById<BaseEntity>(Squire.id)!;
        squire.UpdateToPoint(entrance);
        Click(SceneObject.Find("Windows/valley/defeat/getUp")!);
        Until(() => Hero.IsStateOn(State.STAND) && CanLeave, "his new life");
        Until(() => Vector3.Distance(squire.position, Hero.position) > 1, "room beside him");
        Assert.True(Vector3.Distance(entrance, Hero.position) < 0.1f, $"He had to go to {Hero.position}.");
        // He sees the chamber again, and the player his back.
        Assert.True(Flat(Camera.Main!.Transform.Forward).Y < -0.9f);
        Assert.True(Flat(Hero.transform!.Forward).Y < -0.9f);
        HearSquire("come back at level 3");

        Fight(isCareful: true);
        Assert.False(Data.isDead);
        // One looks on to its end, the other goes on.
        if (isOnline)
        {
            Until(() => SceneObject.Find("Windows/story")!.GetComponent<CanvasGroup>()!.Alpha == 1, "the story");
            // Whoever plays the hero has no name that could be written anew.
            HeroControl.RunScript("require('events').raise(require('events').RESIZED)");
            // That was still meant for the fight.
            Press(Key.Escape);
            Until(() => Level == "2", "what he has won, whatever comes next");
            Step(SEEING);
            // Who still strikes sees it all the same.
            Click(SceneObject.Find("Windows/story/all")!);
            Step(SOON);
            Assert.True(IsShown("story"));
            Click(SceneObject.Find("Windows/story/skip")!);
            Step(SOON);
            Assert.False(IsShown("story"));
        }
        Until(() => !IsShown("story"), "the end of the story");
        Until(() => CanLeave, "the way out");
        Assert.True(Hero.isActive);
        Assert.Equal(1, Time.Scale);
        Until(() => Level == "2", "his new level");
        // Its stones are solid, and nobody stands in them.
        Assert.False(KxLuaWrapper.RoleCanReach(Hero.id, 0, 0, -8));
        foreach (long id in FindNearby<FightData>().Where(IsSquire).Select(data => data.id).Append(Hero.id))
        {
            Vector3 place = Scene.GetObjectById<BaseEntity>(id)!.position;
            Assert.True(KxLuaWrapper.RoleCanReach(Hero.id, place.X, 0, place.Z), $"{id} stands in them, at {place}.");
        }
        TakeLoot();
        BeHealed();
        GoTo(-10, 14, VALLEY);
        BePraised();
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Who_leaves_while_it_falls_has_won_and_finds_all_as_it_was(bool isOnline)
    {
        GlobalConstant.IS_NETWORK = isOnline;
        StartGame();
        LogInAndEnter();
        GoTo(-20.6f, -3.1f, HOLLOW);
        WakeIt();
        FindNearby<MonsterData>().First().coreProp.SetProp(PropDefine.hp, 0L);
        Until(() => Time.Scale < 1, "the story");
        if (isOnline)
        {
            LoseConnectionAndReturn();
        }
        else
        {
            KxLuaHelper.Relogin();
            WaitForScene(GlobalConstant.SCENE_LOGIN);
            Assert.Equal(1, Time.Scale);
            LogInAndEnter();
            Assert.NotEqual(0, Data.propertyData.GetLongProp("exp"));
            Assert.Contains(SPEAR, Data.coreData.magicalList!);
        }
        Until(() => HeroControl.IsGameVisible && Hero is { isActive: true }, "the hero");
        Step(SOON);
        Assert.False(IsShown("story") || Data.IsHideState());
        Assert.Equal(1, Time.Scale);
        Vector3 place = Hero.position;
        Input.Simulate.Press(Key.W, down: true);
        Until(() => Vector3.Distance(place, Hero.position) > 1, "his way");
        Input.Simulate.Press(Key.W, down: false);
    }

    /// <summary>Its last blow may still meet him.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Who_falls_with_it_gets_up_as_the_winner(bool isLater)
    {
        GlobalConstant.IS_NETWORK = false;
        StartGame();
        LogInAndEnter();
        GoTo(-20.6f, -3.1f, HOLLOW);
        WakeIt();
        FindNearby<MonsterData>().First().coreProp.SetProp(PropDefine.hp, 0L);
        if (isLater)
        {
            Until(() => IsShown("story"), "the story");
            Step(SEEING);
        }
        Data.coreProp.SetProp(PropDefine.hp, 0L);
        Until(() => IsShown("story"), "the story");
        Until(() => !IsShown("story") && IsShown("valley/defeat/getUp"), "the way back");
        Click(SceneObject.Find("Windows/valley/defeat/getUp")!);
        Until(() => Hero.IsStateOn(State.STAND) && !Data.IsHideState() && CanLeave, "his new life");
        Assert.False(IsShown("valley/guardian"));
        HeroControl.RunScript("""
            local entities = require("entities")
            for _, entity in pairs(entities.all) do
                if entity.kind == entities.DROP then return end
            end
            error("It has left nothing.")
            """);
        Vector3 place = Hero.position;
        Input.Simulate.Press(Key.W, down: true);
        Until(() => Vector3.Distance(place, Hero.position) > 1, "his way");
        Input.Simulate.Press(Key.W, down: false);
    }

    /// <summary>As everywhere else.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_blow_ends_his_ride_there_and_his_kestrel_helps_him(bool isOnline)
    {
        const int PONY = 4, SHOWS_HIM = 102;
        GlobalConstant.IS_NETWORK = isOnline;
        StartGame();
        LogInAndEnter();
        if (isOnline)
            ChangeServerWorld(world => world.PlayerHeroes.Single().Wear(PONY));
        else
            HeroControl.RunScript($"require('offline.wardrobe').putOn({PONY})");
        GoTo(-20.6f, -3.1f, HOLLOW);
        // Nor does a skill lack what it brings along.
        Assert.Contains(SHOWS_HIM, Data.featureData.GetFeatureList());
        Ride(true);
        // The key would lead him to the Old Cairn.
        HeroControl.RunScript("require('play.hero').useSkill(1)");
        Until(() => !Data.isRide && Hero.IsStateOn(State.STAND), "the end of a blow");
        Ride(true);
        Ride(false);
        WakeIt();
        BaseEntity kestrel = Scene.GetObjectById<BaseEntity>(FindNearby<PetData>().Single().id)!;
        MonsterData giant = FindNearby<MonsterData>().Single();
        Until(() =>
        {
            Data.coreProp.SetProp(PropDefine.hp, Data.propertyData.GetLongProp(PropDefine.hpMax));
            Attack(Hero, giant);
            return kestrel.IsStateOn(State.SKILL);
        }, "its dive");

        void Ride(bool wants)
        {
            Press(Key.R);
            Until(() => Data.isRide == wants && Hero.IsStateOn(State.STAND), wants ? "his horse" : "his own feet");
        }
    }

    [Fact]
    public void The_squire_does_not_stand_before_the_hero()
    {
        // She may have to leave a red light at the same time.
        const int LONG = 100, GOING = 45;
        GlobalConstant.IS_NETWORK = false;
        StartGame();
        LogInAndEnter();
        GoTo(-20.6f, -3.1f, HOLLOW);
        BaseEntity? squire = null;
        Until(() => (squire = FindNearby<PlayerData>().Where(data => !Scene.IsHero(data.id))
            .Select(data => Scene.GetObjectById<BaseEntity>(data.id)).FirstOrDefault()) is { isActive: true }, "the squire");
        foreach (int way in (int[])[0, 90, 180, 270])
        {
            HeroControl.TurnCamera(way);
            Step(SEEING);
            Vector2 back = -Flat(Camera.Main!.Transform.Forward);
            squire!.UpdateToPoint(Hero.position + 1.8f * new Vector3(back.X, 0, back.Y));
            Step(SEEING);
            Until(() => squire.IsStateOn(State.STAND) && !IsBefore(), $"a free view at {way} degrees");
        }

        // Nor in the fight, from where she rests and from where she strikes.
        HeroControl.TurnCamera(180);
        WakeIt();
        Until(() => squire!.IsStateOn(State.SKILL), "her first blow");
        foreach (int way in (int[])[0, 90, 180, 270])
        {
            HeroControl.TurnCamera(way);
            for (int i = 0; i < LONG || squire!.IsStateOn(State.SKILL); i++)
                StepUnhurt();
            Vector2 back = -Flat(Camera.Main!.Transform.Forward);
            squire!.UpdateToPoint(Hero.position + 1.8f * new Vector3(back.X, 0, back.Y));
            int hidden = 0;
            for (int i = 0; i < LONG; i++)
            {
                StepUnhurt();
                hidden += IsBefore() ? 1 : 0;
            }
            Assert.True(hidden < GOING, $"She hides him for {hidden} frames at {way} degrees.");
        }

        void StepUnhurt()
        {
            Data.coreProp.SetProp(PropDefine.hp, Data.propertyData.GetLongProp(PropDefine.hpMax));
            Step();
        }

        bool IsBefore()
        {
            Vector3 aside = squire!.position - Hero.position;
            Vector2 back = -Flat(Camera.Main!.Transform.Forward);
            return aside.X * back.X + aside.Z * back.Y > 0 && Math.Abs(aside.X * back.Y - aside.Z * back.X) < 0.8f;
        }
    }

    /// <summary>She may fall before him or be thrown, and lie there for a while. He reads that she will be back, and sees her.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void The_squire_gets_up_again_whoever_fell_first(bool isOnline)
    {
        const int LIES = 150, MOMENT = 20;
        GlobalConstant.IS_NETWORK = isOnline;
        StartGame();
        LogInAndEnter();
        GoTo(-20.6f, -3.1f, HOLLOW);
        foreach ((string order, bool isThrown, int? later) in ((string, bool, int?)[])
        [
            ("she alone", false, null), ("she alone, thrown", true, null), ("he at once", false, 0),
            ("he while she lies there", false, LIES), ("he while she lies there, thrown", true, LIES),
        ])
        {
            WakeIt();
            Assert.False(Squire.IsEnemy(Data) || Data.IsEnemy(Squire), "They fight one another.");
            Assert.True(Squire.IsEnemy(FindNearby<MonsterData>().Single()));
            BaseEntity squire = Scene.GetObjectById<BaseEntity>(Squire.id)!;
            if (isThrown)
            {
                Squire.flyHandler.duration = 0.4f;
                Squire.flyHandler.pos = squire.position + 1.5f * Vector3.UnitZ;
                Squire.flyHandler.DirtyData();
                Step(3);
            }
            squire.UpdateToPoint(Hero.position + 2 * Vector3.UnitX);
            Squire.coreProp.SetProp(PropDefine.hp, 0L);
            if (later != 0)
                UntilUnhurt(() => MessageText.Contains("out of breath"), "her promise");
            int frames = 0;
            // She needs nobody for that, and he goes on with his fight.
            if (later is null)
                UntilUnhurt(() => frames++ >= MOMENT || HeroControl.CheckScript("require('play.prompt').getAction() == 'help'"),
                    "her rest");
            Assert.False(HeroControl.CheckScript("require('play.prompt').getAction() == 'help'"));
            if (later is not null)
            {
                UntilUnhurt(() => frames++ >= later, "his fall");
                BeBeaten();
            }
            UntilUnhurt(() => squire.GetCurState() is State.STAND or State.RUN or State.SKILL, $"the squire: {order}");
            if (later is null)
                BeBeaten();
        }

        // She lies there as he leaves, or loses his connection.
        foreach (bool isLost in isOnline ? (bool[])[false, true] : [false])
        {
            WakeIt();
            Squire.coreProp.SetProp(PropDefine.hp, 0L);
            UntilUnhurt(() => MessageText.Contains("out of breath"), "her promise");
            if (isLost)
            {
                LoseConnectionAndReturn();
            }
            else
            {
                KxLuaHelper.DoSchemeChangeScene(VALLEY, 0, 0, 0, 0);
                WaitForPlace(VALLEY);
                KxLuaHelper.DoSchemeChangeScene(HOLLOW, 0, 0, 0, 0);
                WaitForPlace(HOLLOW);
            }
            Until(() => FindNearby<FightData>().Any(IsSquire) && Scene.GetObjectById<BaseEntity>(Squire.id)?.IsStateOn(State.STAND) == true,
                $"the next squire, {isLost}");
        }

        // Nothing else is to fell him meanwhile.
        void UntilUnhurt(Func<bool> holds, string what) => Until(() =>
        {
            Data.coreProp.SetProp(PropDefine.hp, Data.propertyData.GetLongProp(PropDefine.hpMax));
            return holds();
        }, what);

        void BeBeaten()
        {
            Data.coreProp.SetProp(PropDefine.hp, 0L);
            Until(() => IsShown("valley/defeat/getUp"), "the way back");
            Assert.DoesNotContain("Friends", SceneObject.Find("Windows/valley/defeat/shade")!.GetComponent<Text>()!.Value);
            Click(SceneObject.Find("Windows/valley/defeat/getUp")!);
            Until(() => Hero.IsStateOn(State.STAND) && CanLeave, "his new life");
        }
    }

    /// <summary>It walks over her on its way to the hero, and stays there.</summary>
    [Fact]
    public void The_squire_steps_out_from_between_its_feet()
    {
        const float FEET = 1.9f;
        GlobalConstant.IS_NETWORK = false;
        StartGame();
        LogInAndEnter();
        GoTo(-20.6f, -3.1f, HOLLOW);
        WakeIt();
        BaseEntity giant = Find(data => data is MonsterData), squire = Find(data => data is PlayerData && !Scene.IsHero(data.id));
        Until(() => squire.IsStateOn(State.STAND) && giant.IsStateOn(State.SKILL), "a moment in which both stay where they are");
        squire.UpdateToPoint(giant.position + new Vector3(0.5f, 0, 0));
        // She may be about to strike.
        Step(3);
        Until(() => !squire.IsStateOn(State.SKILL), "the end of a blow");
        Until(() =>
        {
            Assert.False(squire.IsStateOn(State.SKILL), "She strikes there.");
            return Vector3.Distance(squire.position, giant.position) > FEET;
        }, "her way out");

        BaseEntity Find(Func<EntityData, bool> isMeant) => Scene.GetObjectById<BaseEntity>(FindNearby<EntityData>().First(isMeant).id)!;
    }

    /// <summary>She tells the hero to do so.</summary>
    [Fact]
    public void The_squire_mostly_leaves_the_red_light_in_time()
    {
        const int BLOWS = 16;
        GlobalConstant.IS_NETWORK = false;
        StartGame();
        LogInAndEnter();
        GoTo(-20.6f, -3.1f, HOLLOW);
        WakeIt();
        BaseEntity giant = Scene.GetObjectById<BaseEntity>(FindNearby<MonsterData>().Single().id)!;
        int told = 0, met = 0;
        bool isTelling = false, isMet = false;
        Until(() =>
        {
            Data.coreProp.SetProp(PropDefine.hp, Data.propertyData.GetLongProp(PropDefine.hpMax));
            long most = Squire.propertyData.GetLongProp(PropDefine.hpMax);
            isMet |= Squire.propertyData.GetLongProp(PropDefine.hp) < most;
            Squire.coreProp.SetProp(PropDefine.hp, most);
            if (isTelling && !giant.IsStateOn(State.SKILL))
            {
                told++;
                met += isMet ? 1 : 0;
                isMet = false;
            }
            isTelling = giant.IsStateOn(State.SKILL);
            return told == BLOWS;
        }, "its blows");
        Assert.True(met <= BLOWS / 4, $"{met} of {told} have met her.");
    }

    [Fact]
    public void Nobody_gets_past_it_unheard_along_the_rim()
    {
        const float RIM = 11;
        var ring = new Vector3(4.5f, 1.5f, -25.4f);
        GlobalConstant.IS_NETWORK = false;
        StartGame();
        LogInAndEnter();
        GoTo(-20.6f, -3.1f, HOLLOW);
        Hero.UpdateToPoint(new(RIM, 0, 0));
        Step(SEEING);
        Assert.True(!IsShown("valley/guardian") && KxLuaWrapper.RoleCanReach(Hero.id, ring.X, ring.Y, ring.Z));
        KxLuaWrapper.RoleMove(Hero.id, ring.X, ring.Y, ring.Z, 0, false);
        Until(() => IsShown("valley/guardian"), "the Old Cairn");
        Assert.False(KxLuaWrapper.RoleCanReach(Hero.id, ring.X, ring.Y, ring.Z));
        // Before the bars he reads why, and E doesn't lead him there.
        Hero.UpdateToPoint(ring + 2 * Vector3.UnitZ);
        HeroControl.TurnCamera(180);
        Until(() => MessageText.Contains("Barred"), "why he can't leave");
        Step(SEEING);
        HeroControl.RunScript("assert(require('play.prompt').getAction() ~= 'leave')");
    }

    /// <summary>The place is made anew then, but what draws its rock may still be there.</summary>
    [Fact]
    public void Who_left_the_fight_finds_neither_bars_nor_their_shade()
    {
        GlobalConstant.IS_NETWORK = false;
        StartGame();
        LogInAndEnter();
        GoTo(-20.6f, -3.1f, HOLLOW);
        WakeIt();
        Material rock = Rock;
        Until(() => rock.GetFloat("_Bars") == 1, "the bars' shade");
        KxLuaHelper.DoSchemeChangeScene(VALLEY, 0, 0, 0, 0);
        WaitForPlace(VALLEY);
        KxLuaHelper.DoSchemeChangeScene(HOLLOW, 0, 0, 0, 0);
        WaitForPlace(HOLLOW);
        Until(() => CanLeave && Rock.GetFloat("_Bars") == 0, "a free way in the evening's light");
        GC.KeepAlive(rock);
    }

    /// <summary>The server sends her; who plays alone has another player.</summary>
    private static bool IsSquire(FightData data) => data is DeputyData or PlayerData and not HeroData;

    private static FightData Squire => FindNearby<FightData>().Single(IsSquire);

    private static Material Rock => SceneObject.Find("map/hollow/floor")!.GetComponent<MeshRenderer>()!.SharedMaterial!;

    /// <summary>Nothing stands between him and the southern ring.</summary>
    private static bool CanLeave => KxLuaWrapper.RoleCanReach(Hero.id, -10, 0, 14);

    private static string Level => SceneObject.Find("Windows/valley/own/portrait/level/number")!.GetComponent<Text>()!.Value;

    private static string Hint => SceneObject.Find("Hints/hint/panel/text").OrNull()?.GetComponent<Text>()!.Value ?? "";

    /// <summary>Through the round gate that stands there.</summary>
    private void GoTo(float x, float z, int place)
    {
        KxLuaWrapper.RoleMove(Hero.id, x, 0, z, 0, false);
        Until(() => GlobalContext.flowManager.isRunning, "the gate");
        WaitForPlace(place);
        Until(() => HeroControl.IsGameVisible && Scene.GetObjectById<HeroEntity>(Data.id) is { isActive: true }, "the hero");
    }

    /// <summary>She warns a beginner, and tells who was beaten what would help.</summary>
    private void HearSquire(string words) => Until(() => Hint.Contains(words), "the squire's advice");

    /// <summary>He puts on what it has left behind, and keeps his lantern.</summary>
    private void TakeLoot()
    {
        DropData? thing = null;
        Until(() => (thing = FindNearby<DropData>().FirstOrDefault()) is not null, "what it leaves");
        Vector3 place = thing!.coreData.position;
        Until(() => Camera.Main!.WorldToViewport(place) is { X: > 0 and < 1, Y: > 0 and < 1, Z: > 0 }, "a view of what it leaves");
        Transform? name = null;
        Until(() => (name = SceneObject.Find($"HudCamera/{thing.id}").OrNull()?.Transform.GetChild(0)) != null, "its name");
        Assert.True(name!.Position.Y > ((HudMgr)Scene.hudMgr!).CalcHudPosition(place).Y, "The name hangs below what lies there.");
        Until(() =>
        {
            // He may end a blow first, or step out of the squire.
            if (Hero.IsStateOn(State.STAND))
                KxLuaWrapper.RoleMove(Hero.id, place.X, place.Y, place.Z, 0, false);
            return Vector3.Distance(Hero.position, place) < 2;
        }, "his way to what lies there");
        Press(Key.E);
        Until(() => Data.coreData.magicalList is { Length: 2 } worn && worn.Contains(LANTERN), "what he wears then");
    }

    /// <summary>The server doesn't know how he is here.</summary>
    private void BeHealed()
    {
        const long LITTLE = 10;
        Data.coreProp.SetProp(PropDefine.hp, LITTLE);
        Step();
        HeroControl.RunScript($"require('server').raise('Got', {{ itemId = {HORN}, life = 0 }})");
        Assert.InRange(Data.propertyData.GetLongProp(PropDefine.hp), LITTLE + 1, Data.propertyData.GetLongProp(PropDefine.hpMax) - 1);
    }

    /// <summary>Odo sees by his weapon what he has done, and knows it from then on.</summary>
    private void BePraised()
    {
        NpcData? odo = null;
        Until(() => (odo = FindNearby<NpcData>().SingleOrDefault()) is not null, "Odo");
        foreach (string words in (string[])["under the Old Cairn", "hero of the valley"])
        {
            HeroControl.Click(odo!.id);
            Until(() => IsShown("talk"), "his talk with Odo");
            Assert.Contains(words, SceneObject.Find("Windows/talk/panel/text")!.GetComponent<Text>()!.Value);
            Press(Key.Escape);
            Until(() => !IsShown("talk"), "its end");
        }
    }

    /// <summary>He runs into the chamber and strikes until one of the two has fallen.</summary>
    private void Fight(bool isCareful)
    {
        WakeIt();
        Assert.Equal("The Old Cairn", SceneObject.Find("Windows/valley/guardian/name")!.GetComponent<Text>()!.Value);
        Assert.False(CanLeave);
        // Who comes back stands at the entrance, and it lies there again.
        if (GlobalConstant.IS_NETWORK && !isCareful)
        {
            LoseConnectionAndReturn(SeeItRest);
            Until(() => CanLeave && !IsShown("valley/guardian"), "peace");
            WakeIt();
        }
        var player = new SimulatedFighter(SimulatedFighter.AllSkills, caution: isCareful ? 1 : 0, rolls: true);
        bool isHeard = false;
        Until(() =>
        {
            player.Step();
            isHeard = isHeard || !isCareful || IsStepping();
            return Data.isDead || IsShown("story");
        }, "the end of the fight");
        Assert.True(isHeard, "its steps");
        player.ReleaseKeys();
    }

    /// <summary>Nobody can fight behind a question.</summary>
    private void SeeItRest()
    {
        const int LONG = 600;
        long life = Data.propertyData.GetLongProp(PropDefine.hp);
        Step(LONG);
        Assert.Equal(life, Data.propertyData.GetLongProp(PropDefine.hp));
    }

    /// <summary>By itself it needn't go anywhere in a whole fight, so it is led to the hero whenever it stands.</summary>
    private static bool IsStepping()
    {
        MonsterEntity? giant = FindNearby<MonsterData>()
            .Select(beast => Scene.GetObjectById<MonsterEntity>(beast.id))
            .FirstOrDefault(being => being is { isActive: true });
        if (giant?.IsStateOn(State.STAND) == true)
            KxLuaWrapper.RoleMove(giant.id, Hero.position.X, Hero.position.Y, Hero.position.Z, 0, false);
        return giant?.IsStateOn(State.RUN) == true &&
            giant.transform!.SceneObject.GetComponents<AudioSource>()
                .Any(source => source.IsPlaying && source.Clip!.Name.Contains("tread"));
    }

    /// <summary>He runs into its chamber.</summary>
    private void WakeIt()
    {
        Input.Simulate.Press(Key.W, down: true);
        bool isHeard = false;
        Until(() =>
        {
            isHeard |= Hero.transform!.SceneObject.GetComponents<AudioSource>()
                .Any(source => source.Clip.OrNull()?.Name.Contains("stone") == true);
            return IsShown("valley/guardian");
        }, "the Old Cairn");
        Assert.True(isHeard, "steps on stone");
        Until(() => Hint.Length == 0, "a free view of its head");
        Input.Simulate.Press(Key.W, down: false);
    }

    private static Vector2 Flat(Vector3 way) => Vector2.Normalize(new(way.X, way.Z));
}
