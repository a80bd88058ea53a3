using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>
/// Fights about which a server decides. The client only shows them. A dancer is at the origin, and a ram 1.5 metres in front
/// of the dancer.
/// </summary>
public sealed class ServerFightTests : FightTest
{
    private const long DANCER_ID = 7;
    private const long RAM_ID = 8;
    private const long OTHER_ID = 9;

    /// <summary>The speed of walking entities in metres per second.</summary>
    private const float SPEED = 5;
    /// <summary>The duration of long buffs in milliseconds.</summary>
    private const int LONG_DURATION = 60_000;

    // Effects.
    private const int SPARKS = 1;
    private const int MARKER = 4;
    private const int AIM = 46;

    private readonly PlayerEntity mDancer;
    private readonly MonsterEntity mRam;

    public ServerFightTests()
    {
        mDancer = AddPlayer(DANCER, id: DANCER_ID);
        mRam = AddRam(new(0, 0, 1.5f), RAM_ID);
    }

    [Fact]
    public void A_skill_from_the_server_plays_at_the_given_position_and_hurts_nobody()
    {
        SendSkill(mDancer, REAPING_TURN, new(1, 0, 0), forward: Vector3.UnitX);

        Until(() => mDancer.IsStateOn(State.SKILL));
        Assert.Equal(1, mDancer.forward.X, 0.01f);
        Step(10);
        Assert.Equal(1, mDancer.position.X, 0.05f);
        Assert.Empty(RecordLosses(mRam, seconds: 1.5));
        Assert.Equal(State.STAND, mDancer.GetCurState());
    }

    [Fact]
    public void A_skill_that_the_server_sends_twice_does_not_start_again()
    {
        SendSkill(mDancer, REAPING_TURN, new(1, 0, 0), forward: Vector3.UnitX);
        Until(() => mDancer.IsStateOn(State.SKILL));
        Step(10);
        float motionTime = GetMotion(mDancer, "attack2").Time;

        // This repeats the last order.
        GetFightData(mDancer).skillHandler.UseSkill();
        Step();

        Assert.True(GetMotion(mDancer, "attack2").Time > motionTime);
    }

    [Fact]
    public void The_server_can_stop_a_skill()
    {
        SendSkill(mDancer, REAPING_TURN, new(1, 0, 0), forward: Vector3.UnitX);
        Until(() => mDancer.IsStateOn(State.SKILL));

        GetFightData(mDancer).skillHandler.StopAttack();
        Step(2);

        Assert.Equal(State.STAND, mDancer.GetCurState());
    }

    /// <summary>Scripts need these events to play sounds.</summary>
    [Fact]
    public void Each_skill_raises_an_event_even_if_it_follows_another_one_directly()
    {
        const int SECOND_LUNGE = 111;
        int skillEvents = 0;
        GetData(mDancer).stateData.Bind(node =>
        {
            if (((StateData)node).state == State.SKILL)
                skillEvents++;
        });

        foreach (int skill in (int[])[LUNGE, SECOND_LUNGE])
        {
            SendSkill(mDancer, skill, default, Vector3.UnitZ);
            Step(10);
        }

        Assert.Equal(2, skillEvents);
    }

    /// <summary>The archer shoots about once a second, but the events arrive at irregular intervals.</summary>
    [Fact]
    public void Each_shot_of_an_archer_is_visible()
    {
        const int RUNE_SHOT = 202, SHOTS = 5;
        int arrows = 0;
        Scene.CreateListeners().Listen(MgrEvent.OnRegEntity, (long id, bool isLook) =>
        {
            if (Scene.GetEntityData(id) is BulletData)
                arrows++;
        });
        PlayerEntity archer = AddPlayer(ARCHER, new(3, 0, 0), OTHER_ID);

        SkillHandler handler = GetFightData(archer).skillHandler;
        handler.skillData = new() { skillID = RUNE_SHOT, skillLvl = 1, step = 1, pos = archer.position, forward = Vector3.UnitX };

        for (int shot = 0; shot < SHOTS; shot++)
        {
            handler.UseSkill();
            StepFor(shot % 2 == 0 ? 0.88 : 1.1);
        }
        StepFor(0.5);

        Assert.Equal(SHOTS, arrows);
    }

