using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>
/// An action that is interrupted must not affect the entity later. Most tests are about the hero in a single-player game.
/// </summary>
public sealed class InterruptedActionTests : FightTest
{
    /// <summary>Stands for a throw in tests where buffs interrupt something as well.</summary>
    private const int THROW = 0;
    private const int NO_BUFF = 0;
    private const int HAT = 1;

    public InterruptedActionTests()
    {
        WaitForHero();
        Data.SetMode(EntityMode.SINGLE);
        SetHealth(Data, HEALTH);
    }

    private HeroEntity Hero => Scene.GetObjectById<HeroEntity>(HERO)!;
    private HeroData Data => Scene.GetHeroData()!;
    private PropData Props => Data.coreProp;
    private float Speed => Props.GetFloatProp(PropDefine.speed, withVariation: true);

    /// <param name="isAfterHit">True if the next part of the skill only follows after a hit.</param>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void The_next_part_of_a_skill_does_not_start_after_a_roll(bool isAfterHit)
    {
        AddRam(new(0, 0, 1.5f));
        ExpreSkillConfig skill = GetSkillRow(REAPING_TURN);
        if (isAfterHit)
            skill.hitNextPartSkill = LUNGE;
        else
            skill.nextPartSkill = LUNGE;

        StartSkill(Hero, REAPING_TURN);
        // The roll is only possible from a certain time on.
        Until(() =>
        {
            RequestRoll(Data);
            return Hero.IsStateOn(State.SPRINT);
        }, "the roll");

        for (int i = 0; i < 40; i++)
        {
            Step();
            Assert.False(Hero.IsStateOn(State.SKILL));
        }
    }

    [Fact]
    public void The_next_skill_of_a_chain_does_not_start_after_a_stop()
    {
        // From 30 % of the lunge's motion on, the player can request the next skill by using the lunge again. It starts at 70 %.
        ExpreSkillConfig lunge = GetSkillRow(LUNGE);
        lunge.recordPoint = 0.3f;
        lunge.hitBackPoint = 0.7f;
        StartSkill(Hero, LUNGE);
        StepFor(0.5 * GetMotion(Hero, "attack").Length);
        TryUseSkill(Hero, LUNGE);

        Hero.StopSkill();

        // "attack5" is the motion of the next skill.
        Until(() =>
        {
            Assert.False(GetMotion(Hero, "attack5").Enabled);
            return Hero.IsStateOn(State.STAND);
        }, "the end of the skill");
    }

    /// <summary>
    /// The motion of the gesture is in a separate file. Such a motion replaces that of the skill without an event, but the skill
    /// must end anyway.
    /// </summary>
    [Fact]
    public void A_gesture_ends_a_skill()
    {
        StartSkill(Hero, LUNGE);

        Hero.PlayDanceMotion("wave");

        Until(() => Hero.IsStateOn(State.STAND), "the end of the gesture");
        Assert.True(Hero.CanMove(isForce: false));
        StartSkill(Hero, LUNGE);
    }

    /// <param name="activity">
    /// The property that starts the activity: gathering, "impart" for meditating, a dance, or a gesture.
    /// </param>
    /// <param name="state">The state after the interruption: FLOAT after a hit, FLY after a throw, STUN, or DIE.</param>
    [Theory]
    [InlineData(PropDefine.collectState, State.FLOAT)]
    [InlineData(PropDefine.impart, State.FLOAT)]
    [InlineData(PropDefine.danceId, State.FLY)]
    [InlineData(PropDefine.impart, State.STUN)]
    [InlineData(PropDefine.impart, State.DIE)]
    [InlineData(PropDefine.emoji, State.DIE)]
    public void Hits_throws_stuns_and_death_interrupt_an_activity_at_once(string activity, int state)
    {
        Props.SetProp(activity, activity == PropDefine.collectState ? true : 1);
        Step(5);
        Assert.False(Hero.IsStateOn(State.STAND));

        switch (state)
        {
            case State.FLOAT:
                SendHit(Data, damage: 1, "float", attacker: 9, EntityType.Monster);
                break;
            case State.FLY:
                ThrowHero();
                break;
            case State.STUN:
                Data.buffData.AddBuff(STUNNED);
                break;
            default:
                Props.SetProp(PropDefine.hp, 0L);
                break;
        }
        Step(3);

        Assert.Equal(state, Hero.GetCurState());
    }

