using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Effect;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>
/// What the player presses happens now, or as soon as what runs may be left, or is refused with a sign. Here each press is tried
/// in the midst of everything that his hero can be about.
/// </summary>
public sealed partial class InputJourney : GameJourney
{
    private const int DANCER = 1, ARCHER = 2, STORIES = 12;
    /// <summary>Frames within which she obeys once nothing holds her, and within which she gets to something near.</summary>
    private const int SOON = 8, THERE = 60;
    private const int LONGEST = 200;
    /// <summary>Frames until a blow is over, and what waited for that has begun.</summary>
    private const int BLOW = 40;
    /// <summary>Frames after which a choice doesn't bind her any more.</summary>
    private const int LONG_AGO = 160;

    private const string LED = "runs, led by key", RIDES = "rides", RIDDEN = "rides on, led by key", TURNS = "turns with her spear",
        HUNTS = "runs to a foe", FLIES = "flies by a kite", RAM = "is a ram", CHARGES = "charges as a ram", SHADE = "is a shade";
    private const string SECOND = "the second skill", FOURTH = "the fourth skill", STRIKE = "to strike", ROLL = "to roll",
        MOUNT = "to mount or get off", WAVE = "to wave", SIT = "to sit down or get up", RUN = "to run", GO = "to go to a place";

    private static readonly Activity[] mActivities =
    [
        new("stands", State.STAND, _ => { }),
        new("looks about", State.SHOW, _ => HeroControl.Hero.SetParamValue(ParamConst.B_SHOW, true)),
        new(LED, State.RUN, _ => HeroControl.HoldKey(Key.W), 8),
        new("runs to a place", State.RUN, _ => HeroControl.Click(HeroControl.Meadow), 8),
        new(HUNTS, State.RUN, control => HeroControl.Click(control.FarRam), 8),
        new("begins to strike", State.SKILL, control => control.TapKey(Key.D1)),
        new("is about to strike again", State.SKILL, control => control.TapKey(Key.D1), 20),
        new(TURNS, State.SKILL, control => control.TapKey(Key.D2)),
        new("rolls", State.SPRINT, control => control.TapKey(Key.Space)),
        new("staggers", State.RIGIDITY, _ => HeroControl.HitHero("hit")),
        new("is lifted", State.FLOAT, _ => HeroControl.HitHero("float")),
        new("is thrown", State.FLY, _ => HeroControl.ThrowHero()),
        new("is stunned", State.STUN, _ => HeroControl.AddBuff(HeroControl.STUNNED)),
        new("is frozen", State.FROZEN, _ => HeroControl.AddBuff(HeroControl.FROZEN)),
        new("bends down", State.COLLECT, control => HeroControl.Click(control.Flower)),
        new("waves", State.EMOJI, control => control.TapKey(Key.D5)),
        new("sits", State.MEDITATION, control => control.TapKey(Key.D7)),
        new(FLIES, State.JUMP, control => HeroControl.Click(control.Kite)),
        new(RIDES, State.STAND, control => control.Mount(), 10),
        new(RIDDEN, State.RUN, Ride, 10),
        new(RAM, State.STAND, _ => HeroControl.AddBuff(HeroControl.RAM_SHAPE)),
        new(CHARGES, State.SKILL, Charge),
        new(SHADE, State.STAND, _ => HeroControl.Data.coreProp.SetProp(PropDefine.isSoul, 1)),
    ];

    private static readonly Wish[] mWishes =
    [
        new(RUN, _ => HeroControl.HoldKey(Key.W), then => HeroControl.State == State.RUN &&
            Vector3.Distance(HeroControl.Hero.position, then.Place) > 0.2f),
        new(GO, _ => HeroControl.Click(HeroControl.Meadow), _ => Vector3.Distance(HeroControl.Hero.position, HeroControl.Meadow) < 0.5f,
            THERE),
        new("to strike a foe", control => HeroControl.Click(control.NearRam), then => then.HasStruck(), THERE),
        new("to strike a foe far away", control => HeroControl.Click(control.FarRam), then => then.HasStruck(), THERE),
        new(STRIKE, control => control.TapKey(Key.D1), then => then.HasStruck(HeroControl.LUNGE, HeroControl.THRUST, HeroControl.CHARGE)),
        new(SECOND, control => control.TapKey(Key.D2), then => then.HasStruck(HeroControl.SPEAR_TURN)),
        new(FOURTH, control => control.TapKey(Key.D4), then => then.HasStruck(HeroControl.UPDRAFT)),
        new(ROLL, control => control.TapKey(Key.Space), then => then.HasRolled),
        new(MOUNT, control => control.TapKey(Key.R), then => HeroControl.Data.isRide != then.Rides, IsStanding: true),
        new(WAVE, control => control.TapKey(Key.D5), _ => HeroControl.State == State.EMOJI, IsStanding: true),
        new(SIT, control => control.TapKey(Key.D7), then => HeroControl.State == State.MEDITATION != then.Sits, IsStanding: true),
        new("a flower", control => HeroControl.Click(control.Flower), _ => HeroControl.State == State.COLLECT, THERE, IsStanding: true),
        new("a blessing", control => HeroControl.Click(control.Stone), then => HeroControl.BlessingCount > then.Blessings, THERE,
            IsStanding: true),
        new("to fly by a kite", control => HeroControl.Click(control.Kite), _ => HeroControl.State == State.JUMP, THERE, IsStanding: true),
    ];

