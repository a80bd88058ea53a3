using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Effect;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>
/// Keys and clicks of the player. Each takes effect at once, or as soon as the hero's present action can end, or is refused with a sound.
/// The tests try them while the hero does everything that it can do.
/// </summary>
public sealed partial class InputJourney : GameJourney
{
    private const int DANCER = 1, ARCHER = 2;
    // Frames.
    /// <summary>The time within which a free hero must obey.</summary>
    private const int REACTION_TIME = 8;
    /// <summary>The time within which the hero gets to something near.</summary>
    private const int WALK_TIME = 60;
    /// <summary>The length of an attack, and of the start of the next action.</summary>
    private const int ATTACK_TIME = 40;
    /// <summary>The time after which the camera has turned.</summary>
    private const int CAMERA_TIME = 40;
    /// <summary>After this time, the player's last choice of a target doesn't count any more.</summary>
    private const int CHOICE_TIME = 160;
    /// <summary>The longest time for which the hero can't obey.</summary>
    private const int MAX_BUSY_TIME = 200;

    // Names of activities and requests that the table of refusals uses.
    private const string RUNS_BY_KEY = "runs by key", RIDES = "rides", RIDES_BY_KEY = "rides on by key", TURNS = "turns with the spear",
        RUNS_TO_MONSTER = "runs to a monster", FLIES = "flies by a kite", IS_RAM = "is a ram", CHARGES = "charges as a ram",
        IS_SHADE = "is a shade";
    private const string SECOND_SKILL = "the second skill", FOURTH_SKILL = "the fourth skill", ATTACK = "an attack", ROLL = "a roll",
        MOUNT = "to mount or get off", WAVE = "to wave", SIT = "to sit down or get up", RUN = "to run", GO = "to go to a position";

    /// <summary>What the hero can be doing when the player presses a key.</summary>
    private static readonly Activity[] mActivities =
    [
        new("stands", State.STAND, _ => { }),
        new("shows an idle motion", State.SHOW, _ => HeroControl.Hero.SetParamValue(ParamConst.B_SHOW, true)),
        new(RUNS_BY_KEY, State.RUN, _ => HeroControl.HoldKey(Key.W), 8),
        new("runs to a position", State.RUN, _ => HeroControl.Click(HeroControl.Meadow), 8),
        new(RUNS_TO_MONSTER, State.RUN, control => HeroControl.Click(control.FarRam), 8),
        new("begins an attack", State.SKILL, control => control.TapKey(Key.D1)),
        new("is in the middle of an attack", State.SKILL, control => control.TapKey(Key.D1), 20),
        new(TURNS, State.SKILL, control => control.TapKey(Key.D2)),
        new("rolls", State.SPRINT, control => control.TapKey(Key.Space)),
        new("staggers", State.RIGIDITY, _ => HeroControl.HitHero("hit")),
        new("is lifted", State.FLOAT, _ => HeroControl.HitHero("float")),
        new("is thrown", State.FLY, _ => HeroControl.ThrowHero()),
        new("is stunned", State.STUN, _ => HeroControl.AddBuff(HeroControl.STUNNED)),
        new("is frozen", State.FROZEN, _ => HeroControl.AddBuff(HeroControl.FROZEN)),
        new("picks a flower", State.COLLECT, control => HeroControl.Click(control.Flower)),
        new("waves", State.EMOJI, control => control.TapKey(Key.D5)),
        new("sits", State.MEDITATION, control => control.TapKey(Key.D7)),
        new(FLIES, State.JUMP, control => HeroControl.Click(control.Kite)),
        new(RIDES, State.STAND, control => control.Mount(), 10),
        new(RIDES_BY_KEY, State.RUN, RideByKey, 10),
        new(IS_RAM, State.STAND, _ => HeroControl.AddBuff(HeroControl.RAM_SHAPE)),
        new(CHARGES, State.SKILL, ChargeAsRam),
        new(IS_SHADE, State.STAND, _ => HeroControl.Data.coreProp.SetProp(PropDefine.isSoul, 1)),
    ];

