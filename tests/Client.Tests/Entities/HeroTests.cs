/*
 * Drives the hero through joystick input, walks, skills, rolls and buffs, lets frames pass, and
 * then checks its state, position, motions or materials. xUnit creates a new instance for each
 * test case, so the constructor brings the hero into play before the test's own steps. The
 * properties for the hero and its data ask the scene at each access, and the tests read them anew
 * after a change of model. Input and data are set first, then frames are stepped or a condition is
 * awaited. Where a test checks without a step in between, the effect has to be immediate. Local
 * functions hold the measurements and inputs that a test repeats.
 */
using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>The hero in a single-player game. The hero starts at the origin and faces along z.</summary>
public sealed class HeroTests : FightTest
{
    private const string TRANSPARENCY = "_Transparency";
    /// <summary>
    /// The tests compare with this value exactly, without a tolerance. That works because 0.5 has
    /// an exact representation as a float.
    /// </summary>
    private const float HALF_TRANSPARENT = 0.5f;
    /// <summary>A skill of the ram into which <see cref="FightTest.RAMS_COAT"/> transforms a player.</summary>
    private const int CHARGE = 311;

    /// <summary>
    /// The hero has to exist before its data can be changed, so the wait comes before the switch to
    /// single-player mode.
    /// </summary>
    public HeroTests()
    {
        RestartStanding(WaitForHero());
        Data.SetMode(EntityMode.SINGLE);
    }

    /// <summary>
    /// Looked up by the scene's current hero ID at each access, and not kept in a field. A missing
    /// hero shows up as a null reference where the result is used.
    /// </summary>
    private HeroEntity Hero => Scene.GetObjectById<HeroEntity>(Scene.GetHeroID())!;
    private HeroData Data => Scene.GetHeroData()!;

    [Fact]
    public void The_hero_runs_where_the_joystick_points_and_stands_when_it_is_released()
    {
        Scene.JoystickControl(Vector3.UnitX);
        // The joystick keeps its last direction, so one call is enough for all 20 frames.
        Step(20);
        Assert.True(Hero.IsStateOn(State.RUN));
        Assert.True(Hero.position.X > 0.5f);
        Assert.Equal(0, Hero.position.Z, 0.01f);

        Scene.JoystickControl(Vector3.Zero);
        // The hero gets two frames to come to rest. After that, the position must stay exactly the
        // same for five more frames.
        Step(2);
        Vector3 position = Hero.position;
        Step(5);
        Assert.True(Hero.IsStateOn(State.STAND));
        Assert.Equal(position, Hero.position);
    }

    /// <param name="movement">How the skill moves the hero.</param>
    /// <param name="needsJoystick">True if the hero only moves while the player holds the joystick.</param>
    [Theory]
    [InlineData("MoveRotate", true)]
    [InlineData("ControlByStick", true)]
    [InlineData("ForwardControl", false)]
    public void A_skill_moves_the_hero_again_after_each_stop_unless_the_hero_is_rooted(string movement, bool needsJoystick)
    {
        // In 4 frames, a moving hero covers more than 0.2 metres. A stopping one may still cover a little.
        const float MIN_DISTANCE = 0.2f, MAX_STOP_DISTANCE = 0.15f;
        // The changes go into the row of the skill table, so they must be made before the skill
        // starts.
        ExpreSkillConfig skill = GetSkillRow(REAPING_TURN);
        skill.specialSkillClass = movement;
        // The speed in metres per second, and the maximum turning speed in degrees per second.
        skill.specialSkillData = "[4, 90]";
        // Without this, the cooldown would block the second use in the loop below.
        skill.skillCD = 0;
        // With -1, the joystick can't end the skill.
        skill.canRunPoint = -1;
        // The second use shows that the stops and the lock of the first one leave nothing behind
        // that blocks the movement.
        for (int use = 0; use < 2; use++)
        {
            StartSkill(Hero, REAPING_TURN);
            for (int push = 0; push < 2; push++)
            {
                Scene.JoystickControl(Vector3.UnitX);
                Assert.True(StepAndGetDistance() > MIN_DISTANCE, $"use {use}, push {push}");
                Scene.JoystickControl(Vector3.Zero);
                // For "ForwardControl", the expected value is false: the hero must go on moving
                // although the joystick is released.
                Assert.Equal(needsJoystick, StepAndGetDistance() < MAX_STOP_DISTANCE);
            }

            // The joystick stays pushed through the lock and beyond it. So the hero must stop in
            // spite of the input, and later move again without a new push.
            Scene.JoystickControl(Vector3.UnitX);
            Data.moveHandler.StopMove();
            Data.buffData.AddState(BuffEffectType.LockMove);
            Assert.InRange(StepAndGetDistance(), 0, MAX_STOP_DISTANCE);

            Data.buffData.RemoveState(BuffEffectType.LockMove);
            Assert.True(StepAndGetDistance() > MIN_DISTANCE, $"use {use}, not rooted any more");
            // A joystick that is still pushed would let the hero run after the skill, and the wait
            // for the standing state would not end.
            Scene.JoystickControl(Vector3.Zero);
            Until(() => Hero.IsStateOn(State.STAND));
        }

        // Measures the straight line between the two positions, not the path. At 4 metres per
        // second, 4 frames of 0.03 seconds allow about 0.48 metres, well above the minimum of 0.2.
        float StepAndGetDistance()
        {
            Vector3 start = Hero.position;
            Step(4, 0.03f);
            return Vector3.Distance(start, Hero.position);
        }
    }

