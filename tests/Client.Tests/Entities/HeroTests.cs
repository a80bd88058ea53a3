using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

public sealed class HeroTests : FightTest
{
    private HeroEntity Hero => Scene.GetObjectById<HeroEntity>(Scene.GetHeroID())!;
    private HeroData Data => Scene.GetHeroData()!;

    /// <summary>He plays alone.</summary>
    public HeroTests()
    {
        Until(() => Hero is { isActive: true }, "the hero");
        RestartStanding(Hero);
        Data.SetMode(EntityMode.SINGLE);
    }

    [Fact]
    public void The_hero_runs_where_the_stick_points_and_stands_when_it_is_let_go()
    {
        Scene.JoystickControl(Vector3.UnitX);
        Step(20);
        Assert.True(Hero.IsStateOn(State.RUN));
        Assert.True(Hero.position.X > 0.5f);
        Assert.Equal(0, Hero.position.Z, 0.01f);

        Scene.JoystickControl(Vector3.Zero);
        Step(2);
        Vector3 place = Hero.position;
        Step(5);
        Assert.True(Hero.IsStateOn(State.STAND));
        Assert.Equal(place, Hero.position);
    }

    /// <summary>What he did a moment ago he can do again: hold the stick that way, or run on without it.</summary>
    [Theory]
    [InlineData("MoveRotate", true)]
    [InlineData("ControlByStick", true)]
    [InlineData("ForwardControl", false)]
    public void A_skill_leads_him_on_after_each_stop_but_not_while_he_is_rooted_to_the_spot(string kind, bool isByStick)
    {
        const int ROOTED = 18, TURN = 102;
        ExpreSkillConfig skill = GetSkillRow(TURN);
        (skill.specialSkillClass, skill.specialSkillData, skill.skillCD) = (kind, "[4, 90]", 0);
        skill.canRunPoint = -1;
        for (int use = 0; use < 2; use++)
        {
            StartSkill(Hero, TURN);
            for (int push = 0; push < 2; push++)
            {
                Scene.JoystickControl(Vector3.UnitX);
                Assert.True(Walk() > 0.2f, $"use {use}, push {push}");
                Scene.JoystickControl(Vector3.Zero);
                Assert.Equal(isByStick, Walk() < 0.15f);
            }
            Scene.JoystickControl(Vector3.UnitX);
            Data.moveHandler.StopMove();
            Data.buffData.AddState(ROOTED);
            Assert.InRange(Walk(), 0, 0.15f);
            Data.buffData.RemoveState(ROOTED);
            Assert.True(Walk() > 0.2f, $"use {use}, free again");
            Scene.JoystickControl(Vector3.Zero);
            Until(() => Hero.IsStateOn(State.STAND));
        }

        float Walk()
        {
            Vector3 start = Hero.position;
            Step(4, 0.03f);
            return Vector3.Distance(start, Hero.position);
        }
    }

    [Fact]
    public void The_hero_walks_to_a_place_and_its_mark_goes_when_he_is_there()
    {
        int ends = 0;
        Scene.AddEvent(MgrEvent.OnHeroMoveEnd, (object?[] _) => ends++);
        var target = new Vector3(3, 0, 2);
        Hero.MoveToPoint(target, false, false);
        Assert.Equal(0, Data.clickData.type);
        Assert.Equal(target, Data.clickData.path![^1]);
        Until(() => Data.clickData.type == 1, "the end of his way");
        Assert.Equal(3, Hero.position.X, 0.05f);
        Assert.Equal(2, Hero.position.Z, 0.05f);
        Assert.Equal(1, ends);
    }

    /// <summary>He may want something else before his first step.</summary>
    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    public void The_mark_goes_when_he_gives_up_his_way(int frames)
    {
        Hero.MoveToPoint(new(3, 0, 2), false, false);
        Step(frames);
        Hero.UseSkill(101, 1, -1, false);
        Assert.Equal(1, Data.clickData.type);
    }