    /// <summary>What the player can want, and how to see that it happens.</summary>
    private static readonly Request[] mRequests =
    [
        new(RUN, _ => HeroControl.HoldKey(Key.W), before => HeroControl.State == State.RUN &&
            Vector3.Distance(HeroControl.Hero.position, before.Position) > 0.2f),
        new(GO, _ => HeroControl.Click(HeroControl.Meadow), _ => Vector3.Distance(HeroControl.Hero.position, HeroControl.Meadow) < 0.5f,
            WALK_TIME),
        new("an attack on the near ram", control => HeroControl.Click(control.NearRam), before => before.HasAttackedSince(), WALK_TIME),
        new("an attack on the far ram", control => HeroControl.Click(control.FarRam), before => before.HasAttackedSince(), WALK_TIME),
        new(ATTACK, control => control.TapKey(Key.D1),
            before => before.HasAttackedSince(HeroControl.LUNGE, HeroControl.THRUST, HeroControl.CHARGE)),
        new(SECOND_SKILL, control => control.TapKey(Key.D2), before => before.HasAttackedSince(HeroControl.SPEAR_TURN)),
        new(FOURTH_SKILL, control => control.TapKey(Key.D4), before => before.HasAttackedSince(HeroControl.UPDRAFT)),
        new(ROLL, control => control.TapKey(Key.Space), before => before.HasRolledSince),
        new(MOUNT, control => control.TapKey(Key.R), before => HeroControl.Data.isRide != before.IsRiding, IsAfterAttack: true),
        new(WAVE, control => control.TapKey(Key.D5), _ => HeroControl.State == State.EMOJI, IsAfterAttack: true),
        new(SIT, control => control.TapKey(Key.D7), before => HeroControl.State == State.MEDITATION != before.IsSitting,
            IsAfterAttack: true),
        new("a flower", control => HeroControl.Click(control.Flower), _ => HeroControl.State == State.COLLECT, WALK_TIME,
            IsAfterAttack: true),
        new("a buff from the stone", control => HeroControl.Click(control.Stone),
            before => HeroControl.BlessingCount > before.BlessingCount, WALK_TIME, IsAfterAttack: true),
        new("to fly by a kite", control => HeroControl.Click(control.Kite), _ => HeroControl.State == State.JUMP, WALK_TIME,
            IsAfterAttack: true),
    ];

    /// <summary>The requests that are refused, by activity. All others must be fulfilled.</summary>
    private static readonly Dictionary<string, Func<string, bool>> mRefusals = new()
    {
        [RUNS_BY_KEY] = request => request is WAVE or SIT,
        [RIDES] = request => request is WAVE or SIT,
        [RIDES_BY_KEY] = request => request is WAVE or SIT,
        // This skill needs some time until it is ready again.
        [TURNS] = request => request is SECOND_SKILL,
        [IS_RAM] = request => request is SECOND_SKILL or FOURTH_SKILL or ROLL or MOUNT,
        [CHARGES] = request => request is ATTACK or SECOND_SKILL or FOURTH_SKILL or ROLL or MOUNT,
        [IS_SHADE] = request => request is not (RUN or GO),
    };