    /// <summary>The mark shows the player the target. It is visible as long as the data says that the hero is walking.</summary>
    [Fact]
    public void The_hero_walks_to_a_point_and_its_mark_is_removed_when_the_hero_arrives()
    {
        // Counts the events instead of noting that one came, so an end that is reported twice
        // fails the test too.
        int moveEnds = 0;
        Scene.AddEvent(MgrEvent.OnHeroMoveEnd, (object?[] _) => moveEnds++);
        var target = new Vector3(3, 0, 2);

        WalkTo(Hero, target);
        Assert.Equal(ClickData.WALKING, Data.clickData.type);
        // The last point of the path must be the requested target itself, while the hero may stop
        // up to 5 centimetres beside it on each axis.
        Assert.Equal(target, Data.clickData.path![^1]);

        Until(() => Data.clickData.type == ClickData.ENDED, "the end of the walk");
        Assert.Equal(target.X, Hero.position.X, 0.05f);
        Assert.Equal(target.Z, Hero.position.Z, 0.05f);
        Assert.Equal(1, moveEnds);
    }

    /// <param name="frames">The number of frames between the walk and the skill. With 0, the walk hasn't begun yet.</param>
    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    public void The_mark_of_a_walk_is_removed_when_a_skill_replaces_the_walk(int frames)
    {
        WalkTo(Hero, new(3, 0, 2));
        Step(frames);

        // No frame passes between this request and the check, so the request itself has to end the
        // walk in the data.
        TryUseSkill(Hero, LUNGE);

        Assert.Equal(ClickData.ENDED, Data.clickData.type);
    }

    [Fact]
    public void The_sound_of_running_goes_on_after_a_transformation()
    {
        const int SOUND = 6;
        OpenBundles("*");
        ConfigHelper.GetParamConfig()!.SetValue("runAudio", $"{SOUND}");
        // The search below accepts looping sources alone, which tells the sound of running from
        // sounds that play once.
        ConfigHelper.GetConfig<SoundConfig>(ResourceDefine.SoundCfg, SOUND)!.isLoop = true;
        Scene.JoystickControl(Vector3.UnitX);
        Until(IsSoundPlaying, "the sound");
        // Kept to recognise the change of the model. Waiting for the running state alone would end
        // at once, because the hero is already running.
        SceneObject oldModel = Hero.transform!.SceneObject;

        Data.buffData.AddBuff(RAMS_COAT);
        Until(() => Hero.transform!.SceneObject != oldModel && Hero.IsStateOn(State.RUN), "a ram that runs");
        Step(3);

        Assert.True(IsSoundPlaying());

        // Searches the model that the hero has at the moment of the call. After the
        // transformation, that is the ram, so a sound that was left on the old model doesn't
        // count.
        bool IsSoundPlaying()
        {
            List<AudioSource> sources = [];
            Hero.transform!.SceneObject.GetInChildren(sources);
            return sources.Exists(source => source.Loop && source.IsPlaying);
        }
    }

