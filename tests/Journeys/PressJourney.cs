/*
 * Plays the game through simulated keys, clicks and Lua calls, and checks what the hero then does
 * or refuses. A test enters a place through EnterAlone and gets a Hands, whose static and instance
 * members press, wait and count for it. The large table test crosses mActivities with mWishes in
 * Try, which compares the present with a Moment taken before the press and looks up in mRefused
 * whether a sign is due instead. The other tests stage single situations, and mMeetings holds the
 * cases that Meet builds one after another. The hero, the Lua machine and the counts of blows and
 * refusals live on from case to case, so a case first brings them back to a known state or notes
 * the counts that it will compare.
 */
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
public sealed partial class PressJourney : GameJourney
{
    /// <summary>
    /// STORIES is the highest seed that the last test tells, and so the number of its tales.
    /// </summary>
    private const int DANCER = 1, ARCHER = 2, STORIES = 12;
    /// <summary>Frames within which she obeys once nothing holds her, and within which she gets to something near.</summary>
    private const int SOON = 8, THERE = 60;
    /// <summary>
    /// Bounds the loop in Try even while something holds her. Frames in which she is held don't
    /// count against a wish's own limit, so without this bound a hold that doesn't end would keep
    /// the loop going.
    /// </summary>
    private const int LONGEST = 200;
    /// <summary>Frames until a blow is over, and what waited for that has begun.</summary>
    private const int BLOW = 40;
    /// <summary>Frames after which a choice doesn't bind her any more.</summary>
    private const int LONG_AGO = 160;

    /// <summary>
    /// These names are keys as well as words for messages: mRefused is looked up by them, and the
    /// tests compare against them. They have to be constants, since the patterns with "is" accept
    /// nothing else.
    /// </summary>
    private const string LED = "runs, led by key", RIDES = "rides", RIDDEN = "rides on, led by key", TURNS = "turns with her spear",
        HUNTS = "runs to a foe", FLIES = "flies by a kite", RAM = "is a ram", CHARGES = "charges as a ram", SHADE = "is a shade";
    /// <summary>
    /// The rules in mRefused match on these by name. A wish that occurs in no such rule has its
    /// text written straight into the table below.
    /// </summary>
    private const string SECOND = "the second skill", FOURTH = "the fourth skill", STRIKE = "to strike", ROLL = "to roll",
        MOUNT = "to mount or get off", WAVE = "to wave", SIT = "to sit down or get up", RUN = "to run", GO = "to go to a place";

    /// <summary>
    /// A row gives the state that must be reached before the press, and how many frames later the
    /// press comes. "Begins to strike" and "is about to strike again" start alike with the first
    /// skill; the press comes 3 frames into the blow in one and 20 in the other, which tells an
    /// early press from a late one.
    /// </summary>
    private static readonly Activity[] mActivities =
    [
        new("stands", State.STAND, _ => { }),
        new("looks about", State.SHOW, _ => Hands.Hero.SetParamValue(ParamConst.B_SHOW, true)),
        new(LED, State.RUN, _ => Hands.Hold(Key.W), 8),
        new("runs to a place", State.RUN, _ => Hands.Touch(Hands.Meadow), 8),
        new(HUNTS, State.RUN, hands => Hands.Touch(hands.Far), 8),
        new("begins to strike", State.SKILL, hands => hands.Tap(Key.D1)),
        new("is about to strike again", State.SKILL, hands => hands.Tap(Key.D1), 20),
        new(TURNS, State.SKILL, hands => hands.Tap(Key.D2)),
        new("rolls", State.SPRINT, hands => hands.Tap(Key.Space)),
        new("staggers", State.RIGIDITY, _ => Hands.Strike("hit")),
        new("is lifted", State.FLOAT, _ => Hands.Strike("float")),
        new("is thrown", State.FLY, _ => Hands.Throw()),
        new("is stunned", State.STUN, _ => Hands.Bless(Hands.STUNNED)),
        new("is frozen", State.FROZEN, _ => Hands.Bless(Hands.FROZEN)),
        new("bends down", State.COLLECT, hands => Hands.Touch(hands.Flower)),
        new("waves", State.EMOJI, hands => hands.Tap(Key.D5)),
        new("sits", State.MEDITATION, hands => hands.Tap(Key.D7)),
        new(FLIES, State.JUMP, hands => Hands.Touch(hands.Kite)),
        new(RIDES, State.STAND, hands => hands.Mount(), 10),
        new(RIDDEN, State.RUN, Ride, 10),
        new(RAM, State.STAND, _ => Hands.Bless(Hands.RAM_COAT)),
        new(CHARGES, State.SKILL, Charge),
        new(SHADE, State.STAND, _ => Hands.Data.coreProp.SetProp(PropDefine.isSoul, 1)),
    ];