    [Fact]
    public void A_skill_that_a_dead_player_received_does_not_start_after_the_revival()
    {
        PlayerEntity dancer = AddPlayer(DANCER, new(3, 0, 0));
        FightData data = GetFightData(dancer);
        SetHealth(data, 0);
        Until(() => dancer.IsStateOn(State.DIE), "the death");

        // The player can't use a skill now, and an order from a server has no effect either.
        Assert.False(TryUseSkill(dancer, LUNGE));
        data.skillHandler.skillData = new() { skillID = LUNGE, skillLvl = 1, forward = Vector3.UnitZ, pos = dancer.position };
        data.skillHandler.UseSkill();

        SetHealth(data, HEALTH);
        Until(() => dancer.IsStateOn(State.STAND), "the revival");
        Step(5);
        Assert.True(dancer.IsStateOn(State.STAND));
    }

    /// <param name="activity">The property that starts the activity: a gesture, "impart" for meditating, or a dance.</param>
    [Theory]
    [InlineData(PropDefine.emoji)]
    [InlineData(PropDefine.impart)]
    [InlineData(PropDefine.danceId)]
    public void A_jump_ends_an_activity(string activity)
    {
        Props.SetProp(activity, 1);
        Step(5);

        Props.SetProp(PropDefine.jumpId, 1);

        Until(() => Hero.IsStateOn(State.JUMP), "the jump");
        Until(() => Hero.IsStateOn(State.STAND), "the end of the jump");
        Assert.True(Hero.CanMove(isForce: false));
    }

    /// <param name="isPaused">True if the state machine is paused, so that the jump can't start for some frames.</param>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void After_a_jump_that_was_cancelled_before_its_start_the_hero_can_run(bool isPaused)
    {
        Hero.PauseSM(isPaused);
        Props.SetProp(PropDefine.jumpId, 1);
        Scene.JoystickControl(Vector3.UnitX);
        Step(isPaused ? 3 : 0);

        Props.SetProp(PropDefine.jumpId, 0);
        Hero.PauseSM(isPaused: false);
        Step(2);

        Assert.True(Hero.IsStateOn(State.RUN));
    }

    [Fact]
    public void A_rolling_hero_cannot_run_even_if_a_jump_was_cancelled()
    {
        RequestRoll(Data);
        Until(() => Hero.IsStateOn(State.SPRINT), "the roll");

        Props.SetProp(PropDefine.jumpId, 1);
        Props.SetProp(PropDefine.jumpId, 0);

        Assert.False(Hero.CanMove(isForce: false));
    }

    private void ThrowHero() => Data.flyHandler.DirtyData();

    /// <param name="cause">A buff, or <see cref="THROW"/>.</param>
    [Theory]
    [InlineData(STUNNED)]
    [InlineData(FROZEN)]
    [InlineData(THROW)]
    public void A_hero_who_cannot_mount_now_does_so_when_it_stands_again(int cause)
    {
        Data.magicalList = [PONY_ITEM];
        if (cause == THROW)
            ThrowHero();
        else
            Data.buffData.AddBuff(cause);
        Step(3);
        int state = Hero.GetCurState();

        Props.SetProp(PropDefine.rideId, 1);
        Step(5);
        Assert.False(Data.isRide);
        Assert.Equal(state, Hero.GetCurState());

        Until(() => Data.isRide, "the mount");
        Scene.JoystickControl(Vector3.UnitX);
        Until(() => Hero.position.X > 1, "the ride");
    }