    [Fact]
    public void Every_key_and_click_is_obeyed_or_refused_whatever_the_hero_is_doing()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        var faults = new List<string>();
        foreach (Activity activity in mActivities)
        {
            foreach (Request request in mRequests)
            {
                // A hero that flies or charges ends up far away from the entities to which it would have to walk.
                bool isTooFarAway = activity.Name is FLIES or CHARGES && request.NeedsWalk;
                if (isTooFarAway)
                    continue;
                // Some requests are impossible during some activities, and must be refused at once. All others must be fulfilled.
                bool isRefusalExpected = mRefusals.TryGetValue(activity.Name, out Func<string, bool>? isRefused) && isRefused(request.Name);
                string? fault = SendRequestAndFindFault(control, activity, request, isRefusalExpected);
                if (fault is not null)
                    faults.Add($"The hero {activity.Name}, and the player wants {request.Name}: {fault}.");
            }
        }
        Assert.True(faults.Count == 0, string.Join('\n', faults));
    }

    /// <summary>Starts an activity, sends a request, and checks whether it is fulfilled or refused as expected.</summary>
    /// <returns>What is wrong; null if nothing is.</returns>
    private static string? SendRequestAndFindFault(HeroControl control, Activity activity, Request request, bool isRefusalExpected)
    {
        control.Reset();
        // After a fight, a ram may stand between the camera and the position that the player clicks.
        HeroControl.TurnCamera(180);
        activity.Start(control);
        control.Until(() => HeroControl.State == activity.State, $"the hero that {activity.Name}");
        control.Step(activity.FramesBeforeRequest);

        var before = new Snapshot(control);
        request.Send(control);
        // A hero on the way to a monster first attacks that.
        int maxFrames = activity.Name == RUNS_TO_MONSTER ? WALK_TIME : request.MaxFrames;
        // Stuns end after this number of frames, which is earlier than by themselves.
        const int STUN_FRAMES = 5;
        int freeFrames = 0;
        for (int frame = 0; frame < MAX_BUSY_TIME; frame++)
        {
            if (HeroControl.RefusalCount > before.RefusalCount)
                return isRefusalExpected ? null : "it is refused";
            if (request.IsFulfilled(before))
                return isRefusalExpected ? "it happens" : null;
            if (isRefusalExpected)
                return "it isn't refused at once";

            bool isAttacking = HeroControl.State is State.SKILL or State.RIGIDITY;
            bool isBusy = HeroControl.IsBusy || request.IsAfterAttack && isAttacking;
            if (!isBusy)
                freeFrames++;
            if (freeFrames > maxFrames)
                return "it doesn't happen";
            control.Step(1);
            if (frame == STUN_FRAMES)
                HeroControl.RemoveStuns();
        }
        return "it doesn't happen, because the hero is busy for too long";
    }

    [Fact]
    public void A_waiting_skill_that_becomes_impossible_is_refused()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        HeroControl.ThrowHero();
        control.Until(() => HeroControl.State == State.FLY, "the throw");
        // The skill waits until the hero is on its feet again.
        control.TapKey(Key.D2);
        int refusalsBefore = HeroControl.RefusalCount;

        // A ram doesn't have the skill.
        HeroControl.AddBuff(HeroControl.RAM_SHAPE);
        control.Until(() => !HeroControl.IsBusy, "the hero on its feet");
        control.Step(REACTION_TIME);

        Assert.Equal(refusalsBefore + 1, HeroControl.RefusalCount);
    }

    [Fact]
    public void A_hero_that_was_walking_before_its_defeat_stays_where_it_gets_up()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        HeroControl.Click(HeroControl.Meadow);
        control.Until(() => HeroControl.State == State.RUN, "the walk");
        control.Step(REACTION_TIME);

        FallDown(control);

        AssertGetsUpAndStays(control);
    }

    /// <summary>A defeated hero ignores the click. A shade walks to the clicked position, but stops when it gets up.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_hero_that_was_sent_somewhere_during_its_defeat_stays_where_it_gets_up(bool isShade)
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        FallDown(control);
        control.Step(REACTION_TIME);
        if (isShade)
            control.BecomeShade();

        HeroControl.Click(HeroControl.Meadow);
        control.Step(REACTION_TIME);

        Assert.Equal(isShade, HeroControl.State == State.RUN);
        AssertGetsUpAndStays(control);
    }

    [Fact]
    public void A_shade_that_is_led_by_a_key_walks_on_after_it_gets_up()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        FallDown(control);
        control.BecomeShade();
        HeroControl.HoldKey(Key.W);
        control.Until(() => HeroControl.State == State.RUN, "the walk as a shade");

        HeroControl.ReviveHero();
        control.Step(REACTION_TIME);

        Assert.Equal(State.RUN, HeroControl.State);
    }

    /// <summary>The end of the blur must not bring the colours back.</summary>
    [Fact]
    public void The_picture_loses_its_colours_with_a_defeat_even_if_the_hit_has_blurred_it()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        FallDown(control);
        control.Step(ATTACK_TIME);

        // A strong hit blurs the picture for a moment.
        ScreenEffect screenEffect = EffectMgr.Current!.screenEffect!;
        screenEffect.EnableRadialBlur(0.4f, 1.8f, false);
        screenEffect.DisableImageEffect();
        control.Step(REACTION_TIME);

        Assert.Equal(ScreenEffectType.GrayScale, screenEffect.CurType);
    }

    private static void FallDown(HeroControl control)
    {
        HeroControl.DefeatHero();
        control.Until(() => HeroControl.State == State.DIE, "the fall");
    }

    private static void AssertGetsUpAndStays(HeroControl control)
    {
        HeroControl.ReviveHero();
        control.Until(() => HeroControl.State == State.STAND, "the hero on its feet");
        Vector3 position = HeroControl.Hero.position;
        control.Step(WALK_TIME);
        Assert.True(Vector3.Distance(position, HeroControl.Hero.position) < 0.2f, "The hero walks on.");
    }

    [Fact]
    public void The_hero_fights_on_while_the_player_writes_a_message()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        HeroControl.Click(control.FarRam);
        control.Until(() => HeroControl.State == State.RUN, "the walk to the ram");
        control.TapKey(Key.Enter);

        int attacksBefore = HeroControl.AttackCount;
        control.Until(() => HeroControl.AttackCount > attacksBefore + 1, "the second attack");

        Assert.True(IsShown("valley/say"), "The input field isn't open.");
    }

    /// <summary>If the frames are long, a player easily presses two keys within one.</summary>
    [Fact]
    public void Two_keys_pressed_in_one_frame_are_obeyed_one_after_the_other()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        foreach ((Key firstKey, int firstState, Key secondKey, int secondState) in (ReadOnlySpan<(Key, int, Key, int)>)[
            (Key.D1, State.SKILL, Key.E, State.COLLECT), (Key.Space, State.SPRINT, Key.D1, State.SKILL),
            (Key.D1, State.SKILL, Key.Space, State.SPRINT)])
        {
            control.Reset();
            // Without a target, the hero's attack only hits the air. The scripts notice after some frames that the rams are gone.
            control.MoveRamsAway();
            control.Step(REACTION_TIME);
            HeroControl.HoldKey(firstKey);
            HeroControl.HoldKey(secondKey);
            control.Until(() => HeroControl.State == firstState, $"the action of {firstKey}, before {secondKey}");
            control.Until(() => HeroControl.State == secondState, $"the action of {secondKey}, after {firstKey}");
            Input.Simulate.Press(firstKey, down: false);
            Input.Simulate.Press(secondKey, down: false);
        }

        // The second key opens the input field, but the hero still obeys the first one.
        control.Reset();
        control.MoveRamsAway();
        HeroControl.HoldKey(Key.E);
        control.TapKey(Key.Enter);
        Input.Simulate.Press(Key.E, down: false);
        control.Until(() => HeroControl.State == State.COLLECT, "the flower");
        Assert.True(IsShown("valley/say"), "The input field isn't open.");
    }

    /// <summary>
    /// The hero begins to pick the flower some frames after the client has asked for it. The player can press the key in between.
    /// </summary>
    [Fact]
    public void If_the_player_mounts_just_before_the_hero_picks_a_flower_the_hero_rides_instead()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        for (int framesBeforeMounting = 0; framesBeforeMounting < ATTACK_TIME; framesBeforeMounting++)
        {
            control.Reset();
            // The hero must finish an attack before it can walk to the flower.
            control.TapKey(Key.D1);
            control.Step(1);
            HeroControl.Click(control.Flower);
            control.Step(framesBeforeMounting);
            control.TapKey(Key.R);
            control.Until(() => HeroControl.State is State.STAND or State.RUN && HeroControl.Data.isRide,
                $"the ride, {framesBeforeMounting} frames later");
            control.Step(REACTION_TIME);

            bool isPicking = HeroControl.Data.coreProp.GetBoolProp(PropDefine.collectState);
            Assert.True(HeroControl.Data.isRide && !isPicking, $"{framesBeforeMounting} frames later");
        }
    }

    /// <summary>A running hero takes a bend, but there is no time for that when the player wants to avoid a hit.</summary>
    [Fact]
    public void A_roll_goes_at_once_where_the_keys_point()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        control.Reset();
        HeroControl.TurnCamera(0);
        control.Step(CAMERA_TIME);
        HeroControl.HoldKey(Key.W);
        control.Step(REACTION_TIME);

        HeroControl.ReleaseMoveKeys();
        HeroControl.HoldKey(Key.S);
        Vector3 start = HeroControl.Hero.position;
        control.TapKey(Key.Space);
        control.Step(REACTION_TIME);

        Vector3 direction = Vector3.Normalize(HeroControl.Hero.position - start);
        Assert.True(direction.Z < -0.95f, $"The hero rolls to {direction}.");
    }

    [Fact]
    public void An_unfinished_message_is_still_in_the_input_field_after_a_change_of_place()
    {
        const string MESSAGE = "Wait for me!";
        HeroControl control = EnterSinglePlayer(DANCER);
        control.TapKey(Key.Enter);
        control.Step(1);
        Input.Simulate.Type(MESSAGE);
        control.Step(1);

        RequestPlaceChange(HOLLOW);
        WaitForPlace(HOLLOW);
        // The window with the health, the messages and the input field is named "valley" in all places.
        Until(() => IsShown("valley"), "the hollow");
        Until(() => HeroControl.IsGameVisible, "the game, which ignores keys until then");
        Assert.False(IsShown("valley/say"));

        // The first key opens the input field, and the second one sends the message.
        control.TapKey(Key.Enter);
        control.Step(1);
        control.TapKey(Key.Enter);
        control.Until(() => MessageText.EndsWith(MESSAGE), "the message");
    }

    /// <summary>Only a movement key that the player still holds leads the hero as soon as the place is visible.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Keys_and_clicks_before_the_player_sees_a_place_are_ignored(bool holdsMoveKey)
    {
        Key[] keys = [Key.E, Key.R, Key.Space, Key.D1, Key.D2, Key.D3, Key.D4, Key.D7, Key.Tab, Key.Enter, Key.Escape];
        HeroControl control = EnterSinglePlayer(ARCHER);
        int attacksBefore = HeroControl.AttackCount, refusalsBefore = HeroControl.RefusalCount;
        RequestPlaceChange(HOLLOW);
        WaitForPlace(HOLLOW);
        Until(() => IsShown("valley"), "the hollow");
        HeroControl.RunScript("require('events').listen(require('events').SCENE_SHOWN, function() isVisible = true end)");
        Vector3 start = HeroControl.Hero.position;
        if (holdsMoveKey)
            HeroControl.HoldKey(Key.W);

        int presses = 0;
        while (!HeroControl.CheckScript("isVisible"))
        {
            Key key = keys[presses % keys.Length];
            presses++;
            PressClickAndTouch(key);
            Assert.True(HeroControl.State == State.STAND, $"The state is {State.GetStateName(HeroControl.State)} after {key}.");
        }
        Assert.True(presses > keys.Length, "The test couldn't try all keys.");

        control.Step(REACTION_TIME);
        Assert.Equal(holdsMoveKey ? State.RUN : State.STAND, HeroControl.State);
        Assert.Equal(attacksBefore, HeroControl.AttackCount);
        Assert.Equal(refusalsBefore, HeroControl.RefusalCount);
        Assert.Equal(0, control.RollCount);
        control.Step(WALK_TIME);
        Assert.Equal(holdsMoveKey, Vector3.Distance(HeroControl.Hero.position, start) > 1);
        Assert.False(IsShown("menu") || IsShown("valley/say"));

        void PressClickAndTouch(Key key)
        {
            // For players without a keyboard, the screen has a button with the same effect.
            HeroControl.RunScript($"require('play.controls').pressKey({(int)key})");
            HeroControl.Click(start + new Vector3(3, 0, 0));
            control.TapKey(key);
        }
    }

    /// <summary>The benchmarks play many more of these stories: "dotnet run --project benchmarks -- stories 300 1".</summary>
    [Fact]
    public void After_any_random_input_the_hero_walks_rolls_and_attacks()
    {
        const int STORIES = 12;
        HeroControl control = EnterSinglePlayer(ARCHER);
        for (int seed = 1; seed <= STORIES; seed++)
        {
            var story = new RandomInputStory(control, seed);
            string? fault = story.PlayAndCheck();
            Assert.True(fault is null, $"At the end the hero {fault}. {story}");
        }
    }

    private static void RideByKey(HeroControl control)
    {
        control.Mount();
        // To the north, past the rams.
        HeroControl.TurnCamera(0);
        HeroControl.HoldKey(Key.W);
    }

    private static void ChargeAsRam(HeroControl control)
    {
        HeroControl.AddBuff(HeroControl.RAM_SHAPE);
        control.Step(3);
        control.TapKey(Key.D1);
    }

    /// <param name="State">The hero's state during the activity.</param>
    private sealed record Activity(string Name, int State, Action<HeroControl> Start, int FramesBeforeRequest = 3);

    /// <param name="IsFulfilled">Compares the hero with what it was like before the request.</param>
    /// <param name="MaxFrames">The number of frames within which a free hero must fulfil the request.</param>
    /// <param name="IsAfterAttack">True if the request never interrupts an attack, not even where other requests can.</param>
    private sealed record Request(string Name, Action<HeroControl> Send, Func<Snapshot, bool> IsFulfilled, int MaxFrames = REACTION_TIME,
        bool IsAfterAttack = false)
    {
        public bool NeedsWalk => MaxFrames > REACTION_TIME;
    }

    /// <summary>The hero's state at one moment.</summary>
    private sealed class Snapshot(HeroControl control)
    {
        private readonly int mAttackCount = HeroControl.AttackCount;
        private readonly int mRollCount = control.RollCount;

        public int RefusalCount { get; } = HeroControl.RefusalCount;
        public int BlessingCount { get; } = HeroControl.BlessingCount;
        public Vector3 Position { get; } = HeroControl.Hero.position;
        public bool IsRiding { get; } = HeroControl.Data.isRide;
        public bool IsSitting { get; } = HeroControl.State == State.MEDITATION;

        public bool HasRolledSince => control.RollCount > mRollCount;

        /// <param name="skills">The last attack must use one of these. None for any skill.</param>
        public bool HasAttackedSince(params int[] skills) => HeroControl.AttackCount > mAttackCount &&
            (skills.Length == 0 || skills.Contains(HeroControl.LastSkill));
    }
}