    [Fact]
    public void A_skill_can_move_an_entity_sideways_without_turning_it()
    {
        // A skill of the class "MoveRotate" moves its user without turning it. Its data is the speed in metres per second.
        const float SKILL_SPEED = 3;
        ExpreSkillConfig row = GetSkillRow(REAPING_TURN);
        row.specialSkillClass = "MoveRotate";
        row.specialSkillData = "[3]";
        SendSkill(mDancer, REAPING_TURN, mDancer.position, forward: Vector3.UnitZ);
        Until(() => mDancer.IsStateOn(State.SKILL));

        // In 10 frames, the dancer moves by about one metre, along x.
        GetData(mDancer).moveHandler.SetTaget(new(2, 0, 0), SKILL_SPEED);
        Step(10);

        Assert.InRange(mDancer.position.X, 0.5f, 1.1f);
        // It still faces along z.
        Assert.Equal(1, mDancer.forward.Z, 0.01f);
    }

    /// <summary>The server sends the damage and the new health in separate events.</summary>
    [Fact]
    public void A_hit_by_itself_only_makes_its_target_stagger()
    {
        SendHitToRam();
        Step();
        Assert.Equal(State.RIGIDITY, mRam.GetCurState());
        Assert.Equal(HEALTH, GetHealth(mRam));

        Until(() => mRam.IsStateOn(State.STAND));
    }

    [Theory]
    [InlineData("hit_slight", State.RigiditySlight)]
    [InlineData("hit", State.RIGIDITY)]
    [InlineData("float", State.FLOAT)]
    public void Damage_from_the_server_causes_the_motion_and_the_sound_of_its_hit(string motion, int expectedState)
    {
        var damage = new DamageInfo
        {
            hitId = DANCER_ID, eid = RAM_ID, damage = 30, hitBox = new() { targetMotion = motion, hitEffectId = SPARKS },
        };

        Assert.True(new PushMgr(Scene).HandlerOneDamagePack(damage));

        Assert.NotNull(mRam.transform!.GetComponent<AudioSource>().OrNull());
        Step();
        Assert.Equal(expectedState, mRam.GetCurState());
    }

    /// <summary>Hits that only make an entity stagger don't stop it on the server, so it reaches its goal there.</summary>
    [Fact]
    public void Hits_do_not_prevent_an_entity_from_reaching_its_goal()
    {
        const float GOAL_Z = 3.5f;
        GetData(mRam).coreProp.SetProp(PropDefine.speed, 3f);
        SendHitToRam();
        Step();

        mRam.SetGoal(new(0, 0, GOAL_Z), Vector3.UnitX);
        for (int i = 0; i < 4; i++)
        {
            Step(10);
            SendHitToRam();
        }

        Assert.Equal(GOAL_Z, mRam.position.Z, 0.1f);
        Until(() => mRam.forward.X > 0.99f);
    }

    /// <summary>After a long frame, the client can receive both at once.</summary>
    [Fact]
    public void An_entity_that_receives_a_skill_and_a_goal_first_uses_the_skill()
    {
        // The dancer is already running in the direction of the goal, so it could simply run on.
        Vector3 goal = new(-5, 0, 0);
        GetData(mDancer).coreProp.SetProp(PropDefine.speed, SPEED);
        mDancer.MoveToPoint(new(-8, 0, 0), isForce: true, isIngroneObstruct: false);
        Until(() => mDancer.IsStateOn(State.RUN));
        Step(5);

        SendSkill(mDancer, REAPING_TURN, mDancer.position, -Vector3.UnitX);
        mDancer.SetGoal(goal, Vector3.UnitZ);

        Until(() => mDancer.IsStateOn(State.SKILL), "the skill");
        Assert.True(Vector3.Distance(mDancer.position, goal) > 2, "the skill starts only at the goal");
        Until(() => mDancer.IsStateOn(State.STAND) && Vector3.Distance(mDancer.position, goal) < 0.5f, "the goal");
    }

    public enum EntityAction
    {
        Skill,
        Roll,
        Throw,
        Jump,
        /// <summary>The entity is placed somewhere else.</summary>
        Placement,
        Stop,
    }