    /// <summary>
    /// A wish that needs a walk gets 60 frames in place of 8. The proof of success compares with
    /// the Moment where a state alone would prove nothing: who sits already has to get up, and who
    /// rides has to get off. For the strike three skills count, because what the first key does
    /// depends on what she is at that time.
    /// </summary>
    private static readonly Wish[] mWishes =
    [
        new(RUN, _ => Hands.Hold(Key.W), then => Hands.State == State.RUN && Vector3.Distance(Hands.Hero.position, then.Place) > 0.2f),
        new(GO, _ => Hands.Touch(Hands.Meadow), _ => Vector3.Distance(Hands.Hero.position, Hands.Meadow) < 0.5f, THERE),
        new("to strike a foe", hands => Hands.Touch(hands.Near), then => then.HasStruck(), THERE),
        new("to strike a foe far away", hands => Hands.Touch(hands.Far), then => then.HasStruck(), THERE),
        new(STRIKE, hands => hands.Tap(Key.D1), then => then.HasStruck(Hands.LUNGE, Hands.THRUST, Hands.CHARGE)),
        new(SECOND, hands => hands.Tap(Key.D2), then => then.HasStruck(Hands.TURN)),
        new(FOURTH, hands => hands.Tap(Key.D4), then => then.HasStruck(Hands.UPDRAFT)),
        new(ROLL, hands => hands.Tap(Key.Space), then => then.HasRolled),
        new(MOUNT, hands => hands.Tap(Key.R), then => Hands.Data.isRide != then.Rides, IsStanding: true),
        new(WAVE, hands => hands.Tap(Key.D5), _ => Hands.State == State.EMOJI, IsStanding: true),
        new(SIT, hands => hands.Tap(Key.D7), then => Hands.State == State.MEDITATION != then.Sits, IsStanding: true),
        new("a flower", hands => Hands.Touch(hands.Flower), _ => Hands.State == State.COLLECT, THERE, IsStanding: true),
        new("a blessing", hands => Hands.Touch(hands.Stone), then => Hands.Blessings > then.Blessings, THERE, IsStanding: true),
        new("to fly by a kite", hands => Hands.Touch(hands.Kite), _ => Hands.State == State.JUMP, THERE, IsStanding: true),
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

    /// <summary>
    /// Crosses 23 activities with 14 wishes. Flying and charging skip the six wishes that have 60
    /// frames, so 21 * 14 + 2 * 8 = 310 pairs are tried. After the pairs come a few single stories
    /// about what may and what may not outlast a fall.
    /// </summary>
    [Fact]
    public void Each_press_is_obeyed_or_refused_in_the_midst_of_everything()
    {
        Hands hands = EnterAlone(DANCER);
        // Faults are gathered, not asserted one by one, so that a single run names the pairs that
        // Try finds wrong.
        var lost = new List<string>();
        // To add an activity or a wish, a row in its table is enough, but it counts as obeyed
        // unless mRefused has a rule for the pair.
        foreach (Activity activity in mActivities)
            foreach (Wish wish in mWishes)
                // What stands about her is far from where these lead.
                if ((activity.Name is not (FLIES or CHARGES) || wish.Frames == SOON) && Try(hands, activity, wish) is { } fault)
                    lost.Add($"She {activity.Name}, and the player wants {wish.Name}: {fault}.");
        Assert.True(lost.Count == 0, string.Join('\n', lost));

        // What waits may be beyond her by the time that it could begin.
        hands.Calm();
        // In the air the second skill can't begin, so the press waits. She becomes a ram
        // meanwhile, and a ram has no second skill, as mRefused says too.
        Hands.Throw();
        hands.Until(() => Hands.State == State.FLY, "her flight");
        hands.Tap(Key.D2);
        // Read after the press: a sign given at the press itself would already be in this number.
        // The one more that is asserted below must therefore come later, when the waiting skill
        // falls due.
        int refusals = Hands.Refusals;
        Hands.Bless(Hands.RAM_COAT);
        hands.Until(() => !Hands.IsHeld, "her feet");
        hands.Frames(SOON);
        // Exactly one more. None would mean that the press was dropped silently, two that it was
        // refused again and again.
        Assert.Equal(refusals + 1, Hands.Refusals);

        // Where she was going before she fell, she doesn't go by herself afterwards.
        hands.Calm();
        // She must really be running when she falls, or there would be no way left over that she
        // could take up again.
        Hands.Touch(Hands.Meadow);
        hands.Until(() => Hands.State == State.RUN, "her way");
        hands.Frames(SOON);
        Hands.Fall();
        hands.Until(() => Hands.State == State.DIE, "her fall");
        // The blow that felled her may blur the picture meanwhile, from which the colour goes all the same.
        hands.Frames(BLOW);
        ScreenEffect picture = EffectMgr.Current!.screenEffect!;
        // The blur goes on over the grey and is then switched off. Ending it must bring back the
        // grey and not the plain picture.
        picture.EnableRadialBlur(0.4f, 1.8f, false);
        picture.DisableImageEffect();
        hands.Frames(SOON);
        Assert.Equal(ScreenEffectType.GrayScale, picture.CurType);
        StayAfterGettingUp("she walks on");
        // Nor where she was sent while she lay there, or went as a shade.
        foreach (bool isShade in (bool[])[false, true])
        {
            // Lying there she can't follow the click, while a shade walks. In both cases the goal
            // must be forgotten once she gets up.
            hands.Calm();
            Hands.Fall();
            hands.Until(() => Hands.State == State.DIE, "her fall");
            hands.Frames(SOON);
            if (isShade)
                hands.BecomeShade();
            Hands.Touch(Hands.Meadow);
            hands.Frames(SOON);
            // One line for both cases: the shade has to run, and who lies there must not.
            Assert.Equal(isShade, Hands.State == State.RUN);
            StayAfterGettingUp($"she goes where she was sent {(isShade ? "as a shade" : "as she lay there")}");
        }

        // But keys that are still held go on leading her.
        hands.Calm();
        // Here the key goes down while she is a shade and isn't pressed anew after she gets up, so
        // the running at the end can come only from its still being down.
        Hands.Fall();
        hands.Until(() => Hands.State == State.DIE, "her fall");
        hands.BecomeShade();
        Hands.Hold(Key.W);
        hands.Until(() => Hands.State == State.RUN, "her way as a shade");
        Hands.GetUp();
        hands.Frames(SOON);
        Assert.Equal(State.RUN, Hands.State);

        // She fights on while he writes.
        hands.Calm();
        // The fight is under way before the line to write in opens, so this is about going on, not
        // about beginning.
        Hands.Touch(hands.Far);
        hands.Until(() => Hands.State == State.RUN, "her way");
        hands.Tap(Key.Enter);
        // More than one blow above this count is waited for: a single one might have been on its
        // way already when he began to write.
        int blows = Hands.Blows;
        hands.Until(() => Hands.Blows > blows + 1, "her second blow");
        Assert.True(IsShown("valley/say"), "He doesn't write.");

        // Gets her up, waits until she stands and watches her for 60 frames. Her place is taken
        // only then, so that whatever moves her while she gets up isn't taken for walking; up to
        // 0.2 of drift is allowed.
        void StayAfterGettingUp(string fault)
        {
            Hands.GetUp();
            hands.Until(() => Hands.State == State.STAND, "her feet");
            Vector3 place = Hands.Hero.position;
            hands.Frames(THERE);
            Assert.True(Vector3.Distance(place, Hands.Hero.position) < 0.2f, $"She has got up, and {fault}.");
        }
    }

    /// <summary>Where frames are long, both may come in one.</summary>
    [Fact]
    public void Two_keys_in_one_frame_are_obeyed_one_after_the_other()
    {
        Hands hands = EnterAlone(DANCER);
        // A row holds the first key with its state, then the second key with its state. For D1 and
        // E she has to be in SKILL first and in COLLECT after it.
        foreach ((Key first, int then, Key second, int last) in (ReadOnlySpan<(Key, int, Key, int)>)[
            (Key.D1, State.SKILL, Key.E, State.COLLECT), (Key.Space, State.SPRINT, Key.D1, State.SKILL),
            (Key.D1, State.SKILL, Key.Space, State.SPRINT)])
        {
            hands.Calm();
            hands.SendAway();
            hands.Frames(SOON);
            // No frame is asked for between the two holds, so both keys are new in the same frame.
            // A wait between them would test something else.
            Hands.Hold(first);
            Hands.Hold(second);
            // The two waits follow one another, which checks the order too: the second state
            // counts only once the first has been seen.
            hands.Until(() => Hands.State == then, $"what {first} is for, before {second}");
            hands.Until(() => Hands.State == last, $"what {second} is for, after {first}");
            // Both go up again before the next row, which shares keys with this one; a key that is
            // still down would give no new press.
            Input.Simulate.Press(first, down: false);
            Input.Simulate.Press(second, down: false);
        }

        hands.Calm();
        hands.SendAway();
        // The same with a key that opens the line to write in. The flower was asked for first, so
        // writing must not swallow it.
        Hands.Hold(Key.E);
        hands.Tap(Key.Enter);
        Input.Simulate.Press(Key.E, down: false);
        hands.Until(() => Hands.State == State.COLLECT, "the flower, while he writes");
        Assert.True(IsShown("valley/say"), "He doesn't write.");
    }

    /// <summary>In one frame the client is asked to let her bend down, and the player wants something else before she does.</summary>
    [Fact]
    public void Who_mounts_as_she_bends_for_a_flower_rides()
    {
        Hands hands = EnterAlone(DANCER);
        // Tries 0 to 39 frames between the click on the flower and the key for the horse. The
        // clash depends on the exact frame in which the two meet, so a single delay could miss it.
        for (int frames = 0; frames < BLOW; frames++)
        {
            hands.Calm();
            // The blow comes first so that the flower has to wait for its end. The delays then
            // cover the time in the blow as well as the time around its end.
            hands.Tap(Key.D1);
            hands.Frames(1);
            Hands.Touch(hands.Flower);
            hands.Frames(frames);
            hands.Tap(Key.R);
            // The "or" belongs to the pattern and binds before the "&&": she stands or runs, and
            // in both cases rides.
            hands.Until(() => Hands.State is State.STAND or State.RUN && Hands.Data.isRide, $"her horse, {frames} frames later");
            hands.Frames(SOON);
            // Looked at again 8 frames later, because a late answer to the flower could still set
            // collectState on a rider.
            Assert.True(Hands.Data.isRide && !Hands.Data.coreProp.GetBoolProp(PropDefine.collectState), $"{frames} frames later");
        }
    }

    /// <summary>Where nobody is in reach or in the picture, she strikes the air, and reads nothing of whom she can't see.</summary>
    [Fact]
    public void The_first_skill_is_for_whom_the_player_has_just_chosen_or_else_for_whoever_stands_there()
    {
        Hands hands = EnterAlone(DANCER);
        (string Choice, int Later, long Struck)[] cases = [($"entities.all[{hands.Far}]", 5, hands.Far),
            ($"entities.all[{hands.Far}]", LONG_AGO, hands.Near), ("nil", 5, hands.Near)];
        // The far ram is meant 5 frames after it was chosen. After 160 frames the same choice has
        // lapsed and the near one is struck, as it is when nobody was chosen at all.
        foreach ((string choice, int later, long struck) in cases)
        {
            hands.Calm();
            Hands.Run($"local entities = require('entities') require('play.target').choose({choice})");
            hands.Frames(later);
            hands.Tap(Key.D1);
            hands.Frames(1);
            // Asks the task whom it is after one frame from the press, before a run to the foe or
            // a blow can change anything.
            Hands.Run($"assert(require('play.task').getFoe().id == {struck}, 'not {choice}')");
        }

        hands.Calm();
        foreach (long ram in (long[])[hands.Near, hands.Far])
            GlobalContext.sceneManager.GetObjectById<MonsterEntity>(ram)!.UpdateToPoint(Hands.Home - new Vector3(0, 0, 16));
        // With the view at 0, both rams are 16 behind the place where she starts. The wait that
        // follows lets earlier choices lapse, which would otherwise lead her to one of them.
        Hands.Look(0);
        hands.Frames(LONG_AGO);
        // The blow must come and the refusals must stay as they were: on foot a strike at nobody
        // is allowed, while a rider gets a sign for it, as a later test shows.
        int refusals = Hands.Refusals, blows = Hands.Blows;
        hands.Tap(Key.D1);
        hands.Until(() => Hands.Blows > blows, "her blow");
        Assert.Equal(refusals, Hands.Refusals);
    }

    /// <summary>The arrow keys turn her as letters do.</summary>
    [Fact]
    public void Who_aims_himself_strikes_where_the_hero_looks_and_runs_to_nobody()
    {
        Hands hands = EnterAlone(DANCER);
        // With this setting at 0 she isn't turned or led to foes. It is set through Lua as the
        // game's own settings are, before anything is pressed.
        Hands.Run("require('settings').set('lock', 0)");
        hands.Calm();
        Hands.Look(0);
        hands.Frames(BLOW);
        // The near ram stands the other way.
        Hands.Hold(Key.Down);
        // Long enough for her to turn round and take some steps. Her place is therefore noted
        // after she has stopped, not before.
        hands.Frames(SOON);
        Input.Simulate.Press(Key.Down, down: false);
        hands.Until(() => Hands.State == State.STAND, "her stop");
        Vector3 place = Hands.Hero.position;
        // A forward Z below -0.95 keeps her within about 18 degrees of where the key turned her.
        // The blow itself may carry her a little, hence up to 1.5 from her place, which is less
        // than a run to a foe.
        foreach (Key key in (Key[])[Key.D1, Key.D2])
        {
            // Counted anew for the second key, so that the blow of the first can't pass for it.
            int blows = Hands.Blows;
            hands.Tap(key);
            hands.Until(() => Hands.Blows > blows, $"her blow by {key}");
            hands.Until(() => Hands.State == State.STAND, "its end");
            Assert.True(Hands.Hero.forward.Z < -0.95f, $"She turns to {Hands.Hero.forward} by {key}.");
            Assert.True(Vector3.Distance(place, Hands.Hero.position) < 1.5f, $"She runs off by {key}.");
        }
    }

    /// <summary>She runs round a bend, but there is no time for that when she is about to be struck.</summary>
    [Fact]
    public void Who_turns_about_and_rolls_at_once_rolls_where_the_keys_point()
    {
        Hands hands = EnterAlone(DANCER);
        hands.Calm();
        Hands.Look(0);
        hands.Frames(BLOW);
        // She has to be running one way first. From a standstill there would be no bend to run,
        // and the roll would go the right way without proving anything.
        Hands.Hold(Key.W);
        hands.Frames(SOON);
        Hands.Release();
        Hands.Hold(Key.S);
        // Measured from where the keys change. No frame is asked for between letting go, the new
        // key and the roll, so she has had no time to turn by running.
        Vector3 place = Hands.Hero.position;
        hands.Tap(Key.Space);
        hands.Frames(SOON);
        // Only the direction counts, not how far she gets. If she didn't move at all, the check
        // fails too, for neither zero nor NaN is below -0.95.
        Vector3 way = Vector3.Normalize(Hands.Hero.position - place);
        Assert.True(way.Z < -0.95f, $"She rolls to {way}.");
    }

    /// <summary>Not to strike the air: he would lose it for nothing.</summary>
    [Fact]
    public void A_rider_gets_off_only_to_strike_somebody()
    {
        Hands hands = EnterAlone(DANCER);
        // Standing and led by a key are tried apart, since a rider on the move takes another path
        // to the same refusal.
        foreach (bool isLed in (bool[])[false, true])
        {
            hands.Calm();
            hands.SendAway();
            hands.Mount();
            if (isLed)
                Hands.Hold(Key.W);
            // Long enough that no foe chosen earlier is still meant, which would give her somebody
            // to get off for.
            hands.Frames(LONG_AGO);
            int refusals = Hands.Refusals;
            hands.Tap(Key.D1);
            hands.Frames(SOON);
            // Compared as a pair, so that a failure shows both at once: she still rides, and
            // exactly one sign was given.
            Assert.Equal((true, refusals + 1), (Hands.Data.isRide, Hands.Refusals));
        }
        // She still rides from the last pass, as nothing has calmed her since. With a ram 2 in
        // front of her the same key now has to get her off and strike.
        Hands.Release();
        GlobalContext.sceneManager.GetObjectById<MonsterEntity>(hands.Near)!.UpdateToPoint(Hands.Hero.position + new Vector3(0, 0, 2));
        hands.Frames(SOON);
        hands.Tap(Key.D1);
        hands.Until(() => !Hands.Data.isRide && Hands.State == State.SKILL, "her blow");
    }

    /// <summary>A beast is longer than what the client takes for it, and walks on while he aims.</summary>
    [Fact]
    public void A_click_that_hardly_misses_a_ram_means_it_and_a_button_that_stays_down_leads_her_on()
    {
        // How far beside the ram's middle the click goes, in the units of the world. It is
        // measured along the camera's right, so it is sideways on the screen wherever the camera
        // stands.
        const float BESIDE = 0.8f;
        Hands hands = EnterAlone(DANCER);
        hands.Calm();
        // Nothing else stands before it.
        Hands.Run("""
            local entities = require("entities")
            for id, entity in pairs(entities.all) do
                if entity.kind == entities.DOODAD or entity.kind == entities.PLANT then Kestrun.KxLuaWrapper.RemoveEntity(id) end
            end
            """);
        Hands.Look(0);
        hands.Frames(BLOW);
        Vector3 ram = GlobalContext.sceneManager.GetObjectById<MonsterEntity>(hands.Far)!.position;
        // Raised by 0.6, because the ram's position is at its feet and a click there would be on
        // the ground.
        Click(See(ram + 0.6f * Vector3.UnitY + BESIDE * Camera.Main!.Transform.Right));
        hands.Until(() => Hands.State == State.SKILL, "her blow");

        // The second half needs bare ground: with a foe below the pointer, the button would mean
        // the foe and not a way.
        hands.Calm();
        hands.SendAway();
        Hands.Look(0);
        hands.Frames(BLOW);
        // The pointer is placed before the button goes down, or the press would count for wherever
        // it was left by the click on the ram.
        Input.Simulate.Mouse(See(Hands.Home + new Vector3(0, 0, 5)));
        Input.Simulate.Button(0, true);
        hands.Until(() => Hands.State == State.RUN, "her way");
        Vector3 aim = Hands.Home + new Vector3(3, 0, 3);
        for (int frame = 0; frame < THERE; frame++)
        {
            // The camera moves with her, so the same spot on the ground is elsewhere on the screen
            // a frame later. The pointer has to be worked out anew each time to keep aiming at one
            // place.
            Input.Simulate.Mouse(See(aim));
            hands.Frames(1);
        }
        Input.Simulate.Button(0, false);
        hands.Until(() => Hands.State == State.STAND, "its end");
        // She has to end at the second aim and not at the spot first pressed, which is about 3.6
        // away from it. That shows that the held button led her on.
        Assert.True(Vector3.Distance(aim, Hands.Hero.position) < 1, $"She is at {Hands.Hero.position}, not at {aim}.");

        static Vector2 See(Vector3 place) => Camera.Main!.WorldToScreen(place).AsVector2();
    }

    /// <summary>Each click is worth two blows, as one leads on to the next. Then she stands there until he wants more.</summary>
    [Fact]
    public void Who_clicks_again_where_the_ram_just_was_fights_on_and_who_clicks_elsewhere_walks()
    {
        Hands hands = EnterAlone(DANCER);
        hands.Calm();
        // One click and a long wait: she fights, stops and stands. This sets the state from which
        // the blows are counted below.
        Hands.Touch(hands.Near);
        hands.Frames(LONG_AGO);
        int blows = Hands.Blows;
        Assert.Equal(State.STAND, Hands.State);

        // The spot straight ahead of her where the second click will go. The ram is moved 2.5
        // aside from it and 1 further on, so that the click itself hits nothing but ground.
        Vector3 place = Hands.Hero.position + 1.7f * Vector3.UnitZ;
        Hands.Touch(hands.Near);
        hands.Frames(SOON);
        GlobalContext.sceneManager.GetObjectById<MonsterEntity>(hands.Near)!.UpdateToPoint(place + new Vector3(2.5f, 0, 1));
        // Without isAgain this would be a plain click on the ground and would send her walking, as
        // the one on the meadow below does.
        Hands.Touch(place, isAgain: true);
        // The first click gives two blows, so a third one can come only from the second click
        // having been taken for the ram.
        hands.Until(() => Hands.Blows > blows + 2, "her third blow, where the ram is by now");

        Hands.Touch(Hands.Meadow);
        hands.Until(() => Vector3.Distance(Hands.Hero.position, Hands.Meadow) < 0.5f, "her way out of the fight");
    }

    /// <summary>Flowers, stones and people wait until the fight is over.</summary>
    [Fact]
    public void Who_wants_to_take_something_in_the_midst_of_a_fight_strikes()
    {
        Hands hands = EnterAlone(DANCER);
        // First with the fight still on, then with its task stopped. The key has to mean the foe
        // in both, since a fight isn't over just because she pauses.
        foreach (bool isLed in (bool[])[false, true])
        {
            hands.Calm();
            hands.Tap(Key.D1);
            int blows = Hands.Blows;
            hands.Frames(BLOW);
            Assert.True(Hands.Blows > blows);
            if (isLed)
                Hands.Run("require('play.task').stop()");
            // When the task wasn't stopped, the condition is true at once and nothing is waited
            // for. Otherwise the last blow has to end first, so that it can't be counted among the
            // next ones.
            hands.Until(() => Hands.State == State.STAND || !isLed, "the blow's end");
            blows = Hands.Blows;
            hands.Tap(Key.E);
            // Two more blows, as one might still be the rest of the strike before.
            hands.Until(() => Hands.Blows > blows + 1, "her next blows");
        }
        // Also before the first one has landed.
        hands.Calm();
        hands.Tap(Key.D2);
        hands.Until(() => Hands.State == State.SKILL, "her turn");
        int turn = Hands.Blows;
        hands.Tap(Key.E);
        hands.Until(() => Hands.Blows > turn, "her next blow");
        hands.Calm();
        // Now the fight is stopped and time has passed as well. The same key then means the
        // flower, which shows that the strikes above came from the fight and not from a flower out
        // of reach.
        Hands.Run("require('play.task').stop()");
        hands.Frames(LONG_AGO);
        hands.Tap(Key.E);
        hands.Until(() => Hands.State == State.COLLECT, "the flower");

        // Nor does she talk on while she is struck.
        hands.Calm();
        Hands.Touch(hands.Trader);
        hands.Until(() => IsShown("talk"), "his greeting");
        // The text object is kept and read again later: the answer shows itself only by its words
        // changing in the same window.
        Text words = SceneObject.Find("Windows/talk/panel/text")!.GetComponent<Text>()!;
        string greeting = words.Value;
        hands.Tap(Key.E);
        hands.Until(() => words.Value != greeting, "his answer");
        // Raises the event for a blow by the ram on her instead of waiting for a real one, so that
        // the talk has to end for that reason and at that moment.
        Hands.Run($"local events = require('events') events.raise(events.DAMAGE, {hands.Near}, require('entities').heroId, 5, 2)");
        hands.Until(() => !IsShown("talk"), "its end");
    }

    /// <summary>Who chooses nobody is led to foes, and to the one whom a friend fights.</summary>
    [Fact]
    public void Foes_are_found_with_friends_and_far_away_and_let_go_again()
    {
        Hands hands = EnterAlone(DANCER);
        // The friend is there from the start but fights nobody yet. Only the event further down
        // makes a foe of his count.
        long friend = hands.Bring(EntityType.Player, 1, new(-2.5f, 0, 2));
        const string AIM = "require('play.target').get()", LEADS = "require('play.target').findFarFoe()";
        Assert.True(Hands.IsSo($"{LEADS} == nil"));
        hands.Tap(Key.Tab);
        Assert.True(Hands.IsSo($"{AIM} ~= nil"));
        // Whom the key chose is still meant after 160 frames and let go by 320. The two waits fix
        // the time from both sides without naming the exact frame.
        hands.Frames(LONG_AGO);
        Assert.True(Hands.IsSo($"{AIM} ~= nil"));
        hands.Frames(LONG_AGO);
        Assert.True(Hands.IsSo($"{AIM} == nil"));

        // Up the cliff there is nobody else.
        Hands.Hero.UpdateToPoint(new(20, 3.6f, -2));
        hands.Frames(SOON);
        // Where she began, the answer was nil, as there were foes near her. Away from them all,
        // the search has to reach further.
        Assert.True(Hands.IsSo($"{LEADS} ~= nil"));

        foreach (bool isShared in (ReadOnlySpan<bool>)[false, true])
        {
            hands.Calm();
            // The near ram is put almost straight ahead, which makes it the plain choice. The
            // friend's foe must win in spite of that, or the second pass would prove nothing.
            GlobalContext.sceneManager.GetObjectById<MonsterEntity>(hands.Near)!.UpdateToPoint(Hands.Home + new Vector3(0.3f, 0, 4));
            hands.Frames(SOON);
            if (isShared)
                Hands.Run($"local events = require('events') events.raise(events.DAMAGE, {friend}, {hands.Far}, 5, 2)");
            hands.Tap(Key.D1);
            // Asked right after the press, so it is the choice that is checked and not what the
            // fight makes of it.
            Assert.True(Hands.IsSo($"{AIM}.id == {(isShared ? hands.Far : hands.Near)}"));
        }
    }

    /// <summary>The player may not have seen yet that it is over. Once he has, he means the next one.</summary>
    [Fact]
    public void Who_strikes_on_after_a_fight_takes_what_lies_at_his_feet_and_runs_to_nobody()
    {
        const int HORN = 12;
        Hands hands = EnterAlone(DANCER);
        // Also who has pressed for one more blow, before which the ram falls.
        foreach ((Key key, bool isEarly) in (ReadOnlySpan<(Key, bool)>)[(Key.D1, false), (Key.E, false), (Key.D1, true), (Key.E, true)])
        {
            hands.Calm();
            // The rams that belong to the place are put 6 aside: too far to be struck in passing,
            // yet there to run to by mistake, which is the fault looked for.
            foreach (long other in (long[])[hands.Near, hands.Far])
                GlobalContext.sceneManager.GetObjectById<MonsterEntity>(other)!.UpdateToPoint(Hands.Home - new Vector3(6, 0, 0));
            long foe = hands.Bring(EntityType.Monster, Hands.MOSSRAM, new(0.8f, 0, 1.5f));
            Hands.Touch(foe);
            int blows = Hands.Blows;
            // Two blows, so that the fight is well under way when the foe falls.
            hands.Until(() => Hands.Blows > blows + 1, "her second blow");
            if (isEarly)
                hands.Tap(key);
            // Sets the life to nothing straight away, so the test knows when the foe falls and the
            // early press is sure to come before it.
            GlobalContext.sceneManager.GetEntityData(foe)!.coreProp.SetProp(PropDefine.hp, 0L);
            long thing = hands.Bring(EntityType.Drop, HORN, new(-1, 0, 1));
            // The late press has to come after the blow has ended. During it the press would wait,
            // and that is the early case again.
            hands.Until(() => !Hands.IsHeld, "the blow's end");
            if (!isEarly)
                hands.Tap(key);
            hands.Until(() => Hands.State == State.COLLECT, $"what lies there, by {key}");
            Vector3 place = Hands.Hero.position;
            // Both are needed: the thing is gone from the scene, and she has got up from taking
            // it. A press before that would find her still bent down.
            hands.Until(() => GlobalContext.sceneManager.GetEntityData(thing) is null && Hands.State == State.STAND, "it");
            // One press more with nothing left to take. So soon after the fight it must not send
            // her to the rams.
            hands.Tap(key);
            hands.Frames(SOON);
            Assert.True(Vector3.Distance(place, Hands.Hero.position) < 0.5f, $"She runs off by {key}.");
        }
        // Once enough time has passed, the same key is a new wish, and running to the next foe is
        // right.
        hands.Frames(LONG_AGO);
        hands.Tap(Key.D1);
        hands.Until(() => Hands.State == State.RUN, "her way to the next one");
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

    /// <summary>
    /// Runs the table of meetings without letting her act on them: what she would do is caught in
    /// Lua and compared by name.
    /// </summary>
    [Fact]
    public void E_means_whom_the_player_means()
    {
        Hands hands = EnterAlone(DANCER);
        // The functions that would lead her somewhere or refuse are replaced by ones that write
        // whom they were called for into the global "meant". Two others answer from the globals
        // isOver and hasNews, which Meet sets for its case. The choice itself runs as it does in
        // the game.
        Hands.Run("""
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
        // The spread runs the whole table before anything is asserted, so the message lists the
        // wrong meetings together. A null, when nothing was called at all, is shown as "nothing".
        string[] wrong = [.. mMeetings.Select(meeting => (meeting, Found: Meet(hands, meeting)))
            .Where(tried => tried.Found != tried.meeting.Meant).Select(tried => $"{tried.Found ?? "nothing"} in {tried.meeting}")];
        Assert.True(wrong.Length == 0, string.Join('\n', wrong));
    }

    /// <returns>Who or what was meant.</returns>
    private static string? Meet(Hands hands, Meeting meeting)
    {
        // The direction "ahead" has a length of about 1 and an angle of about 46 degrees, which is
        // why the view below is at 46 or, turned about, at 226. Distances from the table can so be
        // multiplied with it directly.
        Vector3 meadow = new(0, 0, 6), gate = new(-20.6f, 0.5f, -3.1f), ahead = new(0.72f, 0, 0.69f);
        (string Kind, float Away)[] all = [.. meeting.There.Split(", ").Select(one => one.Split(' '))
            .Select(one => (one[0], float.Parse(one[1], System.Globalization.CultureInfo.InvariantCulture)))];
        // The gate belongs to the scene and can't be moved, so she is put at the wanted distance
        // from it. For "gate 4" this is about (-17.7, 0.5, -0.3). Without a gate she stands on the
        // meadow.
        Vector3 place = all.Where(one => one.Kind == "gate").Select(one => gate + ahead * one.Away).FirstOrDefault(meadow);
        Hands.Hero.UpdateToPoint(place);
        hands.Frames(SOON);
        Hands.Run("clear()");
        // She stands off the gate along "ahead", so 226 looks back at it and 46 looks away from
        // it.
        Hands.Look(meeting.IsAway ? 46 : 226);
        // Her life decides whether she has need of a flower or of the thing called horn, so it is
        // set for every case, also to undo the case before.
        Hands.Data.coreProp.SetProp(PropDefine.hp, meeting.IsWell ? Hands.Data.coreProp.GetLongProp(PropDefine.hpMax) : 1000L);
        // Ids by kind, so a kind may stand only once in a meeting: a second one would take the
        // place of the first, which would then be neither recognised nor removed.
        Dictionary<string, long> there = [];
        foreach ((string kind, float away) in all.Where(one => one.Kind != "gate"))
        {
            // Beside one another, and beside the gate.
            float turn = place == meadow ? there.Count * 0.7f : 1.2f;
            // On the meadow the first stands straight ahead, the second 0.7 radians or about 40
            // degrees to the side, the third about 80. Nobody hides another that way. Beside the
            // gate it is 1.2 radians, about 69 degrees.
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
            // She looks against "ahead", so a negative distance is before her and a positive one
            // at her back.
            Vector3 spot = place + side * (meeting.IsBehind ? away : -away);
            there[kind] = KxLuaWrapper.CreateEntity(type, row, spot.X, spot.Y, spot.Z);
            // The entity gets some frames to come into being before its properties are changed.
            // "Fallen" and "seat" are made as the same player and differ only by what is set next.
            hands.Frames(SOON);
            if (kind == "fallen")
                Hands.Run($"Kestrun.KxLuaWrapper.UpdateEntityProp({there[kind]}, 'hp', 0)");
            if (kind == "seat")
                Hands.Run($"Kestrun.KxLuaWrapper.UpdateEntityProp({there[kind]}, 'rideId', 1)");
        }
        Hands.Data.coreProp.SetProp(PropDefine.rideId, meeting.IsRiding ? 1 : 0);
        // Clears what the case before has left in "meant". Otherwise a press that calls nothing
        // would pass with the old answer.
        Hands.Run($"meant, isOver, hasNews = nil, {(meeting.IsOver ? "true" : "false")}, {(meeting.HasNews ? "true" : "false")}");
        // Until the label tells of it.
        hands.Frames(2 * SOON);
        // Mostly E, but a strike key where the meeting says so, since after a fight these take
        // things up as well.
        hands.Tap(meeting.Key);
        using Lua.LuaTable globals = GlobalContext.luaManager.Machine!.GetGlobals();
        var meant = (string?)globals["meant"];
        // Turns an id back into the kind it was made for. Words like "gate" or "nobody" match no
        // id and come back as they are, and null stays null.
        string? found = there.Where(one => $"{one.Value}" == meant).Select(one => one.Key).FirstOrDefault(meant!);
        foreach (long being in there.Values)
            GlobalContext.sceneManager.RemoveEntity(being);
        return found;
    }

    /// <summary>
    /// "There" is read as kind and distance, parted by a space, with a comma and a space between
    /// pairs, and a point for decimals whatever the machine's language. "Meant" is one of those
    /// kinds, or "nobody" or "needless".
    /// </summary>
    private sealed record Meeting(
        string There, string Meant, bool IsAway = false, bool IsWell = false, bool IsOver = false, bool IsBehind = false,
        bool IsRiding = false, bool HasNews = false, Key Key = Key.E);

    /// <summary>
    /// What may be meant depends on the picture too, so it has to be worked out again when the
    /// camera alone has changed.
    /// </summary>
    [Fact]
    public void Who_comes_into_the_picture_is_meant_though_nobody_has_moved()
    {
        const string MEANS_HIM = "require('play.prompt').getAction() == 'talk'";
        Hands hands = EnterAlone(DANCER);
        hands.Calm();
        GlobalContext.sceneManager.RemoveEntity(hands.Stone);
        // Nor does her life change.
        Hands.Data.coreProp.SetProp(PropDefine.hp, Hands.Data.coreProp.GetLongProp(PropDefine.hpMax));
        // She has the trader at her back.
        Vector3 way = Hands.Home - GlobalContext.sceneManager.GetEntityData(hands.Trader)!.coreData.position;
        // The way leads from the trader to her, so she looks along it with him behind. Were he at
        // +Z of her, it would be (0, -1) and the angle 180.
        Hands.Look((int)float.RadiansToDegrees(MathF.Atan2(way.X, way.Z)));
        hands.Frames(THERE);
        // Checked before the camera moves, or the wait below could be fulfilled by something that
        // was so from the start.
        Assert.False(Hands.IsSo(MEANS_HIM));
        Hands.Run("require('play.camera').zoom(-5)");
        hands.Until(() => Hands.IsSo(MEANS_HIM), "the word above him");
    }

    /// <summary>
    /// Puts her 0.4 of the way from the stone to the trader. The stone is then the nearer of the
    /// two, and still the key has to mean him.
    /// </summary>
    [Fact]
    public void Who_stands_between_a_stone_and_the_trader_means_him()
    {
        Hands hands = EnterAlone(DANCER);
        hands.Calm();
        Vector3 stone = GlobalContext.sceneManager.GetEntityData(hands.Stone)!.coreData.position;
        Hands.Hero.UpdateToPoint(Vector3.Lerp(stone, GlobalContext.sceneManager.GetEntityData(hands.Trader)!.coreData.position, 0.4f));
        hands.Frames(SOON);
        hands.Tap(Key.E);
        hands.Until(() => IsShown("talk"), "his greeting");
    }

    /// <summary>It hangs before the ground, which a click would otherwise go to.</summary>
    [Fact]
    public void Who_clicks_a_name_means_whoever_has_it()
    {
        Hands hands = EnterAlone(DANCER);
        // A row has whose name is clicked, words for the message and what proves it. A peaceful
        // owner leads to talk and a foe to a blow, by the same click.
        foreach ((long owner, string deed, Func<bool> isDone) in ((long, string, Func<bool>)[])
            [(hands.Trader, "her talk", () => IsShown("talk")), (hands.Far, "her blow", () => Hands.State == State.SKILL)])
        {
            hands.Calm();
            Vector3 way = GlobalContext.sceneManager.GetEntityData(owner)!.coreData.position - Hands.Home;
            // Turns the view to the owner, since a name outside the picture has no place on the
            // screen to click.
            Hands.Look((int)(MathF.Atan2(way.X, way.Z) * 180 / MathF.PI));
            hands.Frames(BLOW);
            Click(FindName(owner));
            hands.Until(isDone, deed);
        }
    }

    /// <summary>Where it is on the screen.</summary>
    private static Vector2 FindName(long owner)
    {
        // The name is drawn by a camera of its own, so its place has to be asked of that one and
        // not of the main camera. The result is a share of the screen: 0.5 of a width of 1280 is
        // 640.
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
        // The number is how much nearer than the trader the ram is put: 3 places it before him as
        // seen from where she starts, and -4 places it 4 behind him.
        Hands hands = EnterAlone(DANCER);
        SceneManager scene = GlobalContext.sceneManager;
        Vector3 trader = scene.GetEntityData(hands.Trader)!.coreData.position, way = trader - Hands.Home;
        Hands.Look((int)(MathF.Atan2(way.X, way.Z) * 180 / MathF.PI));
        hands.Frames(BLOW);
        // Found before the ram is moved, so that the click goes to the spot of the name whatever
        // stands there later.
        Vector2 name = FindName(hands.Trader);
        var ram = scene.GetObjectById<MonsterEntity>(hands.Far)!;
        ram.UpdateToPoint(trader - nearer * Vector3.Normalize(way));
        hands.Frames(BLOW);
        // It is huge, and seen behind his name.
        CapsuleCollider body = ram.transform!.GetComponent<CapsuleCollider>()!;
        (body.Height, body.Radius, body.Center) = (20, 1, Vector3.Zero);
        Click(name);
        // Waits for either outcome and then asks which it was. Waiting for the right one alone
        // would tell less when the wrong one comes.
        hands.Until(() => IsShown("talk") || Hands.State == State.SKILL, "what he meant");
        Assert.Equal(isName, IsShown("talk"));
    }

    /// <summary>Whether the talk would begin while he writes, or has just begun.</summary>
    [Fact]
    public void Who_clicks_somebody_and_writes_at_once_answers_him_nothing()
    {
        Hands hands = EnterAlone(DANCER);
        // The delays lie closest from 10 to 20 frames, so that some presses come just before the
        // talk opens and some just after.
        foreach (int later in (int[])[0, 5, 10, 12, 14, 16, 18, 20, 25, 30])
        {
            hands.Calm();
            Hands.Touch(hands.Trader);
            hands.Frames(later);
            hands.Tap(Key.Enter);
            for (int letter = 0; letter < THERE; letter++)
            {
                // A letter arrives in two ways, as text and as a key. The text has to be written,
                // and the key, which answers in a talk, must do nothing.
                Input.Simulate.Type("e");
                hands.Tap(Key.E);
                // What has just opened takes a moment to fade.
                Assert.True(IsShown("valley/say") && (letter < SOON || !IsShown("talk")), $"He talks, {later} and {letter} frames later.");
            }
            hands.Tap(Key.Enter);
            // All 60 letters have to be in what was sent. Fewer would mean that some went
            // elsewhere.
            hands.Until(() => Messages.EndsWith(new string('e', THERE)), "his words");
        }
    }

    /// <summary>
    /// Leaves for another scene with a line begun but not sent. The line to write in must be closed
    /// there, yet keep its words.
    /// </summary>
    [Fact]
    public void What_he_writes_as_he_goes_elsewhere_waits_for_him_there()
    {
        const string WORDS = "Wait for me!";
        Hands hands = EnterAlone(DANCER);
        hands.Tap(Key.Enter);
        hands.Frames(1);
        Input.Simulate.Type(WORDS);
        hands.Frames(1);
        KxLuaHelper.DoSchemeChangeScene(HOLLOW, 0, 0, 0, 0);
        UntilThere(HOLLOW);
        Until(() => IsShown("valley"), "the hollow");
        Step(THERE);
        Assert.False(IsShown("valley/say"));
        // The first Enter opens the line and the second sends it. Nothing is typed in between, so
        // the words can only be those from before.
        hands.Tap(Key.Enter);
        hands.Frames(1);
        hands.Tap(Key.Enter);
        hands.Until(() => Messages.EndsWith(WORDS), "his words");
    }

    /// <summary>Neither there, nor once it is seen; but for keys that still lead her.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void What_the_player_presses_before_he_sees_a_place_does_nothing_there(bool isLed)
    {
        Key[] keys = [Key.E, Key.R, Key.Space, Key.D1, Key.D2, Key.D3, Key.D4, Key.D7, Key.Tab, Key.Enter, Key.Escape];
        Hands hands = EnterAlone(ARCHER);
        int blows = Hands.Blows, refusals = Hands.Refusals;
        KxLuaHelper.DoSchemeChangeScene(HOLLOW, 0, 0, 0, 0);
        UntilThere(HOLLOW);
        Until(() => IsShown("valley"), "the hollow");
        // The listener sets a global once the place is shown, which ends the loop below. It is set
        // up before the first press, so that the moment can't be missed.
        Hands.Run("require('events').listen(require('events').SCENE_SHOWN, function() isOpen = true end)");
        Vector3 place = Hands.Hero.position;
        if (isLed)
            Hands.Hold(Key.W);
        int pressed = 0;
        // The keys are gone through in turn, and for every one the press comes by Lua, by a click
        // on the ground and by the keyboard. She has to stand still even when W is held.
        while (!Hands.IsSo("isOpen"))
        {
            // Keys, the buttons that fingers have for them, and the ground.
            Key key = keys[pressed++ % keys.Length];
            Hands.Run($"require('play.controls').pressKey({(int)key})");
            Hands.Touch(place + new Vector3(3, 0, 0));
            hands.Tap(key);
            Assert.True(Hands.State == State.STAND, $"She {State.GetStateName(Hands.State)}s after {key}.");
        }
        // Makes sure that each of the 11 keys has had its turn. If the place were shown too soon,
        // the loop would have proved little.
        Assert.True(pressed > keys.Length);
        hands.Frames(SOON);
        // Presses must not have been kept for later either: 8 frames after the place is shown,
        // blows, refusals and rolls are as before, and only a key still held has set her running.
        Assert.Equal((isLed ? State.RUN : State.STAND, blows, refusals, 0), (Hands.State, Hands.Blows, Hands.Refusals, hands.Rolls));
        hands.Frames(THERE);
        Assert.Equal(isLed, Vector3.Distance(Hands.Hero.position, place) > 1);
        Assert.False(IsShown("menu") || IsShown("valley/say"));
    }

    /// <summary>The long run of them is "benchmarks -- stories 300 1".</summary>
    [Fact]
    public void Whatever_came_before_she_walks_rolls_and_strikes()
    {
        Hands hands = EnterAlone(ARCHER);
        for (int seed = 1; seed <= STORIES; seed++)
        {
            // The seed is the number of the tale and nothing else varies between them, while one
            // Hands serves them in turn. The message prints the tale, so that a failure tells what
            // led to it.
            var tale = new Tale(hands, seed);
            string? fault = tale.Tell();
            Assert.True(fault is null, $"At the end she {fault}. {tale}");
        }
    }

    /// <returns>Null when all is well.</returns>
    private static string? Try(Hands hands, Activity activity, Wish wish)
    {
        // Plays one pair: brings her into the activity, presses, and watches frame by frame for a
        // sign, for success or for the time to run out. What it returns goes into the sentence
        // that the caller builds.
        hands.Calm();
        // A fight may have turned the view so that a ram stands before the place where she is to go.
        Hands.Look(180);
        activity.Begin(hands);
        hands.Until(() => Hands.State == activity.State, $"who {activity.Name}");
        hands.Frames(activity.Later);
        // Has to be taken after the activity has begun and before the press. Earlier, the
        // activity's own blows would count as success; later, a prompt answer would be missed.
        var then = new Moment(hands);
        wish.Press(hands);
        // She goes on to whom she has in view.
        int frames = activity.Name == HUNTS ? THERE : wish.Frames;
        // A stun may end a little earlier than by itself.
        const int HELD = 5;
        // An activity without an entry refuses nothing, so the wish has to be fulfilled there.
        bool isRefused = mRefused.TryGetValue(activity.Name, out Func<string, bool>? refuses) && refuses(wish.Name);
        for (int frame = 0, free = 0; frame < LONGEST; frame++)
        {
            // The sign is looked for before success, and both before the limits, so that what
            // comes in the last frame allowed still counts.
            if (Hands.Refusals > then.Refusals)
                return isRefused ? null : "it is refused";
            if (wish.Shows(then))
                return isRefused ? "it happens" : null;
            // The "&&" binds before the "||". A wish that begins from standing also has to wait
            // for a blow or a stagger, so those frames are not charged to it.
            bool isHeld = Hands.IsHeld || wish.IsStanding && Hands.State is State.SKILL or State.RIGIDITY;
            // Counts only frames in which nothing holds her: with a limit of 8, the ninth free
            // look fails, after 8 frames have passed. Where a refusal is due, the first look
            // decides, since the sign has to be there at once.
            if (!isHeld && ++free > frames || isRefused)
                return isRefused ? "there is no sign" : "it doesn't come";
            hands.Frames(1);
            // Comes after six frames, as the count starts at 0 and the frame has already been
            // played.
            if (frame == HELD)
                Hands.Free();
        }
        // Reached when she was held for so much of the time that her free frames never used up the
        // wish's own limit.
        return "it doesn't come at all";
    }

    /// <summary>
    /// Leaves the key down on purpose: she has to be led still when the wish is pressed.
    /// </summary>
    private static void Ride(Hands hands)
    {
        hands.Mount();
        // By the rams.
        Hands.Look(0);
        Hands.Hold(Key.W);
    }

    /// <summary>
    /// The frames between give the ram's coat time to take effect. Without them the key would still
    /// mean her own strike and not the charge.
    /// </summary>
    private static void Charge(Hands hands)
    {
        Hands.Bless(Hands.RAM_COAT);
        hands.Frames(3);
        hands.Tap(Key.D1);
    }

    /// <summary>What she is about, and how it begins.</summary>
    /// <param name="State">In which she is then.</param>
    /// <param name="Later">So many frames later the player presses something else.</param>
    private sealed record Activity(string Name, int State, Action<Hands> Begin, int Later = 3);

    /// <summary>What the player wants, and how one sees that he gets it.</summary>
    /// <param name="Frames">Within which she obeys.</param>
    /// <param name="IsStanding">It begins only when a blow is over, also one that may be left before.</param>
    private sealed record Wish(string Name, Action<Hands> Press, Func<Moment, bool> Shows, int Frames = SOON, bool IsStanding = false);

    /// <summary>How things stand as he presses.</summary>
    private sealed class Moment(Hands hands)
    {
        /// <summary>
        /// The counts are taken when the object is made, while HasRolled and HasStruck read the
        /// present ones whenever they are asked. A Moment made too late therefore finds no
        /// difference.
        /// </summary>
        private readonly int mBlows = Hands.Blows;
        private readonly int mRolls = hands.Rolls;

        public int Refusals { get; } = Hands.Refusals;
        public int Blessings { get; } = Hands.Blessings;
        public Vector3 Place { get; } = Hands.Hero.position;
        public bool Rides { get; } = Hands.Data.isRide;
        public bool Sits { get; } = Hands.State == State.MEDITATION;

        /// <summary>
        /// The count has to have grown, as a state alone could be left over from a roll that was on
        /// when he pressed.
        /// </summary>
        public bool HasRolled => hands.Rolls > mRolls;

        /// <param name="skills">One of them; none for any.</param>
        public bool HasStruck(params int[] skills) => Hands.Blows > mBlows && (skills.Length == 0 || skills.Contains(Hands.Skill));
    }
}