    /// <param name="frames">The number of frames between the start of the walk and the change of the speed.</param>
    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    [InlineData(2)]
    public void A_new_speed_at_the_beginning_of_a_walk_applies_at_once(int frames)
    {
        const float NEW_SPEED = 1;
        // The target is far enough away that the hero can't arrive during the measurement, which
        // covers about 0.5 metres at the new speed.
        WalkTo(Hero, new(0, 0, 12));
        Step(frames);
        Data.coreProp.SetProp(PropDefine.speed, NEW_SPEED);
        Until(() => Hero.IsStateOn(State.RUN));
        Step(2);

        float startZ = Hero.position.Z;
        // Frames rarely add up to exactly 0.5 seconds. The speed is therefore calculated from the
        // time that has really passed.
        double startTime = Time.ExactNow;
        StepFor(0.5);

        Assert.Equal(NEW_SPEED, (Hero.position.Z - startZ) / (Time.ExactNow - startTime), 0.05);
    }

    [Fact]
    public void An_invisible_hero_is_half_transparent_after_each_change_of_its_model()
    {
        OpenBundles("resources_shader*");
        Data.buffData.AddBuff(MIST_CLOAK);
        // The buff is added once, before both changes. Each new model brings its own materials,
        // and the effect has to be applied to them again.
        foreach (int model in (int[])[MOSSRAM, DANCER])
        {
            Data.outlook.curModel = model;
            Until(() => Hero.isActive, "the model");
            Step();
            Assert.All(GetMaterials(), look => Assert.Equal(HALF_TRANSPARENT, look!.GetFloat(TRANSPARENCY)));
        }

        Data.buffData.RemoveBuff(MIST_CLOAK);
        // Checked without a step, so the removal of the buff must restore the materials at once.
        Assert.All(GetMaterials(), look => Assert.NotEqual(HALF_TRANSPARENT, look!.GetFloat(TRANSPARENCY)));
    }

    /// <summary>
    /// In random order, the hero and another player get buffs and lose them, are hit, change their items, ride, and are
    /// hidden. When all this is over, each of them must look as before.
    /// </summary>
    [Fact]
    public void Players_look_as_before_when_everything_that_changed_their_looks_is_over()
    {
        const int SEEDS = 10, CHANGES = 25;
        OpenBundles("resources_shader*");
        PlayerEntity other = AddPlayer(ARCHER, new(3, 0, 0), id: 10);
        Step(30);
        PlayerEntity[] players = [Hero, other];
        // The looks are recorded once, for all seeds. What one seed leaves behind therefore also
        // counts as a difference in the following ones.
        string[] before = [.. players.Select(DescribeLooks)];
        int[] buffs = [TAILWIND, STONES_WEIGHT, RAMS_COAT, MIST_CLOAK, QUICK_HANDS, FROZEN, ANGRY];
        for (int seed = 0; seed < SEEDS; seed++)
        {
            // A fixed seed gives the same sequence in each run, so the seed in the failure message
            // is enough to repeat a failure.
            var random = new Random(seed);
            for (int i = 0; i < CHANGES; i++)
            {
                PlayerEntity player = players[random.Next(2)];
                int buff = buffs[random.Next(buffs.Length)];
                ChangeRandomly(player, buff, random);
                // This gives 0 to 5 frames. With 0, the next change comes in the same frame,
                // before the last one has had time to take effect.
                Step(random.Next(6));
            }

            // Undoes whatever the random changes may have left, whether or not it is present:
            // buffs, hiding, riding and items. A new kind of change in ChangeRandomly needs its
            // counterpart here.
            foreach (PlayerEntity player in players)
            {
                FightData data = GetFightData(player);
                foreach (int buff in buffs)
                    data.buffData.RemoveBuff(buff);
                data.isInHide = false;
                data.coreProp.SetProp(PropDefine.rideId, 0);
                data.magicalList = [];
            }
            // Effects that run for a time, such as the hit colour of 0.3 seconds, and changes of
            // models need these frames to finish.
            Step(70);
            for (int i = 0; i < players.Length; i++)
            {
                string after = DescribeLooks(players[i]);
                Assert.True(before[i] == after, $"seed {seed}: expected\n{before[i]}\nbut was\n{after}");
            }
        }
    }