    [Fact]
    public void His_steps_are_heard_in_another_shape_too()
    {
        const string SOUND = "6";
        const int RAMS_COAT = 103;
        OpenBundles("*");
        ConfigHelper.GetParamConfig()!.SetValue("runAudio", SOUND);
        ConfigHelper.GetConfig<SoundConfig>(ResourceDefine.SoundCfg, int.Parse(SOUND))!.isLoop = true;
        SetHealth(Data, HEALTH);
        Scene.JoystickControl(Vector3.UnitX);
        Until(IsHeard, "his steps");
        SceneObject body = Hero.transform!.SceneObject;
        Data.buffData.AddBuff(RAMS_COAT);
        Until(() => Hero.transform!.SceneObject != body && Hero.IsStateOn(State.RUN), "a ram that runs");
        Step(3);
        Assert.True(IsHeard());

        bool IsHeard()
        {
            List<AudioSource> sounds = [];
            Hero.transform!.SceneObject.GetInChildren(sounds);
            return sounds.Exists(sound => sound.Loop && sound.IsPlaying);
        }
    }

    /// <summary>A buff may come or go in that very frame.</summary>
    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    [InlineData(2)]
    public void Who_is_slowed_as_he_sets_out_walks_slowly(int frames)
    {
        Hero.MoveToPoint(new(0, 0, 12), false, false);
        Step(frames);
        Data.coreProp.SetProp(PropDefine.speed, 1f);
        Until(() => Hero.IsStateOn(State.RUN));
        Step(2);
        (float start, double began) = (Hero.position.Z, Time.ExactNow);
        StepFor(0.5);
        Assert.Equal(1, (Hero.position.Z - start) / (Time.ExactNow - began), 0.05);
    }

    /// <summary>The player sees through him, whatever he looks like meanwhile.</summary>
    [Fact]
    public void Who_hides_does_so_in_each_of_his_shapes()
    {
        const int MIST_CLOAK = 104;
        OpenBundles("resources_shader*");
        Data.buffData.AddBuff(MIST_CLOAK);
        foreach (int model in (int[])[MOSSRAM, DANCER])
        {
            Data.outlook.curModel = model;
            Until(() => Hero.isActive, "his shape");
            Step();
            Assert.All(Body(), look => Assert.Equal(0.5f, look!.GetFloat("_Transparency")));
        }
        Data.buffData.RemoveBuff(MIST_CLOAK);
        Assert.All(Body(), look => Assert.NotEqual(0.5f, look!.GetFloat("_Transparency")));

        IEnumerable<Material?> Body() => Hero.transform!.GetComponent<SkinnedMeshRenderer>()!.SharedMaterials;
    }