    /// <param name="isRollPending">True if the entity rolls first, so that it isn't on its way to the goal yet.</param>
    [Theory]
    [InlineData(EntityAction.Skill, false)]
    [InlineData(EntityAction.Skill, true)]
    [InlineData(EntityAction.Roll, false)]
    [InlineData(EntityAction.Roll, true)]
    [InlineData(EntityAction.Throw, false)]
    [InlineData(EntityAction.Throw, true)]
    [InlineData(EntityAction.Jump, false)]
    [InlineData(EntityAction.Jump, true)]
    [InlineData(EntityAction.Placement, false)]
    [InlineData(EntityAction.Placement, true)]
    [InlineData(EntityAction.Stop, false)]
    [InlineData(EntityAction.Stop, true)]
    public void A_new_action_cancels_an_earlier_goal(EntityAction action, bool isRollPending)
    {
        var goal = new Vector3(-5, 0, 0);
        GetData(mDancer).coreProp.SetProp(PropDefine.speed, SPEED);
        if (isRollPending)
            SendAction(EntityAction.Roll);
        mDancer.SetGoal(goal, Vector3.UnitZ);
        if (!isRollPending)
            Step(5);

        SendAction(action);
        Step(5);
        Until(() => mDancer.IsStateOn(State.STAND), "the end of the action");
        Step(60);

        Assert.True(Vector3.Distance(mDancer.position, goal) > 2, $"the dancer is at {mDancer.position}");
    }

    /// <summary>Sends an action that leads the dancer away from negative x.</summary>
    private void SendAction(EntityAction action)
    {
        FightData data = GetFightData(mDancer);
        switch (action)
        {
            case EntityAction.Skill:
                data.skillHandler.skillData = new()
                {
                    skillID = REAPING_TURN, skillLvl = 1, pos = mDancer.position, forward = Vector3.UnitX,
                };
                data.skillHandler.UseSkill();
                break;
            case EntityAction.Roll:
                data.rollHandler.pos = mDancer.position + Vector3.UnitX;
                data.rollHandler.DirtyData();
                break;
            case EntityAction.Throw:
                SendThrow(data, mDancer.position + Vector3.UnitX, seconds: 0.2f);
                break;
            case EntityAction.Jump:
                data.coreProp.SetProp(PropDefine.jumpId, 1);
                break;
            case EntityAction.Placement:
                mDancer.position = Vector3.UnitX;
                break;
            default:
                KxLuaWrapper.RoleStop(DANCER_ID);
                break;
        }
    }

    /// <summary>After a long frame, the client can receive both at once. The server doesn't send the goal again.</summary>
    [Fact]
    public void An_entity_that_is_stunned_when_it_receives_a_goal_goes_there_afterwards()
    {
        GetData(mDancer).coreProp.SetProp(PropDefine.speed, SPEED);
        Step(5);

        mDancer.SetGoal(new(-5, 0, 0), Vector3.UnitZ);
        GetFightData(mDancer).buffData.AddBuff(STUNNED, layer: 1, elapsed: 0, duration: 500, creator: 0);

        AssertDancerReaches(new(-5, 0, 0));
    }

    [Fact]
    public void An_entity_that_receives_a_goal_with_the_end_of_a_transformation_goes_there()
    {
        BuffData buffs = GetFightData(mDancer).buffData;
        GetData(mDancer).coreProp.SetProp(PropDefine.speed, SPEED);
        buffs.AddBuff(RAMS_COAT, layer: 1, elapsed: 0, LONG_DURATION, creator: 0);
        Step(5);

        mDancer.SetGoal(new(-5, 0, 0), Vector3.UnitZ);
        buffs.RemoveBuff(RAMS_COAT);

        AssertDancerReaches(new(-5, 0, 0));
    }

    private void AssertDancerReaches(Vector3 goal)
    {
        Until(() => mDancer.IsStateOn(State.STAND) && Vector3.Distance(mDancer.position, goal) < 0.5f);
        Until(() => mDancer.forward.Z > 0.99f);
    }