    /// <summary>What can't be had, with a sign at once. All else comes.</summary>
    private static readonly Dictionary<string, Func<string, bool>> mRefused = new()
    {
        [LED] = wish => wish is WAVE or SIT,
        [RIDES] = wish => wish is WAVE or SIT,
        [RIDDEN] = wish => wish is WAVE or SIT,
        [TURNS] = wish => wish is SECOND,
        [RAM] = wish => wish is SECOND or FOURTH or ROLL or MOUNT,
        [CHARGES] = wish => wish is STRIKE or SECOND or FOURTH or ROLL or MOUNT,
        [SHADE] = wish => wish is not (RUN or GO),
    };

    [Fact]
    public void Each_press_is_obeyed_or_refused_in_the_midst_of_everything()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        var lost = new List<string>();
        foreach (Activity activity in mActivities)
            foreach (Wish wish in mWishes)
                // What stands about her is far from where these lead.
                if ((activity.Name is not (FLIES or CHARGES) || wish.Frames == SOON) && Try(control, activity, wish) is { } fault)
                    lost.Add($"She {activity.Name}, and the player wants {wish.Name}: {fault}.");
        Assert.True(lost.Count == 0, string.Join('\n', lost));

        // What waits may be beyond her by the time that it could begin.
        control.Reset();
        HeroControl.ThrowHero();
        control.Until(() => HeroControl.State == State.FLY, "her flight");
        control.TapKey(Key.D2);
        int refusals = HeroControl.RefusalCount;
        HeroControl.AddBuff(HeroControl.RAM_SHAPE);
        control.Until(() => !HeroControl.IsBusy, "her feet");
        control.Step(SOON);
        Assert.Equal(refusals + 1, HeroControl.RefusalCount);

        // Where she was going before she fell, she doesn't go by herself afterwards.
        control.Reset();
        HeroControl.Click(HeroControl.Meadow);
        control.Until(() => HeroControl.State == State.RUN, "her way");
        control.Step(SOON);
        HeroControl.DefeatHero();
        control.Until(() => HeroControl.State == State.DIE, "her fall");
        // The blow that felled her may blur the picture meanwhile, from which the colour goes all the same.
        control.Step(BLOW);
        ScreenEffect picture = EffectMgr.Current!.screenEffect!;
        picture.EnableRadialBlur(0.4f, 1.8f, false);
        picture.DisableImageEffect();
        control.Step(SOON);
        Assert.Equal(ScreenEffectType.GrayScale, picture.CurType);
        StayAfterGettingUp("she walks on");
        // Nor where she was sent while she lay there, or went as a shade.
        foreach (bool isShade in (bool[])[false, true])
        {
            control.Reset();
            HeroControl.DefeatHero();
            control.Until(() => HeroControl.State == State.DIE, "her fall");
            control.Step(SOON);
            if (isShade)
                control.BecomeShade();
            HeroControl.Click(HeroControl.Meadow);
            control.Step(SOON);
            Assert.Equal(isShade, HeroControl.State == State.RUN);
            StayAfterGettingUp($"she goes where she was sent {(isShade ? "as a shade" : "as she lay there")}");
        }

        // But keys that are still held go on leading her.
        control.Reset();
        HeroControl.DefeatHero();
        control.Until(() => HeroControl.State == State.DIE, "her fall");
        control.BecomeShade();
        HeroControl.HoldKey(Key.W);
        control.Until(() => HeroControl.State == State.RUN, "her way as a shade");
        HeroControl.ReviveHero();
        control.Step(SOON);
        Assert.Equal(State.RUN, HeroControl.State);

        // She fights on while he writes.
        control.Reset();
        HeroControl.Click(control.FarRam);
        control.Until(() => HeroControl.State == State.RUN, "her way");
        control.TapKey(Key.Enter);
        int blows = HeroControl.AttackCount;
        control.Until(() => HeroControl.AttackCount > blows + 1, "her second blow");
        Assert.True(IsShown("valley/say"), "He doesn't write.");