    /// <summary>In a straight move, which ignores obstacles, a tween moves the entity.</summary>
    /// <param name="buff">The buff that stops the move, or <see cref="NO_BUFF"/> if the move is stopped directly.</param>
    [Theory]
    [InlineData(STUNNED)]
    [InlineData(FROZEN)]
    [InlineData(NO_BUFF)]
    public void A_straight_move_does_not_continue_after_a_stop(int buff)
    {
        Hero.MoveToPoint(new(0, 0, 12), isForce: false, isIngroneObstruct: true);
        Until(() => Hero.position.Z > 1, "the move");

        if (buff == NO_BUFF)
            Hero.StopMove();
        else
            Data.buffData.AddBuff(buff);
        Until(() => !Hero.IsStateOn(State.RUN), "the stop");

        Vector3 position = Hero.position;
        Step(10);
        Assert.Equal(position, Hero.position);
    }

    /// <summary>The model of the driver shows the passenger.</summary>
    [Fact]
    public void A_passenger_in_the_heros_team_stays_hidden()
    {
        const long TEAM = 5;
        const int SECOND_SEAT = 2;
        PlayerEntity passenger = AddPlayer(ARCHER, new(2, 0, 0));
        EntityData data = GetData(passenger);
        data.coreProp.SetProp(PropDefine.teamId, TEAM);
        Props.SetProp(PropDefine.teamId, TEAM);
        data.coreProp.SetProp(PropDefine.passengerId, SECOND_SEAT);
        data.coreProp.SetProp(PropDefine.driverId, HERO);
        Step();
        Assert.False(passenger.isActive);

        // The end of another reason for hiding doesn't show the passenger.
        data.isInHide = true;
        Step(3);
        data.isInHide = false;
        Step(3);
        Assert.False(passenger.isActive);

        data.coreProp.SetProp(PropDefine.driverId, 0L);
        Assert.True(passenger.isActive);
    }

    [Theory]
    [InlineData(STUNNED)]
    [InlineData(FROZEN)]
    public void A_hero_runs_on_after_a_buff_that_held_it_if_the_player_still_holds_the_joystick(int buff)
    {
        Scene.JoystickControl(Vector3.UnitX);
        Step(3);

        Data.buffData.AddBuff(buff);

        Until(() => !Hero.IsStateOn(State.RUN), "the effect of the buff");
        Until(() => Hero.IsStateOn(State.RUN), "the run after the buff");
    }

    [Fact]
    public void A_new_speed_during_a_quick_run_applies_when_the_quick_run_is_over()
    {
        const int START_QUICK_RUN = 2, END_QUICK_RUN = 3;
        const float NEW_SPEED = 6;
        KxLuaWrapper.RoleSlide(HERO, START_QUICK_RUN);
        float quickSpeed = Speed;

        // The quick run gets faster, too.
        Props.SetProp(PropDefine.speed, NEW_SPEED);
        Assert.True(Speed > quickSpeed);

        KxLuaWrapper.RoleSlide(HERO, END_QUICK_RUN);
        Assert.Equal(NEW_SPEED, Speed, 0.01f);
    }

    [Fact]
    public void Speed_changes_by_a_mount_and_by_a_buff_end_separately()
    {
        // The buff adds this to the speed, in metres per second.
        const float TAILWIND_SPEED = 3;
        Data.magicalList = [PONY_ITEM];
        float originalSpeed = Speed;
        Props.SetProp(PropDefine.rideId, 1);
        Until(() => Data.isRide, "the mount");
        float ridingSpeed = Speed;

        Data.buffData.AddBuff(TAILWIND);
        Assert.Equal(ridingSpeed + TAILWIND_SPEED, Speed, 0.01f);
        Data.buffData.RemoveBuff(TAILWIND);
        Assert.Equal(ridingSpeed, Speed, 0.01f);

        Props.SetProp(PropDefine.rideId, 0);
        Until(() => !Data.isRide, "the end of the ride");
        Assert.Equal(originalSpeed, Speed, 0.01f);
    }

    /// <summary>Rams have no motion for meditating, so they stand instead.</summary>
    [Fact]
    public void A_hero_goes_on_meditating_during_and_after_a_transformation()
    {
        Props.SetProp(PropDefine.impart, 1);
        Until(() => IsPlaying("meditation"), "the meditation");

        Data.buffData.AddBuff(RAMS_COAT);
        Until(() => Hero.isActive && IsPlaying("stand"), "a standing ram");

        Data.buffData.RemoveBuff(RAMS_COAT);
        Until(() => Hero.isActive && IsPlaying("meditation"), "the meditation again");
    }

