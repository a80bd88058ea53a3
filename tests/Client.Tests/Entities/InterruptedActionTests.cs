using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>Whatever cuts off what somebody does leaves nothing behind that would hold or surprise him later.</summary>
public sealed class InterruptedActionTests : FightTest
{
    private const int LUNGE = 101, REAPING_TURN = 102, HORSE = 4, STUNNED = 201, FROZEN = 202;

    /// <summary>He plays alone.</summary>
    public InterruptedActionTests()
    {
        Until(() => Hero is { isActive: true }, "the hero");
        Data.SetMode(EntityMode.SINGLE);
        SetHealth(Data, HEALTH);
    }

    private HeroEntity Hero => Scene.GetObjectById<HeroEntity>(HERO)!;
    private HeroData Data => Scene.GetHeroData()!;
    private PropData Props => Data.coreProp;

    /// <summary>Nor to what would follow a hit.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Who_rolls_out_of_a_skill_doesnt_come_back_to_its_next_part(bool isAfterHit)
    {
        AddRam(new(0, 0, 1.5f));
        ExpreSkillConfig skill = GetSkillRow(REAPING_TURN);
        if (isAfterHit)
            skill.hitNextPartSkill = LUNGE;
        else
            skill.nextPartSkill = LUNGE;
        StartSkill(Hero, REAPING_TURN);
        Until(() =>
        {
            Data.rollHandler.DirtyData();
            return Hero.IsStateOn(State.SPRINT);
        }, "his roll");
        for (int i = 0; i < 40; i++)
        {
            Step();
            Assert.False(Hero.IsStateOn(State.SKILL));
        }
    }

    /// <summary>Whoever asks for that in time, and then wants something else.</summary>
    [Fact]
    public void No_other_blow_follows_once_the_chain_is_stopped()
    {
        StartSkill(Hero, LUNGE);
        Until(() => !Hero.IsStateOn(State.SKILL) || GetMotion(Hero, "attack").Time > 0.67f);
        Hero.UseSkill(LUNGE, 1, -1, false);
        Hero.StopSkill();
        Until(() =>
        {
            Assert.False(GetMotion(Hero, "attack5").Enabled);
            return Hero.IsStateOn(State.STAND);
        }, "its end");
    }

    /// <summary>The gesture comes out of a file of its own.</summary>
    [Fact]
    public void A_gesture_in_the_middle_of_a_skill_ends_it()
    {
        StartSkill(Hero, LUNGE);
        Hero.PlayDanceMotion("wave");
        Until(() => Hero.IsStateOn(State.STAND), "its end");
        Assert.True(Hero.CanMove(false));
        StartSkill(Hero, LUNGE);
    }

    [Theory]
    [InlineData(PropDefine.collectState, State.FLOAT)]
    [InlineData(PropDefine.impart, State.FLOAT)]
    [InlineData(PropDefine.danceId, State.FLY)]
    [InlineData(PropDefine.impart, State.STUN)]
    [InlineData(PropDefine.impart, State.DIE)]
    [InlineData(PropDefine.emoji, State.DIE)]
    public void What_comes_over_him_while_he_rests_does_so_at_once(string pastime, int state)
    {
        Props.SetProp(pastime, pastime == PropDefine.collectState ? true : 1);
        Step(5);
        Assert.False(Hero.IsStateOn(State.STAND));
        if (state == State.FLOAT)
            Data.coreData.behitBox.Damage(
                9, 1, false, false, false, 0, true, new() { targetMotion = "float" }, EntityType.Monster, false, true);
        else if (state == State.FLY)
            Data.flyHandler.DirtyData();
        else if (state == State.STUN)
            Data.buffData.AddBuff(STUNNED);
        else
            Props.SetProp(PropDefine.hp, 0L);
        Step(3);
        Assert.Equal(state, Hero.GetCurState());
    }

    [Fact]
    public void The_dead_begin_no_blow_for_when_they_live_again()
    {
        PlayerEntity dancer = AddPlayer(DANCER, new(3, 0, 0));
        FightData data = GetFightData(dancer);
        SetHealth(data, 0);
        Until(() => dancer.IsStateOn(State.DIE), "his death");
        Assert.False(dancer.UseSkill(LUNGE, 1, -1, false));
        data.skillHandler.skillData = new() { skillID = LUNGE, skillLvl = 1, forward = Vector3.UnitZ, pos = dancer.position };
        data.skillHandler.UseSkill();
        SetHealth(data, HEALTH);
        Until(() => dancer.IsStateOn(State.STAND), "his new life");
        Step(5);
        Assert.True(dancer.IsStateOn(State.STAND));
    }