        void StayAfterGettingUp(string fault)
        {
            HeroControl.ReviveHero();
            control.Until(() => HeroControl.State == State.STAND, "her feet");
            Vector3 place = HeroControl.Hero.position;
            control.Step(THERE);
            Assert.True(Vector3.Distance(place, HeroControl.Hero.position) < 0.2f, $"She has got up, and {fault}.");
        }
    }

    /// <summary>Where frames are long, both may come in one.</summary>
    [Fact]
    public void Two_keys_in_one_frame_are_obeyed_one_after_the_other()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        foreach ((Key first, int then, Key second, int last) in (ReadOnlySpan<(Key, int, Key, int)>)[
            (Key.D1, State.SKILL, Key.E, State.COLLECT), (Key.Space, State.SPRINT, Key.D1, State.SKILL),
            (Key.D1, State.SKILL, Key.Space, State.SPRINT)])
        {
            control.Reset();
            control.MoveRamsAway();
            control.Step(SOON);
            HeroControl.HoldKey(first);
            HeroControl.HoldKey(second);
            control.Until(() => HeroControl.State == then, $"what {first} is for, before {second}");
            control.Until(() => HeroControl.State == last, $"what {second} is for, after {first}");
            Input.Simulate.Press(first, down: false);
            Input.Simulate.Press(second, down: false);
        }

        control.Reset();
        control.MoveRamsAway();
        HeroControl.HoldKey(Key.E);
        control.TapKey(Key.Enter);
        Input.Simulate.Press(Key.E, down: false);
        control.Until(() => HeroControl.State == State.COLLECT, "the flower, while he writes");
        Assert.True(IsShown("valley/say"), "He doesn't write.");
    }

    /// <summary>In one frame the client is asked to let her bend down, and the player wants something else before she does.</summary>
    [Fact]
    public void Who_mounts_as_she_bends_for_a_flower_rides()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        for (int frames = 0; frames < BLOW; frames++)
        {
            control.Reset();
            control.TapKey(Key.D1);
            control.Step(1);
            HeroControl.Click(control.Flower);
            control.Step(frames);
            control.TapKey(Key.R);
            control.Until(() => HeroControl.State is State.STAND or State.RUN && HeroControl.Data.isRide,
                $"her horse, {frames} frames later");
            control.Step(SOON);
            Assert.True(HeroControl.Data.isRide && !HeroControl.Data.coreProp.GetBoolProp(PropDefine.collectState),
                $"{frames} frames later");
        }
    }

    /// <summary>Where nobody is in reach or in the picture, she strikes the air, and reads nothing of whom she can't see.</summary>
    [Fact]
    public void The_first_skill_is_for_whom_the_player_has_just_chosen_or_else_for_whoever_stands_there()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        (string Choice, int Later, long Struck)[] cases = [($"entities.all[{control.FarRam}]", 5, control.FarRam),
            ($"entities.all[{control.FarRam}]", LONG_AGO, control.NearRam), ("nil", 5, control.NearRam)];
        foreach ((string choice, int later, long struck) in cases)
        {
            control.Reset();
            HeroControl.RunScript($"local entities = require('entities') require('play.target').choose({choice})");
            control.Step(later);
            control.TapKey(Key.D1);
            control.Step(1);
            HeroControl.RunScript($"assert(require('play.task').getFoe().id == {struck}, 'not {choice}')");
        }

        control.Reset();
        foreach (long ram in (long[])[control.NearRam, control.FarRam])
            GlobalContext.sceneManager.GetObjectById<MonsterEntity>(ram)!.UpdateToPoint(HeroControl.Home - new Vector3(0, 0, 16));
        HeroControl.TurnCamera(0);
        control.Step(LONG_AGO);
        int refusals = HeroControl.RefusalCount, blows = HeroControl.AttackCount;
        control.TapKey(Key.D1);
        control.Until(() => HeroControl.AttackCount > blows, "her blow");
        Assert.Equal(refusals, HeroControl.RefusalCount);
    }

    /// <summary>The arrow keys turn her as letters do.</summary>
    [Fact]
    public void Who_aims_himself_strikes_where_the_hero_looks_and_runs_to_nobody()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        HeroControl.RunScript("require('settings').set('lock', 0)");
        control.Reset();
        HeroControl.TurnCamera(0);
        control.Step(BLOW);
        // The near ram stands the other way.
        HeroControl.HoldKey(Key.Down);
        control.Step(SOON);
        Input.Simulate.Press(Key.Down, down: false);
        control.Until(() => HeroControl.State == State.STAND, "her stop");
        Vector3 place = HeroControl.Hero.position;
        foreach (Key key in (Key[])[Key.D1, Key.D2])
        {
            int blows = HeroControl.AttackCount;
            control.TapKey(key);
            control.Until(() => HeroControl.AttackCount > blows, $"her blow by {key}");
            control.Until(() => HeroControl.State == State.STAND, "its end");
            Assert.True(HeroControl.Hero.forward.Z < -0.95f, $"She turns to {HeroControl.Hero.forward} by {key}.");
            Assert.True(Vector3.Distance(place, HeroControl.Hero.position) < 1.5f, $"She runs off by {key}.");
        }
    }

    /// <summary>She runs round a bend, but there is no time for that when she is about to be struck.</summary>
    [Fact]
    public void Who_turns_about_and_rolls_at_once_rolls_where_the_keys_point()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        control.Reset();
        HeroControl.TurnCamera(0);
        control.Step(BLOW);
        HeroControl.HoldKey(Key.W);
        control.Step(SOON);
        HeroControl.ReleaseMoveKeys();
        HeroControl.HoldKey(Key.S);
        Vector3 place = HeroControl.Hero.position;
        control.TapKey(Key.Space);
        control.Step(SOON);
        Vector3 way = Vector3.Normalize(HeroControl.Hero.position - place);
        Assert.True(way.Z < -0.95f, $"She rolls to {way}.");
    }

    /// <summary>Not to strike the air: he would lose it for nothing.</summary>
    [Fact]
    public void A_rider_gets_off_only_to_strike_somebody()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        foreach (bool isLed in (bool[])[false, true])
        {
            control.Reset();
            control.MoveRamsAway();
            control.Mount();
            if (isLed)
                HeroControl.HoldKey(Key.W);
            control.Step(LONG_AGO);
            int refusals = HeroControl.RefusalCount;
            control.TapKey(Key.D1);
            control.Step(SOON);
            Assert.Equal((true, refusals + 1), (HeroControl.Data.isRide, HeroControl.RefusalCount));
        }
        HeroControl.ReleaseMoveKeys();
        GlobalContext.sceneManager.GetObjectById<MonsterEntity>(control.NearRam)!
            .UpdateToPoint(HeroControl.Hero.position + new Vector3(0, 0, 2));
        control.Step(SOON);
        control.TapKey(Key.D1);
        control.Until(() => !HeroControl.Data.isRide && HeroControl.State == State.SKILL, "her blow");
    }

    /// <summary>A beast is longer than what the client takes for it, and walks on while he aims.</summary>
    [Fact]
    public void A_click_that_hardly_misses_a_ram_means_it_and_a_button_that_stays_down_leads_her_on()
    {
        const float BESIDE = 0.8f;
        HeroControl control = EnterSinglePlayer(DANCER);
        control.Reset();
        // Nothing else stands before it.
        HeroControl.RunScript("""
            local entities = require("entities")
            for id, entity in pairs(entities.all) do
                if entity.kind == entities.DOODAD or entity.kind == entities.PLANT then Kestrun.KxLuaWrapper.RemoveEntity(id) end
            end
            """);
        HeroControl.TurnCamera(0);
        control.Step(BLOW);
        Vector3 ram = GlobalContext.sceneManager.GetObjectById<MonsterEntity>(control.FarRam)!.position;
        Click(See(ram + 0.6f * Vector3.UnitY + BESIDE * Camera.Main!.Transform.Right));
        control.Until(() => HeroControl.State == State.SKILL, "her blow");

        control.Reset();
        control.MoveRamsAway();
        HeroControl.TurnCamera(0);
        control.Step(BLOW);
        Input.Simulate.Mouse(See(HeroControl.Home + new Vector3(0, 0, 5)));
        Input.Simulate.Button(0, true);
        control.Until(() => HeroControl.State == State.RUN, "her way");
        Vector3 aim = HeroControl.Home + new Vector3(3, 0, 3);
        for (int frame = 0; frame < THERE; frame++)
        {
            Input.Simulate.Mouse(See(aim));
            control.Step(1);
        }
        Input.Simulate.Button(0, false);
        control.Until(() => HeroControl.State == State.STAND, "its end");
        Assert.True(Vector3.Distance(aim, HeroControl.Hero.position) < 1, $"She is at {HeroControl.Hero.position}, not at {aim}.");

        static Vector2 See(Vector3 place) => Camera.Main!.WorldToScreen(place).AsVector2();
    }

    /// <summary>Each click is worth two blows, as one leads on to the next. Then she stands there until he wants more.</summary>
    [Fact]
    public void Who_clicks_again_where_the_ram_just_was_fights_on_and_who_clicks_elsewhere_walks()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        control.Reset();
        HeroControl.Click(control.NearRam);
        control.Step(LONG_AGO);
        int blows = HeroControl.AttackCount;
        Assert.Equal(State.STAND, HeroControl.State);

        Vector3 place = HeroControl.Hero.position + 1.7f * Vector3.UnitZ;
        HeroControl.Click(control.NearRam);
        control.Step(SOON);
        GlobalContext.sceneManager.GetObjectById<MonsterEntity>(control.NearRam)!.UpdateToPoint(place + new Vector3(2.5f, 0, 1));
        HeroControl.Click(place, isSamePointer: true);
        control.Until(() => HeroControl.AttackCount > blows + 2, "her third blow, where the ram is by now");

        HeroControl.Click(HeroControl.Meadow);
        control.Until(() => Vector3.Distance(HeroControl.Hero.position, HeroControl.Meadow) < 0.5f, "her way out of the fight");
    }

    /// <summary>Flowers, stones and people wait until the fight is over.</summary>
    [Fact]
    public void Who_wants_to_take_something_in_the_midst_of_a_fight_strikes()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        foreach (bool isLed in (bool[])[false, true])
        {
            control.Reset();
            control.TapKey(Key.D1);
            int blows = HeroControl.AttackCount;
            control.Step(BLOW);
            Assert.True(HeroControl.AttackCount > blows);
            if (isLed)
                HeroControl.RunScript("require('play.task').stop()");
            control.Until(() => HeroControl.State == State.STAND || !isLed, "the blow's end");
            blows = HeroControl.AttackCount;
            control.TapKey(Key.E);
            control.Until(() => HeroControl.AttackCount > blows + 1, "her next blows");
        }
        // Also before the first one has landed.
        control.Reset();
        control.TapKey(Key.D2);
        control.Until(() => HeroControl.State == State.SKILL, "her turn");
        int turn = HeroControl.AttackCount;
        control.TapKey(Key.E);
        control.Until(() => HeroControl.AttackCount > turn, "her next blow");
        control.Reset();
        HeroControl.RunScript("require('play.task').stop()");
        control.Step(LONG_AGO);
        control.TapKey(Key.E);
        control.Until(() => HeroControl.State == State.COLLECT, "the flower");

        // Nor does she talk on while she is struck.
        control.Reset();
        HeroControl.Click(control.Trader);
        control.Until(() => IsShown("talk"), "his greeting");
        Text words = SceneObject.Find("Windows/talk/panel/text")!.GetComponent<Text>()!;
        string greeting = words.Value;
        control.TapKey(Key.E);
        control.Until(() => words.Value != greeting, "his answer");
        HeroControl.RunScript(
            $"local events = require('events') events.raise(events.DAMAGE, {control.NearRam}, require('entities').heroId, 5, 2)");
        control.Until(() => !IsShown("talk"), "its end");
    }

    /// <summary>Who chooses nobody is led to foes, and to the one whom a friend fights.</summary>
    [Fact]
    public void Foes_are_found_with_friends_and_far_away_and_let_go_again()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        long friend = control.CreateEntity(EntityType.Player, 1, new(-2.5f, 0, 2));
        const string AIM = "require('play.target').get()", LEADS = "require('play.target').findFarFoe()";
        Assert.True(HeroControl.CheckScript($"{LEADS} == nil"));
        control.TapKey(Key.Tab);
        Assert.True(HeroControl.CheckScript($"{AIM} ~= nil"));
        control.Step(LONG_AGO);
        Assert.True(HeroControl.CheckScript($"{AIM} ~= nil"));
        control.Step(LONG_AGO);
        Assert.True(HeroControl.CheckScript($"{AIM} == nil"));

        // Up the cliff there is nobody else.
        HeroControl.Hero.UpdateToPoint(new(20, 3.6f, -2));
        control.Step(SOON);
        Assert.True(HeroControl.CheckScript($"{LEADS} ~= nil"));

        foreach (bool isShared in (ReadOnlySpan<bool>)[false, true])
        {
            control.Reset();
            GlobalContext.sceneManager.GetObjectById<MonsterEntity>(control.NearRam)!.UpdateToPoint(HeroControl.Home + new Vector3(0.3f,
                0, 4));
            control.Step(SOON);
            if (isShared)
                HeroControl.RunScript($"local events = require('events') events.raise(events.DAMAGE, {friend}, {control.FarRam}, 5, 2)");
            control.TapKey(Key.D1);
            Assert.True(HeroControl.CheckScript($"{AIM}.id == {(isShared ? control.FarRam : control.NearRam)}"));
        }
    }

    /// <summary>The player may not have seen yet that it is over. Once he has, he means the next one.</summary>
    [Fact]
    public void Who_strikes_on_after_a_fight_takes_what_lies_at_his_feet_and_runs_to_nobody()
    {
        const int HORN = 12;
        HeroControl control = EnterSinglePlayer(DANCER);
        // Also who has pressed for one more blow, before which the ram falls.
        foreach ((Key key, bool isEarly) in (ReadOnlySpan<(Key, bool)>)[(Key.D1, false), (Key.E, false), (Key.D1, true), (Key.E, true)])
        {
            control.Reset();
            foreach (long other in (long[])[control.NearRam, control.FarRam])
                GlobalContext.sceneManager.GetObjectById<MonsterEntity>(other)!.UpdateToPoint(HeroControl.Home - new Vector3(6, 0, 0));
            long foe = control.CreateEntity(EntityType.Monster, HeroControl.MOSSRAM, new(0.8f, 0, 1.5f));
            HeroControl.Click(foe);
            int blows = HeroControl.AttackCount;
            control.Until(() => HeroControl.AttackCount > blows + 1, "her second blow");
            if (isEarly)
                control.TapKey(key);
            GlobalContext.sceneManager.GetEntityData(foe)!.coreProp.SetProp(PropDefine.hp, 0L);
            long thing = control.CreateEntity(EntityType.Drop, HORN, new(-1, 0, 1));
            control.Until(() => !HeroControl.IsBusy, "the blow's end");
            if (!isEarly)
                control.TapKey(key);
            control.Until(() => HeroControl.State == State.COLLECT, $"what lies there, by {key}");
            Vector3 place = HeroControl.Hero.position;
            control.Until(() => GlobalContext.sceneManager.GetEntityData(thing) is null && HeroControl.State == State.STAND, "it");
            control.TapKey(key);
            control.Step(SOON);
            Assert.True(Vector3.Distance(place, HeroControl.Hero.position) < 0.5f, $"She runs off by {key}.");
        }
        control.Step(LONG_AGO);
        control.TapKey(Key.D1);
        control.Until(() => HeroControl.State == State.RUN, "her way to the next one");
    }

    /// <summary>Who is there, so many metres away, and who of them is meant.</summary>
    private static readonly Meeting[] mMeetings =
    [
        // What a foe has left comes before all that isn't at her feet.
        new("thing 7, flower 3", "thing"), new("thing 7, flower 1", "flower"), new("thing 4, person 3", "thing"),
        new("thing 4, person 1", "person"), new("thing 7, seat 1", "thing"), new("horn 7, seat 1", "horn"),
        new("horn 7, seat 1", "seat", IsWell: true),
        new("person 5, stone 3", "person"), new("person 7, stone 3", "stone"),
        new("person 7, stone 3", "person", HasNews: true), new("person 7, fallen 3", "fallen", HasNews: true),
        // A friend with a free seat waits, and another rider needs none.
        new("person 3, seat 1", "person"), new("stone 2, seat 1", "stone"), new("stone 4, seat 1", "seat"),
        new("seat 4, stone 6", "seat"), new("seat 6, stone 4", "stone"), new("gate 4, seat 3", "seat"),
        new("seat 2", "nobody", IsRiding: true), new("stone 4, seat 1", "stone", IsRiding: true),
        // Nothing behind the player's back is meant.
        new("stone 9", "stone"), new("stone 9", "nobody", IsBehind: true), new("thing 7", "nobody", IsBehind: true),
        new("stone 13", "nobody"), new("stone 11, seat 7", "seat"), new("person 10, stone 9", "person"),
        // Of a rider right before the camera only the upper half is in the picture.
        new("seat 3.2", "seat", IsBehind: true), new("seat 5", "nobody", IsBehind: true),
        // What she has no need of doesn't stand in the way of anything, and she doesn't go there.
        new("flower 2, stone 6", "stone", IsWell: true), new("stone 11, flower 1", "stone", IsWell: true),
        new("flower 2", "needless", IsWell: true), new("flower 7", "nobody", IsWell: true, IsBehind: true),
        new("horn 2, stone 6", "horn"), new("horn 2, stone 6", "stone", IsWell: true),
        new("gate 4, flower 2", "gate", IsWell: true), new("gate 14, flower 1", "gate", IsWell: true),
        new("gate 14, flower 1", "flower"),
        new("gate 4, stone 6", "gate"), new("gate 4, stone 3", "stone"), new("gate 4, person 6", "person"),
        new("gate 9, stone 7", "stone"), new("gate 9", "gate"), new("gate 17", "nobody"),
        new("gate 4", "nobody", IsAway: true), new("gate 9", "nobody", IsAway: true),
        new("stone 3", "stone", IsOver: true), new("stone 5", "nobody", IsOver: true), new("seat 5", "nobody", IsOver: true),
        new("thing 7, person 5", "thing", IsOver: true), new("gate 4", "gate", IsOver: true), new("gate 9", "nobody", IsOver: true),
        new("thing 3, person 2", "thing", IsOver: true, Key: Key.D1), new("thing 3, person 2", "thing", IsOver: true, Key: Key.D2),
        new("fallen 7, thing 3, person 2", "fallen"), new("fallen 5, person 3", "fallen", IsBehind: true, IsOver: true),
    ];

    [Fact]
    public void E_means_whom_the_player_means()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        HeroControl.RunScript("""
            local entities, task = require("entities"), require("play.task")
            local target, actions = require("play.target"), require("play.actions")
            -- What grows there comes again.
            function clear()
                for id, entity in pairs(entities.all) do
                    if entity.kind ~= entities.HERO and entity.kind ~= entities.PET then Kestrun.KxLuaWrapper.RemoveEntity(id) end
                end
            end
            function task.approach(entity) meant = tostring(entity.id) end
            function task.walkTo() meant = "gate" end
            function actions.refuse() meant = "nobody" end
            require("play.items").explainUseless = function() meant = "needless" end
            function target.hasWon() return isOver end
            require("play.quest").hasNews = function() return hasNews end
            """);
        string[] wrong = [.. mMeetings.Select(meeting => (meeting, Found: Meet(control, meeting)))
            .Where(tried => tried.Found != tried.meeting.Meant).Select(tried => $"{tried.Found ?? "nothing"} in {tried.meeting}")];
        Assert.True(wrong.Length == 0, string.Join('\n', wrong));
    }

    /// <returns>Who or what was meant.</returns>
    private static string? Meet(HeroControl control, Meeting meeting)
    {
        Vector3 meadow = new(0, 0, 6), gate = new(-20.6f, 0.5f, -3.1f), ahead = new(0.72f, 0, 0.69f);
        (string Kind, float Away)[] all = [.. meeting.There.Split(", ").Select(one => one.Split(' '))
            .Select(one => (one[0], float.Parse(one[1], System.Globalization.CultureInfo.InvariantCulture)))];
        Vector3 place = all.Where(one => one.Kind == "gate").Select(one => gate + ahead * one.Away).FirstOrDefault(meadow);
        HeroControl.Hero.UpdateToPoint(place);
        control.Step(SOON);
        HeroControl.RunScript("clear()");
        HeroControl.TurnCamera(meeting.IsAway ? 46 : 226);
        HeroControl.Data.coreProp.SetProp(PropDefine.hp, meeting.IsWell ? HeroControl.Data.coreProp.GetLongProp(PropDefine.hpMax) : 1000L);
        Dictionary<string, long> there = [];
        foreach ((string kind, float away) in all.Where(one => one.Kind != "gate"))
        {
            // Beside one another, and beside the gate.
            float turn = place == meadow ? there.Count * 0.7f : 1.2f;
            Vector3 side = Vector3.Transform(ahead, Quaternion.CreateFromAxisAngle(Vector3.UnitY, turn));
            (int type, int row) = kind switch
            {
                "thing" => (EntityType.Drop, 1),
                "horn" => (EntityType.Drop, 12),
                "person" => (EntityType.Npc, 41),
                "flower" => (EntityType.Plant, 1),
                "stone" => (EntityType.Doodad, 2),
                _ => (EntityType.Player, 1),
            };
            Vector3 spot = place + side * (meeting.IsBehind ? away : -away);
            there[kind] = KxLuaWrapper.CreateEntity(type, row, spot.X, spot.Y, spot.Z);
            control.Step(SOON);
            if (kind == "fallen")
                HeroControl.RunScript($"Kestrun.KxLuaWrapper.UpdateEntityProp({there[kind]}, 'hp', 0)");
            if (kind == "seat")
                HeroControl.RunScript($"Kestrun.KxLuaWrapper.UpdateEntityProp({there[kind]}, 'rideId', 1)");
        }
        HeroControl.Data.coreProp.SetProp(PropDefine.rideId, meeting.IsRiding ? 1 : 0);
        HeroControl.RunScript(
            $"meant, isOver, hasNews = nil, {(meeting.IsOver ? "true" : "false")}, {(meeting.HasNews ? "true" : "false")}");
        // Until the label tells of it.
        control.Step(2 * SOON);
        control.TapKey(meeting.Key);
        using Lua.LuaTable globals = GlobalContext.luaManager.Machine!.GetGlobals();
        var meant = (string?)globals["meant"];
        string? found = there.Where(one => $"{one.Value}" == meant).Select(one => one.Key).FirstOrDefault(meant!);
        foreach (long being in there.Values)
            GlobalContext.sceneManager.RemoveEntity(being);
        return found;
    }

    private sealed record Meeting(
        string There, string Meant, bool IsAway = false, bool IsWell = false, bool IsOver = false, bool IsBehind = false,
        bool IsRiding = false, bool HasNews = false, Key Key = Key.E);

    [Fact]
    public void Who_comes_into_the_picture_is_meant_though_nobody_has_moved()
    {
        const string MEANS_HIM = "require('play.prompt').getAction() == 'talk'";
        HeroControl control = EnterSinglePlayer(DANCER);
        control.Reset();
        GlobalContext.sceneManager.RemoveEntity(control.Stone);
        // Nor does her life change.
        HeroControl.Data.coreProp.SetProp(PropDefine.hp, HeroControl.Data.coreProp.GetLongProp(PropDefine.hpMax));
        // She has the trader at her back.
        Vector3 way = HeroControl.Home - GlobalContext.sceneManager.GetEntityData(control.Trader)!.coreData.position;
        HeroControl.TurnCamera((int)float.RadiansToDegrees(MathF.Atan2(way.X, way.Z)));
        control.Step(THERE);
        Assert.False(HeroControl.CheckScript(MEANS_HIM));
        HeroControl.RunScript("require('play.camera').zoom(-5)");
        control.Until(() => HeroControl.CheckScript(MEANS_HIM), "the word above him");
    }

    [Fact]
    public void Who_stands_between_a_stone_and_the_trader_means_him()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        control.Reset();
        Vector3 stone = GlobalContext.sceneManager.GetEntityData(control.Stone)!.coreData.position;
        HeroControl.Hero.UpdateToPoint(Vector3.Lerp(stone, GlobalContext.sceneManager.GetEntityData(control.Trader)!.coreData.position,
            0.4f));
        control.Step(SOON);
        control.TapKey(Key.E);
        control.Until(() => IsShown("talk"), "his greeting");
    }

    /// <summary>It hangs before the ground, which a click would otherwise go to.</summary>
    [Fact]
    public void Who_clicks_a_name_means_whoever_has_it()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        foreach ((long owner, string deed, Func<bool> isDone) in ((long, string, Func<bool>)[])
            [(control.Trader, "her talk", () => IsShown("talk")), (control.FarRam, "her blow", () => HeroControl.State == State.SKILL)])
        {
            control.Reset();
            Vector3 way = GlobalContext.sceneManager.GetEntityData(owner)!.coreData.position - HeroControl.Home;
            HeroControl.TurnCamera((int)(MathF.Atan2(way.X, way.Z) * 180 / MathF.PI));
            control.Step(BLOW);
            Click(FindName(owner));
            control.Until(isDone, deed);
        }
    }

    /// <summary>Where it is on the screen.</summary>
    private static Vector2 FindName(long owner)
    {
        HudRenderer name = SceneObject.Find($"HudCamera/{owner}/name")!.GetComponent<HudRenderer>()!;
        Vector3 part = SceneObject.Find("HudCamera")!.GetComponent<Camera>()!.WorldToViewport(name.Bounds.Center);
        return new(part.X * Screen.Width, part.Y * Screen.Height);
    }

    /// <summary>A click on a ram that is seen before Odo's name means the ram; where it stands behind him, it means Odo.</summary>
    [Theory]
    [InlineData(3, false)]
    [InlineData(-4, true)]
    public void Of_a_name_and_a_body_below_the_pointer_the_nearer_one_is_meant(float nearer, bool isName)
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        SceneManager scene = GlobalContext.sceneManager;
        Vector3 trader = scene.GetEntityData(control.Trader)!.coreData.position, way = trader - HeroControl.Home;
        HeroControl.TurnCamera((int)(MathF.Atan2(way.X, way.Z) * 180 / MathF.PI));
        control.Step(BLOW);
        Vector2 name = FindName(control.Trader);
        var ram = scene.GetObjectById<MonsterEntity>(control.FarRam)!;
        ram.UpdateToPoint(trader - nearer * Vector3.Normalize(way));
        control.Step(BLOW);
        // It is huge, and seen behind his name.
        CapsuleCollider body = ram.transform!.GetComponent<CapsuleCollider>()!;
        (body.Height, body.Radius, body.Center) = (20, 1, Vector3.Zero);
        Click(name);
        control.Until(() => IsShown("talk") || HeroControl.State == State.SKILL, "what he meant");
        Assert.Equal(isName, IsShown("talk"));
    }

    /// <summary>Whether the talk would begin while he writes, or has just begun.</summary>
    [Fact]
    public void Who_clicks_somebody_and_writes_at_once_answers_him_nothing()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        foreach (int later in (int[])[0, 5, 10, 12, 14, 16, 18, 20, 25, 30])
        {
            control.Reset();
            HeroControl.Click(control.Trader);
            control.Step(later);
            control.TapKey(Key.Enter);
            for (int letter = 0; letter < THERE; letter++)
            {
                Input.Simulate.Type("e");
                control.TapKey(Key.E);
                // What has just opened takes a moment to fade.
                Assert.True(IsShown("valley/say") && (letter < SOON || !IsShown("talk")), $"He talks, {later} and {letter} frames later.");
            }
            control.TapKey(Key.Enter);
            control.Until(() => MessageText.EndsWith(new string('e', THERE)), "his words");
        }
    }

    [Fact]
    public void What_he_writes_as_he_goes_elsewhere_waits_for_him_there()
    {
        const string WORDS = "Wait for me!";
        HeroControl control = EnterSinglePlayer(DANCER);
        control.TapKey(Key.Enter);
        control.Step(1);
        Input.Simulate.Type(WORDS);
        control.Step(1);
        KxLuaHelper.DoSchemeChangeScene(HOLLOW, 0, 0, 0, 0);
        WaitForPlace(HOLLOW);
        Until(() => IsShown("valley"), "the hollow");
        Step(THERE);
        Assert.False(IsShown("valley/say"));
        control.TapKey(Key.Enter);
        control.Step(1);
        control.TapKey(Key.Enter);
        control.Until(() => MessageText.EndsWith(WORDS), "his words");
    }

    /// <summary>Neither there, nor once it is seen; but for keys that still lead her.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void What_the_player_presses_before_he_sees_a_place_does_nothing_there(bool isLed)
    {
        Key[] keys = [Key.E, Key.R, Key.Space, Key.D1, Key.D2, Key.D3, Key.D4, Key.D7, Key.Tab, Key.Enter, Key.Escape];
        HeroControl control = EnterSinglePlayer(ARCHER);
        int blows = HeroControl.AttackCount, refusals = HeroControl.RefusalCount;
        KxLuaHelper.DoSchemeChangeScene(HOLLOW, 0, 0, 0, 0);
        WaitForPlace(HOLLOW);
        Until(() => IsShown("valley"), "the hollow");
        HeroControl.RunScript("require('events').listen(require('events').SCENE_SHOWN, function() isOpen = true end)");
        Vector3 place = HeroControl.Hero.position;
        if (isLed)
            HeroControl.HoldKey(Key.W);
        int pressed = 0;
        while (!HeroControl.CheckScript("isOpen"))
        {
            // Keys, the buttons that fingers have for them, and the ground.
            Key key = keys[pressed++ % keys.Length];
            HeroControl.RunScript($"require('play.controls').pressKey({(int)key})");
            HeroControl.Click(place + new Vector3(3, 0, 0));
            control.TapKey(key);
            Assert.True(HeroControl.State == State.STAND, $"She {State.GetStateName(HeroControl.State)}s after {key}.");
        }
        Assert.True(pressed > keys.Length);
        control.Step(SOON);
        Assert.Equal((isLed ? State.RUN : State.STAND, blows, refusals, 0),
            (HeroControl.State, HeroControl.AttackCount, HeroControl.RefusalCount, control.RollCount));
        control.Step(THERE);
        Assert.Equal(isLed, Vector3.Distance(HeroControl.Hero.position, place) > 1);
        Assert.False(IsShown("menu") || IsShown("valley/say"));
    }

    /// <summary>The long run of them is "benchmarks -- stories 300 1".</summary>
    [Fact]
    public void Whatever_came_before_she_walks_rolls_and_strikes()
    {
        HeroControl control = EnterSinglePlayer(ARCHER);
        for (int seed = 1; seed <= STORIES; seed++)
        {
            var tale = new RandomInputStory(control, seed);
            string? fault = tale.PlayAndCheck();
            Assert.True(fault is null, $"At the end she {fault}. {tale}");
        }
    }

    /// <returns>Null when all is well.</returns>
    private static string? Try(HeroControl control, Activity activity, Wish wish)
    {
        control.Reset();
        // A fight may have turned the view so that a ram stands before the place where she is to go.
        HeroControl.TurnCamera(180);
        activity.Begin(control);
        control.Until(() => HeroControl.State == activity.State, $"who {activity.Name}");
        control.Step(activity.Later);
        var then = new Moment(control);
        wish.Press(control);
        // She goes on to whom she has in view.
        int frames = activity.Name == HUNTS ? THERE : wish.Frames;
        // A stun may end a little earlier than by itself.
        const int HELD = 5;
        bool isRefused = mRefused.TryGetValue(activity.Name, out Func<string, bool>? refuses) && refuses(wish.Name);
        for (int frame = 0, free = 0; frame < LONGEST; frame++)
        {
            if (HeroControl.RefusalCount > then.Refusals)
                return isRefused ? null : "it is refused";
            if (wish.Shows(then))
                return isRefused ? "it happens" : null;
            bool isHeld = HeroControl.IsBusy || wish.IsStanding && HeroControl.State is State.SKILL or State.RIGIDITY;
            if (!isHeld && ++free > frames || isRefused)
                return isRefused ? "there is no sign" : "it doesn't come";
            control.Step(1);
            if (frame == HELD)
                HeroControl.RemoveStuns();
        }
        return "it doesn't come at all";
    }

    private static void Ride(HeroControl control)
    {
        control.Mount();
        // By the rams.
        HeroControl.TurnCamera(0);
        HeroControl.HoldKey(Key.W);
    }

    private static void Charge(HeroControl control)
    {
        HeroControl.AddBuff(HeroControl.RAM_SHAPE);
        control.Step(3);
        control.TapKey(Key.D1);
    }

    /// <summary>What she is about, and how it begins.</summary>
    /// <param name="State">In which she is then.</param>
    /// <param name="Later">So many frames later the player presses something else.</param>
    private sealed record Activity(string Name, int State, Action<HeroControl> Begin, int Later = 3);

    /// <summary>What the player wants, and how one sees that he gets it.</summary>
    /// <param name="Frames">Within which she obeys.</param>
    /// <param name="IsStanding">It begins only when a blow is over, also one that may be left before.</param>
    private sealed record Wish(string Name, Action<HeroControl> Press, Func<Moment, bool> Shows, int Frames = SOON,
        bool IsStanding = false);

    /// <summary>How things stand as he presses.</summary>
    private sealed class Moment(HeroControl control)
    {
        private readonly int mBlows = HeroControl.AttackCount;
        private readonly int mRolls = control.RollCount;

        public int Refusals { get; } = HeroControl.RefusalCount;
        public int Blessings { get; } = HeroControl.BlessingCount;
        public Vector3 Place { get; } = HeroControl.Hero.position;
        public bool Rides { get; } = HeroControl.Data.isRide;
        public bool Sits { get; } = HeroControl.State == State.MEDITATION;

        public bool HasRolled => control.RollCount > mRolls;

        /// <param name="skills">One of them; none for any.</param>
        public bool HasStruck(params int[] skills) => HeroControl.AttackCount > mBlows &&
            (skills.Length == 0 || skills.Contains(HeroControl.LastSkill));
    }
}