    /// <summary>
    /// Makes one of seven equally likely draws. 0 and 1 both add a buff, so that is twice as likely
    /// as its removal. The hero is never hidden: for it, a 4 fails the condition of its case and
    /// falls to the default, so the hero gets a change of riding for both 4 and 6.
    /// </summary>
    private void ChangeRandomly(PlayerEntity player, int buff, Random random)
    {
        FightData data = GetFightData(player);
        bool isHero = player == Hero;
        switch (random.Next(7))
        {
            case 0 or 1 when isHero:
                data.buffData.AddBuff(buff);
                break;
            case 0 or 1:
                data.buffData.AddBuff(buff, layer: 1, elapsed: 0, duration: 60_000, creator: 0);
                break;
            case 2:
                data.buffData.RemoveBuff(buff);
                break;
            case 3:
                data.effect.Trigger(SpecialEffect.BehitColor, player.id, Color.White, 0.3f);
                break;
            case 4 when !isHero:
                data.isInHide = !data.isInHide;
                break;
            case 5:
                // A hat for the hero, and a bow for the other player.
                data.outlook.UpdateMagic([isHero ? 1 : 5], showEffect: true);
                break;
            default:
                // The result is 0 or 1, which may be the value that the property already has.
                data.coreProp.SetProp(PropDefine.rideId, random.Next(2));
                break;
        }
    }

    /// <summary>Describes the model of a player with all its renderers and materials.</summary>
    private static string DescribeLooks(PlayerEntity player)
    {
        List<Renderer> renderers = [];
        player.transform!.SceneObject.GetInChildren(renderers);
        IEnumerable<string> parts = renderers.Select(renderer =>
            $"{renderer.SceneObject.Name} {renderer.Enabled} {string.Join(' ', renderer.SharedMaterials.Select(DescribeMaterial))}");
        // The parts are sorted, so that two models with the same renderers in a different order
        // give the same text.
        return $"{player.isActive} {player.transform.Name}: {string.Join(", ", parts.Order())}";
    }

    /// <summary>
    /// Includes the two shader values as well as the names, because an effect can change a
    /// material's values and leave its name and shader as they were.
    /// </summary>
    private static string DescribeMaterial(Material? material) =>
        $"{material!.Name} {material.Shader!.Name} {material.GetFloat(TRANSPARENCY)} {material.GetFloat("_RimIntensity")}";

    /// <summary>The hero carries a lantern. Shaders have a keyword that turns it on.</summary>
    [Fact]
    public void The_end_of_a_scene_turns_off_the_heros_lantern()
    {
        const string LANTERN = "HERO_POINT_LIGHT";
        Step();
        Assert.True(Graphics.HasGlobalKeyword(LANTERN));

        // The keyword is global and not part of the hero's model, so it would outlast the scene if
        // the cleanup didn't turn it off.
        Scene.DoClean();
        Assert.False(Graphics.HasGlobalKeyword(LANTERN));
    }

    [Fact]
    public void A_hero_locked_by_scripts_neither_moves_nor_attacks()
    {
        Data.isLocked = true;

        Scene.JoystickControl(Vector3.UnitX);
        Step(5);

        Assert.True(Hero.IsStateOn(State.STAND));
        Assert.False(Hero.CanAttack());
    }

    [Fact]
    public void With_the_target_lock_the_hero_turns_to_the_target_and_hits_it()
    {
        Data.isSkillLock = true;
        // The ram is at a right angle to the hero, who faces along z. The check below requires a
        // turn to within about 26 degrees of the ram's direction.
        MonsterEntity ram = AddRam(new(1.5f, 0, 0));

        StartSkill(Hero, LUNGE);

        Assert.True(Hero.forward.X > 0.9f);
        Until(() => GetHealth(ram) < HEALTH, "a hit");
    }