    [Theory]
    [InlineData(PropDefine.emoji)]
    [InlineData(PropDefine.impart)]
    [InlineData(PropDefine.danceId)]
    public void He_jumps_out_of_whatever_he_passes_the_time_with(string pastime)
    {
        Props.SetProp(pastime, 1);
        Step(5);
        Props.SetProp(PropDefine.jumpId, 1);
        Until(() => Hero.IsStateOn(State.JUMP), "his jump");
        Until(() => Hero.IsStateOn(State.STAND), "its end");
        Assert.True(Hero.CanMove(false));
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_jump_that_is_called_off_before_it_begins_gives_the_stick_back(bool isPaused)
    {
        Hero.PauseSM(isPaused);
        Props.SetProp(PropDefine.jumpId, 1);
        Scene.JoystickControl(Vector3.UnitX);
        Step(isPaused ? 3 : 0);
        Props.SetProp(PropDefine.jumpId, 0);
        Hero.PauseSM(false);
        Step(2);
        Assert.True(Hero.IsStateOn(State.RUN));

        Data.rollHandler.DirtyData();
        Until(() => Hero.IsStateOn(State.SPRINT), "his roll");
        Props.SetProp(PropDefine.jumpId, 1);
        Props.SetProp(PropDefine.jumpId, 0);
        Assert.False(Hero.CanMove(false));
    }

    /// <summary>He mounts when he stands again, and can ride then.</summary>
    [Theory]
    [InlineData(STUNNED)]
    [InlineData(FROZEN)]
    [InlineData(0)]
    public void Who_is_to_mount_while_something_holds_him_does_so_afterwards(int buff)
    {
        Data.magicalList = [HORSE];
        if (buff == 0)
            Data.flyHandler.DirtyData();
        else
            Data.buffData.AddBuff(buff);
        Step(3);
        int state = Hero.GetCurState();
        Props.SetProp(PropDefine.rideId, 1);
        Step(5);
        Assert.Equal((false, state), (Data.isRide, Hero.GetCurState()));
        Until(() => Data.isRide, "his horse");
        Scene.JoystickControl(Vector3.UnitX);
        Until(() => Hero.position.X > 1, "his ride");
    }

    /// <summary>No feet take him there, but what holds them holds him.</summary>
    [Theory]
    [InlineData(STUNNED)]
    [InlineData(FROZEN)]
    [InlineData(0)]
    public void Who_is_stopped_on_his_way_straight_to_a_point_stays_there(int buff)
    {
        Hero.MoveToPoint(new(0, 0, 12), false, true);
        Until(() => Hero.position.Z > 1, "his way");
        if (buff == 0)
            Hero.StopMove();
        else
            Data.buffData.AddBuff(buff);
        Until(() => !Hero.IsStateOn(State.RUN), "what stops him");
        Vector3 place = Hero.position;
        Step(10);
        Assert.Equal(place, Hero.position);
    }

    /// <summary>Those on his side see through him, but not beside the horse on which he rides along.</summary>
    [Fact]
    public void Who_is_carried_is_not_seen_by_his_team_either()
    {
        PlayerEntity other = AddPlayer(ARCHER, new(2, 0, 0));
        GetData(other).coreProp.SetProp(PropDefine.teamId, 5L);
        Props.SetProp(PropDefine.teamId, 5L);
        GetData(other).coreProp.SetProp(PropDefine.passengerId, 2);
        GetData(other).coreProp.SetProp(PropDefine.driverId, HERO);
        Step();
        Assert.False(other.isActive);
        // They look away for a moment.
        GetData(other).isInHide = true;
        Step(3);
        GetData(other).isInHide = false;
        Step(3);
        Assert.False(other.isActive);
        GetData(other).coreProp.SetProp(PropDefine.driverId, 0L);
        Assert.True(other.isActive);
    }

    /// <summary>He didn't let go of the stick.</summary>
    [Theory]
    [InlineData(STUNNED)]
    [InlineData(FROZEN)]
    public void Who_is_held_runs_on_by_himself_afterwards(int buff)
    {
        Scene.JoystickControl(Vector3.UnitX);
        Step(3);
        Data.buffData.AddBuff(buff);
        Until(() => !Hero.IsStateOn(State.RUN), "what holds him");
        Until(() => Hero.IsStateOn(State.RUN), "his way on");
    }

    [Fact]
    public void A_speed_that_is_told_during_a_quick_run_is_his_afterwards()
    {
        const int QUICK = 2, USUAL = 3;
        KxLuaWrapper.RoleSlide(HERO, QUICK);
        float boost = Props.GetFloatProp(PropDefine.speed, true);
        Props.SetProp(PropDefine.speed, 6f);
        Assert.True(Props.GetFloatProp(PropDefine.speed, true) > boost);
        KxLuaWrapper.RoleSlide(HERO, USUAL);
        Assert.Equal(6, Props.GetFloatProp(PropDefine.speed, true), 0.01f);
    }

    [Fact]
    public void Wind_that_comes_and_goes_while_he_rides_doesnt_make_his_horse_faster()
    {
        const int TAILWIND = 101;
        Data.magicalList = [HORSE];
        float usual = Props.GetFloatProp(PropDefine.speed, true);
        Props.SetProp(PropDefine.rideId, 1);
        Until(() => Data.isRide, "his horse");
        float riding = Props.GetFloatProp(PropDefine.speed, true);
        Data.buffData.AddBuff(TAILWIND);
        Assert.Equal(riding + 3, Props.GetFloatProp(PropDefine.speed, true), 0.01f);
        Data.buffData.RemoveBuff(TAILWIND);
        Assert.Equal(riding, Props.GetFloatProp(PropDefine.speed, true), 0.01f);
        Props.SetProp(PropDefine.rideId, 0);
        Until(() => !Data.isRide, "his feet");
        Assert.Equal(usual, Props.GetFloatProp(PropDefine.speed, true), 0.01f);
    }

    /// <summary>A beast has no motion for it, and plays another one.</summary>
    [Fact]
    public void Who_is_somebody_else_for_a_while_rests_as_each_of_them_does()
    {
        const int COAT = 103;
        Props.SetProp(PropDefine.impart, 1);
        Until(() => IsPlaying("meditation"), "his rest");
        Data.buffData.AddBuff(COAT);
        Until(() => Hero.isActive && IsPlaying("stand"), "a ram that rests");
        Data.buffData.RemoveBuff(COAT);
        Until(() => Hero.isActive && IsPlaying("meditation"), "his own rest");
    }

    /// <summary>He begins it as a beast, which has no gestures, and goes on with it as himself.</summary>
    [Fact]
    public void Who_waves_until_he_is_himself_again_goes_on_waving()
    {
        const int COAT = 103;
        Data.buffData.AddBuff(COAT);
        Until(() => Hero.isActive && IsPlaying("stand"), "a ram");
        Props.SetProp(PropDefine.emoji, 1);
        Until(() => Hero.IsStateOn(State.EMOJI), "his gesture");
        Assert.True(IsPlaying("stand"));
        Data.buffData.RemoveBuff(COAT);
        Until(() => Hero.isActive && IsPlaying("wave"), "his own gesture");
        Data.buffData.AddBuff(COAT);
        Until(() => Hero.isActive && IsPlaying("stand"), "a ram again");
    }

    private bool IsPlaying(string motion) => GetMotion(Hero, motion) is { Enabled: true };

    /// <summary>Whatever else changes about him as he comes, and later.</summary>
    [Theory]
    [InlineData(EntityType.Player)]
    [InlineData(EntityType.Hero)]
    public void One_lantern_follows_whoever_has_one(int type)
    {
        const int LANTERN = 9, HAT = 1;
        if (type == EntityType.Hero)
        {
            Scene.RemoveEntity(HERO);
            Until(() => !Scene.IsEntityExist(HERO), "his end");
        }
        PlayerEntity one = AddEntity<PlayerEntity>(new PlayerCoreData
        {
            id = type == EntityType.Hero ? HERO : 0, etype = type, configID = DANCER, prof = DANCER, magicalList = [LANTERN],
        });
        EntityData data = GetData(one);
        Step(5);
        long lantern = Assert.Single(Followers());
        data.magicalList = [LANTERN, HAT];
        data.isInHide = true;
        Step(3);
        data.isInHide = false;
        Step(3);
        Assert.Equal([lantern], Followers());
        data.magicalList = [HAT];
        Step(3);
        Assert.Empty(Followers());

        IEnumerable<long> Followers() => Enumerable.Range(0, 60).Select(i => one.id + i)
            .Concat(data.createHandler.GetFollowList()).Distinct().Where(id => Scene.GetObjectById<FollowEntity>(id) is not null);
    }

    /// <summary>There was no room for him in the picture.</summary>
    [Fact]
    public void Who_was_somebody_else_while_nobody_saw_him_has_his_clothes_back()
    {
        const int HAT = 1, COAT = 103;
        PlayerEntity dancer = AddPlayer(DANCER, new(3, 0, 0));
        FightData data = GetFightData(dancer);
        int bare = SizeOf(dancer);
        data.magicalList = [HAT];
        Until(() => SizeOf(dancer) != bare, "his hat");
        int size = SizeOf(dancer);
        data.isInHide = true;
        data.buffData.AddBuff(COAT);
        Step(2);
        data.buffData.RemoveBuff(COAT);
        data.isInHide = false;
        Until(() => dancer.isActive && SizeOf(dancer) == size, "his hat again");

        static int SizeOf(PlayerEntity player) =>
            player.transform!.SceneObject.GetComponent<SkinnedMeshRenderer>()!.Mesh!.VertexCount;
    }

    /// <summary>Against a wall, or after he was put back.</summary>
    [Fact]
    public void A_roll_may_end_where_the_last_one_did()
    {
        PlayerEntity dancer = AddPlayer(DANCER, new(3, 0, 0));
        RollHandler roll = ((PlayerData)GetData(dancer)).rollHandler;
        roll.pos = new(3, 0, 3);
        for (int i = 0; i < 2; i++)
        {
            dancer.UpdateToPoint(new(3, 0, 0));
            roll.DirtyData();
            Until(() => dancer.IsStateOn(State.SPRINT), "his roll");
            Until(() => dancer.IsStateOn(State.STAND), "its end");
            Assert.Equal(3, dancer.position.Z, 0.1f);
        }
    }
}