    [Fact]
    public void An_entity_that_meditates_before_it_has_reached_its_goal_does_so_at_the_goal()
    {
        PropData props = GetData(mDancer).coreProp;
        props.SetProp(PropDefine.speed, SPEED);

        mDancer.SetGoal(new(-5, 0, 0), Vector3.UnitZ);
        // The property "impart" starts the meditation.
        props.SetProp(PropDefine.impart, 1);

        Until(() => mDancer.IsStateOn(State.MEDITATION));
        Step(2);
        Assert.Equal(-5, mDancer.position.X, 0.5f);
    }

    /// <summary>On the server, the entity had already arrived when the gesture began.</summary>
    [Fact]
    public void A_gesture_continues_at_the_goal_if_that_is_very_near()
    {
        StartGesture();
        float goalX = mDancer.position.X + 0.6f;

        mDancer.SetGoal(mDancer.position with { X = goalX }, Vector3.UnitZ);
        Step(5);

        Assert.True(mDancer.IsStateOn(State.EMOJI));
        Assert.Equal(goalX, mDancer.position.X, 0.1f);
    }

    /// <param name="distance">The distance to the goal in metres.</param>
    [Theory]
    // The dancer is near enough to its goal. It only has to end the gesture.
    [InlineData(0.2f)]
    // The dancer has to walk.
    [InlineData(1.5f)]
    public void After_a_gesture_an_entity_stands_at_its_goal(float distance)
    {
        // An entity doesn't start to walk for a shorter distance than this.
        const float GOAL_TOLERANCE = 0.4f;
        StartGesture();
        GetData(mDancer).coreProp.SetProp(PropDefine.emoji, 0);
        float goalX = mDancer.position.X + distance;

        mDancer.SetGoal(mDancer.position with { X = goalX }, Vector3.UnitZ);
        Until(() => mDancer.IsStateOn(State.STAND));

        Assert.Equal(goalX, mDancer.position.X, GOAL_TOLERANCE);
    }

    private void StartGesture()
    {
        PropData props = GetData(mDancer).coreProp;
        props.SetProp(PropDefine.speed, SPEED);
        props.SetProp(PropDefine.emoji, 1);
        Until(() => mDancer.IsStateOn(State.EMOJI));
    }

    [Fact]
    public void An_entity_that_should_ride_mounts_as_soon_as_a_walk_has_ended_its_skill()
    {
        var data = (PlayerData)GetData(mDancer);
        data.magicalList = [PONY_ITEM];
        data.coreProp.SetProp(PropDefine.speed, SPEED);
        StartSkill(mDancer, REAPING_TURN);
        data.coreProp.SetProp(PropDefine.rideId, 1);
        Step();
        Assert.Equal(State.SKILL, mDancer.GetCurState());
        Assert.False(data.isRide);

        mDancer.MoveToPoint(new(-8, 0, 0), isForce: true, isIngroneObstruct: false);
        Until(() => mDancer.IsStateOn(State.RUN));
        Step();
        Assert.Equal(State.RUN, mDancer.GetCurState());
        Assert.True(data.isRide);
    }

    [Fact]
    public void An_entity_without_health_lives_until_the_server_reports_its_death()
    {
        GetData(mRam).coreProp.SetProp(PropDefine.hp, 0L);
        Step(5);
        Assert.Equal(State.STAND, mRam.GetCurState());

        GetData(mRam).isDead = true;
        Step();
        Assert.Equal(State.DIE, mRam.GetCurState());
    }

    [Fact]
    public void A_thrown_entity_lands_at_the_given_point_and_gets_up()
    {
        SendThrow(GetData(mRam), new(0, 0, 5), seconds: 0.4f);
        Step();
        Assert.Equal(State.FLY, mRam.GetCurState());
        // The entity flies backwards.
        Assert.Equal(-1, mRam.forward.Z, 3);

        Until(() => mRam.IsStateOn(State.CLIMBUP));
        Assert.Equal(5, mRam.position.Z, 0.05f);
        Until(() => mRam.IsStateOn(State.STAND));
    }