    [Fact]
    public void The_camera_shakes_when_the_hero_hits_and_more_when_the_hero_is_hit_but_not_for_others()
    {
        // The events contain the ID of the shake.
        const int HERO_HITS = 1, HERO_IS_HIT = 2;
        List<object?> shakes = [];
        Scene.CreateListeners().Listen(MgrEvent.OnShakeCamera, args => shakes.Add(args[0]));
        // With less health, a hit could cause no damage by chance, and then the camera wouldn't shake.
        SetHealth(Data, 10 * HEALTH);
        MonsterEntity ram = AddRam(new(0, 0, 1.5f));
        PlayerEntity dancer = AddPlayer(DANCER, new(0, 0, 3));

        // The dancer's attack must add nothing to the list. The other two run one after the other,
        // so the order of the IDs shows which attack caused which shake.
        Attack(dancer, LUNGE, ram);
        Attack(Hero, LUNGE, ram);
        Attack(ram, BUTT, Hero);

        Assert.Equal([HERO_HITS, HERO_IS_HIT], shakes);

        void Attack(FightEntity attacker, int skill, BaseEntity target)
        {
            attacker.FaceToPoint(target.position);
            // The skill has a direction of its own in the data. It is set to the new direction of
            // the entity, so that the attack goes towards the target.
            GetFightData(attacker).aoiSkillData.forward = attacker.forward;
            StartSkill(attacker, skill);
            // The wait below would end at once if the attacker were still in the standing state.
            Step();
            Until(() => attacker.IsStateOn(State.STAND), "the end of the skill");
        }
    }

    /// <summary>The old model returns to the pool, from where the hero or another entity gets it again.</summary>
    [Fact]
    public void Only_the_current_model_of_the_hero_has_the_lantern()
    {
        // Each model is used twice. The second time, it can come from the pool, and a lantern that
        // was left on it would count as a second light.
        foreach (int model in (int[])[MOSSRAM, DANCER, MOSSRAM, DANCER])
            Hero.ChangeModel(model, updateAction: false);

        Assert.Single(Light.All, light => light.Kind == LightKind.Point);
    }

    [Fact]
    public void The_hero_rolls_where_the_joystick_points_and_runs_on()
    {
        Scene.JoystickControl(Vector3.UnitX);
        Step(3);

        RequestRoll(Data);

        Until(() => Hero.IsStateOn(State.SPRINT), "the roll");
        Assert.Equal(Vector3.UnitX, Data.rollHandler.forward);
        // The joystick is still pushed, so the hero has to run on without new input.
        Until(() => Hero.IsStateOn(State.RUN), "the run after the roll");
    }

    [Theory]
    [InlineData(BuffEffectType.ForbidSprint)]
    [InlineData(BuffEffectType.LockMove)]
    public void A_hero_who_cannot_roll_or_move_does_not_roll(int buffEffect)
    {
        Data.buffData.AddState(buffEffect);

        RequestRoll(Data);
        // The hero also stands right after the request, so a few frames must pass before the state
        // proves anything.
        Step(3);

        Assert.True(Hero.IsStateOn(State.STAND));
    }

    /// <summary>A player can't hold the joystick completely still.</summary>
    [Fact]
    public void A_slightly_moving_joystick_does_not_prevent_a_skill()
    {
        int frame = 0;
        for (int i = 0; i < 10; i++)
        {
            TurnJoystick();
            Step();
        }

        Assert.True(TryUseSkill(Hero, LUNGE));
        Until(() =>
        {
            // The condition turns the joystick as a side effect, so the input goes on changing
            // while the test waits.
            TurnJoystick();
            return Hero.IsStateOn(State.SKILL);
        }, "the skill");
        Until(() =>
        {
            TurnJoystick();
            return Hero.IsStateOn(State.RUN);
        }, "the run after the skill");

        // Turns the direction by 0.05 radians, about 3 degrees, with each call. The counter runs
        // on through all phases of the test, so the direction never jumps. The length stays 1, as
        // with a joystick pushed to its limit.
        void TurnJoystick()
        {
            float angle = 0.05f * frame;
            frame++;
            Scene.JoystickControl(new(MathF.Sin(angle), 0, MathF.Cos(angle)));
        }
    }