    /// <summary>He and a stranger are blessed, hidden, struck, dressed and sent out of sight, in any order.</summary>
    [Fact]
    public void After_all_that_happened_to_them_people_look_as_before()
    {
        OpenBundles("resources_shader*");
        PlayerEntity stranger = AddPlayer(ARCHER, new(3, 0, 0), 10);
        Step(30);
        PlayerEntity[] people = [Hero, stranger];
        string[] before = [.. people.Select(Describe)];
        int[] buffs = [101, 102, 103, 104, 105, 202, 301];
        for (int seed = 0; seed < 10; seed++)
        {
            var random = new Random(seed);
            for (int i = 0; i < 25; i++)
            {
                PlayerEntity one = people[random.Next(2)];
                FightData data = GetFightData(one);
                int buff = buffs[random.Next(buffs.Length)];
                switch (random.Next(7))
                {
                    case 0 or 1 when one == Hero:
                        data.buffData.AddBuff(buff);
                        break;
                    case 0 or 1:
                        data.buffData.AddBuff(buff, 1, 0, 60_000, 0);
                        break;
                    case 2:
                        data.buffData.RemoveBuff(buff);
                        break;
                    case 3:
                        data.effect.Trigger(SpecialEffect.BehitColor, one.id, Color.White, 0.3f);
                        break;
                    case 4 when one != Hero:
                        data.isInHide = !data.isInHide;
                        break;
                    case 5:
                        data.outlook.UpdateMagic([one == Hero ? 1 : 5], true);
                        break;
                    default:
                        data.coreProp.SetProp(PropDefine.rideId, random.Next(2));
                        break;
                }
                Step(random.Next(6));
            }
            foreach (PlayerEntity one in people)
            {
                foreach (int buff in buffs)
                    GetFightData(one).buffData.RemoveBuff(buff);
                GetFightData(one).isInHide = false;
                GetFightData(one).coreProp.SetProp(PropDefine.rideId, 0);
                GetFightData(one).magicalList = [];
            }
            Step(70);
            for (int i = 0; i < people.Length; i++)
                Assert.True(before[i] == Describe(people[i]), $"{seed}:\n{before[i]}\n{Describe(people[i])}");
        }

        static string Describe(PlayerEntity one)
        {
            List<Renderer> parts = [];
            one.transform!.SceneObject.GetInChildren(parts);
            return $"{one.isActive} {one.transform.Name}: " + string.Join(", ", parts
                .Select(part => $"{part.SceneObject.Name} {part.Enabled} {string.Join(' ', part.SharedMaterials.Select(look =>
                    $"{look!.Name} {look.Shader!.Name} {look.GetFloat("_Transparency")} {look.GetFloat("_RimIntensity")}"))}")
                .Order());
        }
    }

    [Fact]
    public void His_lantern_goes_out_with_the_scene()
    {
        const string LANTERN = "HERO_POINT_LIGHT";
        Step();
        Assert.True(Graphics.HasGlobalKeyword(LANTERN));
        Scene.DoClean();
        Assert.False(Graphics.HasGlobalKeyword(LANTERN));
    }

    [Fact]
    public void Whom_the_scripts_hold_neither_moves_nor_attacks()
    {
        Data.isLocked = true;
        Scene.JoystickControl(Vector3.UnitX);
        Step(5);
        Assert.True(Hero.IsStateOn(State.STAND));
        Assert.False(Hero.CanAttack());
    }

    [Fact]
    public void He_turns_to_whom_he_chose_and_strikes_him()
    {
        Data.isSkillLock = true;
        MonsterEntity ram = AddRam(new(1.5f, 0, 0));
        StartSkill(Hero, 101);
        Assert.True(Hero.forward.X > 0.9f);
        Until(() => GetHealth(ram) < HEALTH, "a blow");
    }

    /// <summary>More for what he takes than for what he gives, and not for what others do.</summary>
    [Fact]
    public void The_picture_trembles_with_his_fights()
    {
        const int LUNGE = 101, BUTT = 301;
        List<object?> trembles = [];
        Scene.CreateListeners().Listen(MgrEvent.OnShakeCamera, args => trembles.Add(args[0]));
        // With less life a blow may cost him nothing by chance, and isn't felt then.
        SetHealth(Data, 10 * HEALTH);
        MonsterEntity ram = AddRam(new(0, 0, 1.5f));
        PlayerEntity dancer = AddPlayer(DANCER, new(0, 0, 3));
        foreach ((FightEntity fighter, int skill, BaseEntity struck) in
            (ReadOnlySpan<(FightEntity, int, BaseEntity)>)[(dancer, LUNGE, ram), (Hero, LUNGE, ram), (ram, BUTT, Hero)])
        {
            fighter.FaceToPoint(struck.position);
            GetFightData(fighter).aoiSkillData.forward = fighter.forward;
            StartSkill(fighter, skill);
            // By chance it may cost nothing, so what counts is that it ends.
            Step();
            Until(() => fighter.IsStateOn(State.STAND), "its end");
        }
        Assert.Equal([1, 2], trembles);
    }

    /// <summary>A body that he has left goes to the pool, and comes back to him or to somebody else.</summary>
    [Fact]
    public void He_takes_his_lantern_along_into_another_body()
    {
        foreach (int body in (int[])[MOSSRAM, DANCER, MOSSRAM, DANCER])
            Hero.ChangeModel(body, false);
        Assert.Single(Light.All, light => light.Kind == LightKind.Point);
    }

    [Fact]
    public void A_roll_takes_him_where_the_stick_points()
    {
        Scene.JoystickControl(Vector3.UnitX);
        Step(3);
        Data.rollHandler.DirtyData();
        Until(() => Hero.IsStateOn(State.SPRINT), "the roll");
        Assert.Equal(Vector3.UnitX, Data.rollHandler.forward);
        Until(() => Hero.IsStateOn(State.RUN), "the way on");
    }

    [Theory]
    [InlineData(BuffEffectType.ForbidSprint)]
    [InlineData(BuffEffectType.LockMove)]
    public void Nobody_rolls_who_may_not_or_cant_leave_the_spot(int effect)
    {
        Data.buffData.AddState(effect);
        Data.rollHandler.DirtyData();
        Step(3);
        Assert.True(Hero.IsStateOn(State.STAND));
    }

    /// <summary>A thumb never holds a stick quite still.</summary>
    [Fact]
    public void He_strikes_out_of_a_run_while_the_stick_turns_and_runs_on()
    {
        int frame = 0;
        void Steer()
        {
            float turn = 0.05f * frame++;
            Scene.JoystickControl(new(MathF.Sin(turn), 0, MathF.Cos(turn)));
        }
        for (int i = 0; i < 10; i++)
        {
            Steer();
            Step();
        }
        Assert.True(Hero.UseSkill(101, 1, -1, false));
        Until(() =>
        {
            Steer();
            return Hero.IsStateOn(State.SKILL);
        }, "a blow");
        Until(() =>
        {
            Steer();
            return Hero.IsStateOn(State.RUN);
        }, "the way on");
    }

    [Fact]
    public void A_quick_run_has_its_own_motion_and_ends_with_the_speed_that_he_had()
    {
        Scene.JoystickControl(Vector3.UnitX);
        Until(() => Hero.IsStateOn(State.RUN), "a run");
        float usual = Data.coreProp.GetFloatProp(PropDefine.speed, true);
        Assert.True(GetMotion(Hero, "run").Enabled);
        foreach (int _ in (int[])[1, 2])
        {
            Slide(2);
            // Twice is no faster than once.
            Slide(2);
            Assert.Equal(2.5f * usual, Data.coreProp.GetFloatProp(PropDefine.speed, true), 0.01f);
            Assert.True(GetMotion(Hero, "run_quick").Enabled);
            Slide(3);
            Assert.Equal(usual, Data.coreProp.GetFloatProp(PropDefine.speed, true), 0.01f);
        }
    }

    [Fact]
    public void Who_hides_is_half_seen_on_his_horse_too_and_when_he_gets_off()
    {
        const int MIST_CLOAK = 104, HORSE = 4;
        OpenBundles("resources_shader*");
        SetHealth(Data, HEALTH);
        Data.magicalList = [HORSE];
        Data.buffData.AddBuff(MIST_CLOAK);
        Until(() => IsHalfSeen(), "a cloak of mist");
        foreach (bool isRiding in (bool[])[true, false])
        {
            Data.coreProp.SetProp(PropDefine.rideId, isRiding ? 1 : 0);
            Until(() => Data.isRide == isRiding &&
                isRiding == (CommonHelper.FindChild(Hero.transform, KxAnimation.MOUNT_BONE) != null), "the horse");
            Step(2);
            Assert.True(IsHalfSeen());
        }
        Data.buffData.RemoveBuff(MIST_CLOAK);
        Until(() => !IsHalfSeen(), "himself");

        bool IsHalfSeen() => Array.TrueForAll(Hero.transform!.GetComponent<SkinnedMeshRenderer>()!.SharedMaterials,
            look => look!.GetFloat("_Transparency") == 0.5f);
    }

    /// <summary>It lasts two seconds, in which he can only turn.</summary>
    [Fact]
    public void In_a_rams_shape_he_gallops_and_charges_straight_ahead()
    {
        SetHealth(Data, HEALTH);
        Data.buffData.AddBuff(103);
        Until(() => CommonHelper.FindChild(Hero.transform, "Bip001 Tail") != null, "a ram");
        Scene.JoystickControl(Vector3.UnitX);
        Until(() => Hero.IsStateOn(State.RUN), "a run");
        Assert.True(GetMotion(Hero, "run_quick").Enabled);
        Scene.JoystickControl(Vector3.Zero);
        Step(3);

        Vector3 start = Hero.position, ahead = Hero.forward;
        StartSkill(Hero, 311);
        StepFor(1);
        Vector3 way = Hero.position - start;
        Assert.Equal(6.5f, Vector3.Dot(way, ahead), 0.5f);
        Assert.Equal(way.Length(), Vector3.Dot(way, ahead), 0.1f);
        Until(() => Hero.IsStateOn(State.STAND), "its end");
    }

    private void Slide(int type)
    {
        Data.rollHandler.type = type;
        Data.rollHandler.DirtyData();
        Step();
    }
}