    [Fact]
    public void A_second_throw_replaces_the_first_one_and_the_goal_after_it()
    {
        Vector3 firstTarget = new(0, 0, 5);
        SendThrow(GetData(mRam), firstTarget, seconds: 0.4f);
        // After the first throw, the ram would have to be here.
        mRam.SetGoal(firstTarget, Vector3.UnitX);
        Step(2);

        SendThrow(GetData(mRam), new(3, 0, 3), seconds: 0.4f);

        // The ram gets up where it has landed.
        Until(() => mRam.IsStateOn(State.CLIMBUP));
        Assert.Equal(3, mRam.position.X, 0.05f);
    }

    private static void SendThrow(EntityData data, Vector3 target, float seconds)
    {
        data.flyHandler.pos = target;
        data.flyHandler.duration = seconds;
        data.flyHandler.DirtyData();
    }

    [Fact]
    public void Buffs_that_an_entity_already_has_when_it_appears_take_effect_with_its_model()
    {
        MonsterEntity ram = AddRam(new(3, 0, 0), OTHER_ID, new Buff { buffId = STUNNED, layer = 1, duration = 500 });

        Until(() => ram.IsStateOn(State.STUN));

        Assert.Empty(GetData(ram).coreData.buffList!);
    }

    /// <summary>
    /// A tailwind has a lasting effect, and a short one when the entity gets the buff. Players who didn't see that moment only
    /// see the lasting effect.
    /// </summary>
    [Fact]
    public void The_lasting_effect_of_a_buff_plays_on_each_new_model_but_the_first_effect_does_not()
    {
        MonsterEntity ram = AddRam(new(3, 0, 0), OTHER_ID,
            new Buff { buffId = TAILWIND, layer = 1, passTime = 9000, duration = LONG_DURATION });
        PlayerEntity archer = AddPlayer(ARCHER, new(5, 0, 0), id: 10);
        BuffData archersBuffs = GetFightData(archer).buffData;
        GetData(archer).isInHide = true;
        archersBuffs.AddBuff(TAILWIND, layer: 1, elapsed: 0, LONG_DURATION, creator: 0);
        AssertEffects(archer, lasting: 0, first: 0);

        foreach (FightEntity entity in (FightEntity[])[ram, archer])
        {
            EntityData data = GetData(entity);
            for (int i = 0; i < 2; i++)
            {
                data.isInHide = true;
                Step();
                data.isInHide = false;
                Until(() => entity.isActive, "the model");
                Step();
                AssertEffects(entity, lasting: 1, first: 0);
            }
            data.outlook.curModel = KESTREL;
            Until(() => entity.isActive, "another model");
            Step();
            AssertEffects(entity, lasting: 1, first: 0);
        }

        // The archer is visible when it gets the buff again.
        archersBuffs.RemoveBuff(TAILWIND);
        archersBuffs.AddBuff(TAILWIND, layer: 1, elapsed: 0, LONG_DURATION, creator: 0);
        Step();
        AssertEffects(archer, lasting: 1, first: 1);

        void AssertEffects(FightEntity entity, int lasting, int first)
        {
            Assert.Equal(lasting, CountPlayingEffects(entity, "tailwind"));
            Assert.Equal(first, CountPlayingEffects(entity, "bloom"));
        }

        int CountPlayingEffects(FightEntity entity, string name) => CommonHelper.FindChildList(entity.transform, name)!
            .Count(node => node.SceneObject.GetInChildren<ParticleSystem>()!.Enabled);
    }

    /// <summary>Items change how an entity looks, so their effects are hidden while it has the looks of something else.</summary>
    [Fact]
    public void The_effects_of_worn_items_are_hidden_only_during_a_transformation()
    {
        WearMarker();
        Assert.Equal(1, CountEffects("marker"));

        BuffData buffs = GetFightData(mRam).buffData;
        buffs.AddBuff(RAMS_COAT, layer: 1, elapsed: 0, LONG_DURATION, creator: 0);
        // This effect hides the moment of the transformation.
        Assert.Equal(1, CountEffects("ram_coat"));
        Until(() => mRam.isActive, "the transformation");
        Step();
        Assert.Equal(0, CountEffects("marker"));

        buffs.RemoveBuff(RAMS_COAT);
        Until(() => mRam.isActive, "the end of the transformation");
        Assert.Equal(1, CountEffects("marker"));
    }