    /// <summary>Rams have no gestures, so they stand instead.</summary>
    [Fact]
    public void A_gesture_that_starts_during_a_transformation_becomes_visible_after_it()
    {
        Data.buffData.AddBuff(RAMS_COAT);
        Until(() => Hero.isActive && IsPlaying("stand"), "a ram");
        Props.SetProp(PropDefine.emoji, 1);
        Until(() => Hero.IsStateOn(State.EMOJI), "the gesture");
        Assert.True(IsPlaying("stand"));

        Data.buffData.RemoveBuff(RAMS_COAT);
        Until(() => Hero.isActive && IsPlaying("wave"), "the visible gesture");

        Data.buffData.AddBuff(RAMS_COAT);
        Until(() => Hero.isActive && IsPlaying("stand"), "a ram again");
    }

    private bool IsPlaying(string motion) => GetMotion(Hero, motion) is { Enabled: true };

    [Theory]
    [InlineData(EntityType.Player)]
    [InlineData(EntityType.Hero)]
    public void A_player_with_a_lantern_has_one_lantern_whatever_else_changes(int type)
    {
        const int LANTERN = 9;
        if (type == EntityType.Hero)
        {
            Scene.RemoveEntity(HERO);
            Until(() => !Scene.IsEntityExist(HERO), "the removal of the old hero");
        }
        PlayerEntity player = AddEntity<PlayerEntity>(new PlayerCoreData
        {
            id = type == EntityType.Hero ? HERO : 0, etype = type, configID = DANCER, prof = DANCER, magicalList = [LANTERN],
        });
        EntityData data = GetData(player);
        Step(5);
        // The lantern is an entity of its own that follows the player.
        long lantern = Assert.Single(FindFollowers());

        data.magicalList = [LANTERN, HAT];
        data.isInHide = true;
        Step(3);
        data.isInHide = false;
        Step(3);
        Assert.Equal([lantern], FindFollowers());

        data.magicalList = [HAT];
        Step(3);
        Assert.Empty(FindFollowers());

        // Also finds followers that the player has lost track of. They got their IDs soon after the player.
        IEnumerable<long> FindFollowers() => Enumerable.Range(0, 60).Select(i => player.id + i)
            .Concat(data.createHandler.GetFollowList())
            .Distinct()
            .Where(id => Scene.GetObjectById<FollowEntity>(id) is not null);
    }

    [Fact]
    public void A_player_who_was_transformed_while_hidden_wears_its_items_again()
    {
        PlayerEntity dancer = AddPlayer(DANCER, new(3, 0, 0));
        FightData data = GetFightData(dancer);
        int verticesWithoutHat = CountVertices();
        data.magicalList = [HAT];
        Until(() => CountVertices() != verticesWithoutHat, "the hat");
        int verticesWithHat = CountVertices();

        data.isInHide = true;
        data.buffData.AddBuff(RAMS_COAT);
        Step(2);
        data.buffData.RemoveBuff(RAMS_COAT);
        data.isInHide = false;

        Until(() => dancer.isActive && CountVertices() == verticesWithHat, "the hat again");

        int CountVertices() =>
            dancer.transform!.SceneObject.GetComponent<SkinnedMeshRenderer>()!.Mesh!.VertexCount;
    }

    /// <summary>This happens at a wall, or if the server has moved the player back.</summary>
    [Fact]
    public void A_roll_can_end_at_the_same_point_as_the_last_one()
    {
        Vector3 start = new(3, 0, 0);
        Vector3 end = new(3, 0, 3);
        PlayerEntity dancer = AddPlayer(DANCER, start);
        RollHandler roll = ((PlayerData)GetData(dancer)).rollHandler;
        roll.pos = end;
        for (int i = 0; i < 2; i++)
        {
            dancer.UpdateToPoint(start);
            roll.DirtyData();
            Until(() => dancer.IsStateOn(State.SPRINT), "the roll");
            Until(() => dancer.IsStateOn(State.STAND), "the end of the roll");
            Assert.Equal(end.Z, dancer.position.Z, 0.1f);
        }
    }
}