    [Fact]
    public void A_quick_run_has_its_own_motion_and_ends_with_the_original_speed()
    {
        // Types of rolls.
        const int START_QUICK_RUN = 2, END_QUICK_RUN = 3;
        // In the table of parameters, a quick run adds 150 % to the speed.
        const float SPEED_FACTOR = 2.5f;
        Scene.JoystickControl(Vector3.UnitX);
        Until(() => Hero.IsStateOn(State.RUN), "a run");
        float originalSpeed = GetSpeed();
        Assert.True(GetMotion(Hero, "run").Enabled);

        // The second round starts from the speed that the first one has restored. If a repeated
        // start added its 150 % again, the factor would be 4 instead of 2.5.
        for (int i = 0; i < 2; i++)
        {
            // A second start has no effect.
            Roll(START_QUICK_RUN);
            Roll(START_QUICK_RUN);
            Assert.Equal(SPEED_FACTOR * originalSpeed, GetSpeed(), 0.01f);
            Assert.True(GetMotion(Hero, "run_quick").Enabled);

            Roll(END_QUICK_RUN);
            Assert.Equal(originalSpeed, GetSpeed(), 0.01f);
        }

        void Roll(int type)
        {
            // The type has to be set before the request, which has no parameter for it.
            Data.rollHandler.type = type;
            RequestRoll(Data);
            Step();
        }

        float GetSpeed() => Data.coreProp.GetFloatProp(PropDefine.speed, withVariation: true);
    }

    [Fact]
    public void An_invisible_hero_stays_half_transparent_when_it_mounts_and_dismounts()
    {
        OpenBundles("resources_shader*");
        // With this item, the hero rides while the property "rideId" is 1.
        Data.magicalList = [PONY_ITEM];
        Data.buffData.AddBuff(MIST_CLOAK);
        Until(IsHalfTransparent, "the effect of the buff");

        foreach (bool isRiding in (bool[])[true, false])
        {
            Data.coreProp.SetProp(PropDefine.rideId, isRiding ? 1 : 0);
            // Waits for the data and for the model, because the bone of the mount may appear or
            // vanish later than the property changes.
            Until(() => Data.isRide == isRiding && HasMount() == isRiding, "the change");
            Step(2);
            Assert.True(IsHalfTransparent());
        }

        Data.buffData.RemoveBuff(MIST_CLOAK);
        Until(() => !IsHalfTransparent(), "the end of the buff");

        bool HasMount() => CommonHelper.FindChild(Hero.transform, KxAnimation.MOUNT_BONE) != null;
        // True if all materials have the value. The negated form above is therefore already true
        // when one of them differs.
        bool IsHalfTransparent() =>
            Array.TrueForAll(GetMaterials(), look => look!.GetFloat(TRANSPARENCY) == HALF_TRANSPARENT);
    }

    [Fact]
    public void A_hero_transformed_into_a_ram_gallops_and_can_charge_straight_ahead()
    {
        Data.buffData.AddBuff(RAMS_COAT);
        // The tail bone serves as the sign that the ram's model has replaced the dancer's.
        Until(() => CommonHelper.FindChild(Hero.transform, "Bip001 Tail") != null, "the model of a ram");
        Scene.JoystickControl(Vector3.UnitX);
        Until(() => Hero.IsStateOn(State.RUN), "a run");
        Assert.True(GetMotion(Hero, "run_quick").Enabled);
        Scene.JoystickControl(Vector3.Zero);
        Step(3);

        // The charge covers 6.5 metres in its first second, and none of them sideways.
        Vector3 start = Hero.position;
        // The direction is stored before the charge, so that a turn during the charge can't hide a
        // sideways movement.
        Vector3 forward = Hero.forward;
        StartSkill(Hero, CHARGE);
        StepFor(1);
        Vector3 offset = Hero.position - start;
        float distanceAhead = Vector3.Dot(offset, forward);
        Assert.Equal(6.5f, distanceAhead, 0.5f);
        // The whole distance equals the distance ahead if the path is straight. With 6.5 metres
        // ahead and 2 metres sideways, the length would be about 6.8, and the difference of 0.3
        // would fail.
        Assert.Equal(offset.Length(), distanceAhead, 0.1f);

        Until(() => Hero.IsStateOn(State.STAND), "the end of the charge");
    }

    /// <summary>
    /// Reads the renderer of the current model at each call, because a change of the model replaces
    /// it. The materials are the shared ones, as in DescribeLooks.
    /// </summary>
    private Material?[] GetMaterials() => Hero.transform!.GetComponent<SkinnedMeshRenderer>()!.SharedMaterials;
}