    [Fact]
    public void An_effect_that_a_script_has_added_plays_until_it_is_removed_even_if_the_model_changes()
    {
        BuffData buffs = GetFightData(mRam).buffData;
        long aim = mRam.OnCreateEffectToEntity(AIM, bindType: 0);
        Assert.Equal(1, CountEffects("aim"));

        buffs.AddBuff(RAMS_COAT, layer: 1, elapsed: 0, LONG_DURATION, creator: 0);
        Until(() => mRam.isActive, "a transformation");
        Step();
        Assert.Equal(1, CountEffects("aim"));

        buffs.RemoveBuff(RAMS_COAT);
        Until(() => mRam.isActive, "the end of the transformation");
        Assert.Equal(1, CountEffects("aim"));

        mRam.OnRemoveEffectToEntity(aim);
        Step(2);
        Assert.Equal(0, CountEffects("aim"));
    }

    [Fact]
    public void The_end_of_a_buff_does_not_end_the_effect_of_a_worn_item_with_the_same_number()
    {
        WearMarker();

        GetFightData(mRam).buffData.notify.Notify(BuffEvent.DEL, MARKER, 0);
        Step();

        Assert.Equal(1, CountEffects("marker"));
    }

    /// <summary>Gives the ram an item with an effect, which is a marker.</summary>
    private void WearMarker()
    {
        EntityData data = GetData(mRam);
        data.outlook.effectList.Add(MARKER);
        // The effects of items start with a new model.
        data.outlook.curModel = KESTREL;
        Until(() => mRam.isActive, "another model");
    }

    /// <summary>Counts the objects of an effect, on the ram's model and elsewhere in the scene.</summary>
    private int CountEffects(string name) => CommonHelper.FindChildList(mRam.transform, name)!.Count +
        CommonHelper.FindChildList(GlobalContext.effectParent.Transform, name)!.Count;

    /// <summary>The client simulates this archer.</summary>
    [Fact]
    public void An_arrow_starts_at_the_archers_hand_at_the_time_in_the_table()
    {
        // In the table of actions, the arrow starts after 0.36 seconds, 1.2 metres above the ground.
        const double START_TIME = 0.36;
        const float START_HEIGHT = 1.2f;
        const int QUICK_SHOT = 201, ARROW = 201;
        PlayerEntity archer = AddPlayer(ARCHER, new(5, 0, 0));
        List<long> arrows = [];
        Scene.CreateListeners().Listen(MgrEvent.OnRegEntity, (long id, bool _) => arrows.Add(id));

        StartSkill(archer, QUICK_SHOT);
        double start = Time.ExactNow;
        Until(() => arrows.Count == 1);

        // It can be up to two frames late.
        Assert.InRange(Time.ExactNow - start, START_TIME - 0.03, START_TIME + 0.07);
        var arrow = (BulletCoreData)Scene.GetEntityData(arrows[0])!.coreData;
        Assert.Equal(EntityType.Bullet, arrow.etype);
        Assert.Equal(ARROW, arrow.configID);
        Assert.Equal(archer.id, arrow.belongID);
        Assert.Equal(QUICK_SHOT, arrow.skillID);
        Assert.True(Vector3.Distance(new(5, START_HEIGHT, 0), arrow.position) < 0.05f, $"the arrow starts at {arrow.position}");
    }

    private void SendSkill(FightEntity entity, int skill, Vector3 position, Vector3 forward)
    {
        SkillHandler handler = GetFightData(entity).skillHandler;
        handler.skillData = new() { skillID = skill, skillLvl = 1, step = 1, pos = position, forward = forward };
        handler.UseSkill();
    }

    /// <summary>Sends a hit by the dancer's lunge, without its damage.</summary>
    private void SendHitToRam()
    {
        BeHitBoxData hit = GetData(mRam).coreData.behitBox;
        hit.hitId = DANCER_ID;
        hit.hurt = 30;
        hit.hitBoxConfig = GetHitRow(DANCER, "attack");
        hit.isShowDamage = false;
        hit.isShowBehitEffect = true;
        hit.DirtyData();
    }
}
