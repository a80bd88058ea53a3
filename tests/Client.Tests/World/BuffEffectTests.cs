using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>
/// The effects of buffs. The ID of each buff is also its type. All buffs last ten seconds.
/// </summary>
public sealed class BuffEffectTests : FighterTest
{
    // Buffs. Those whose ID is the number of a type of effect come first.

    /// <summary>Adds a tenth of the attack until the buff ends.</summary>
    private const int MORE_ATTACK = BuffEffectType.PropChangeRevert;
    /// <summary>Adds a tenth of the attack, which the fighter keeps after the end of the buff.</summary>
    private const int MORE_ATTACK_FOR_GOOD = BuffEffectType.PropChange;
    private const int STUN = BuffEffectType.Stun;
    private const int HIDE = BuffEffectType.Hide;
    /// <summary>Removes all buffs of the type <see cref="STUN"/>.</summary>
    private const int REMOVE_STUN = BuffEffectType.RemoveBuff;
    /// <summary>Removes the buff with the ID <see cref="HIDE"/>.</summary>
    private const int REMOVE_HIDING = BuffEffectType.RemoveBuffID;
    /// <summary>Gives the fighter the model of <see cref="MONSTER"/>, but not the properties.</summary>
    private const int MODEL_TRANSFORMATION = BuffEffectType.CosPlay;
    /// <summary>Gives the fighter the model and the properties of <see cref="MONSTER_WITH_PROPS"/>.</summary>
    private const int FULL_TRANSFORMATION = BuffEffectType.CosPlayProp;
    /// <summary>Replaces <see cref="SKILL"/> by <see cref="REPLACEMENT"/>.</summary>
    private const int CHANGE_SKILL = BuffEffectType.ChangeSkill;
    /// <summary>Cooldowns run twice as fast: the speed is the heartbeat of 1, divided by the value of 0.5.</summary>
    private const int FAST_COOLDOWNS = BuffEffectType.SpeedUpCD;
    /// <summary>Adds 1.5 to the power of <see cref="SKILL"/>.</summary>
    private const int STRONGER_SKILL = BuffEffectType.AddSkillPower;
    private const int LOCK_MOVE = BuffEffectType.LockMove;
    private const int FORBID_SPRINT = BuffEffectType.ForbidSprint;

    /// <summary>Adds 5 to the attack every second.</summary>
    private const int GROWING_ATTACK = 101;
    private const int SECOND_HIDE = 102;
    /// <summary>Transforms the fighter into a monster that the tables don't contain.</summary>
    private const int UNKNOWN_MONSTER = 103;
    /// <summary>Removes 50 points of health every second.</summary>
    private const int POISON = 104;
    /// <summary>Restores 30 points of health.</summary>
    private const int HEALING = 105;
    /// <summary>Replaces <see cref="SKILL"/> by <see cref="SECOND_REPLACEMENT"/>.</summary>
    private const int SECOND_CHANGE_SKILL = 106;
    /// <summary>Cooldowns run four times as fast.</summary>
    private const int FASTER_COOLDOWNS = 107;
    /// <summary>Adds 200 to the maximum health.</summary>
    private const int MORE_MAX_HEALTH = 108;
    /// <summary>Transforms the fighter, which dies if the monster's health reaches 0.</summary>
    private const int MORTAL_TRANSFORMATION = 109;
    /// <summary>Reduces the health by 50 until it ends.</summary>
    private const int LESS_HEALTH = 110;
    /// <summary>Increases the health by 50 until it ends.</summary>
    private const int MORE_HEALTH = 111;

    private const int MODEL = 77;

    // Skill 101 is replaced by one of the other two.
    private const int SKILL = 101;
    private const int REPLACEMENT = 201;
    private const int SECOND_REPLACEMENT = 301;

    private const int MONSTER = 21;
    private const int MONSTER_WITH_PROPS = 22;

    /// <summary>The ID of a fighter that the server controls.</summary>
    private const long SERVER_ID = 8;

    /// <summary>The effect of each buff, as in the tables.</summary>
    private static readonly Dictionary<int, string> mEffects = new()
    {
        [MORE_ATTACK_FOR_GOOD] = """ "effectType": 1, "effectValue1": "atk = atk * 0.1" """,
        [MORE_ATTACK] = """ "effectType": 2, "effectValue1": "atk = atk * 0.1" """,
        [STUN] = """ "effectType": 5 """,
        [REMOVE_STUN] = """ "effectType": 6, "effectValue1": "5" """,
        [MODEL_TRANSFORMATION] = """ "effectType": 10, "effectValue1": "21" """,
        [FULL_TRANSFORMATION] = """ "effectType": 11, "effectValue1": "22" """,
        [HIDE] = """ "effectType": 12 """,
        [CHANGE_SKILL] = """ "effectType": 13, "effectValue1": "101", "effectValue2": "201" """,
        [FAST_COOLDOWNS] = """ "effectType": 14, "effectValue1": "0.5", "heartbeat": 1 """,
        [STRONGER_SKILL] = """ "effectType": 17, "effectValue1": "101", "effectValue2": "1.5" """,
        [LOCK_MOVE] = """ "effectType": 18 """,
        [FORBID_SPRINT] = """ "effectType": 19 """,
        [REMOVE_HIDING] = """ "effectType": 20, "effectValue1": "12" """,
        [GROWING_ATTACK] = """ "effectType": 2, "effectValue1": "atk = 5", "heartbeat": 1 """,
        [SECOND_HIDE] = """ "effectType": 12 """,
        [UNKNOWN_MONSTER] = """ "effectType": 10, "effectValue1": "999" """,
        [POISON] = """ "effectType": 1, "effectValue1": "hp = -50", "heartbeat": 1 """,
        [HEALING] = """ "effectType": 1, "effectValue1": "hp = 30" """,
        [SECOND_CHANGE_SKILL] = """ "effectType": 13, "effectValue1": "101", "effectValue2": "301" """,
        [FASTER_COOLDOWNS] = """ "effectType": 14, "effectValue1": "0.25", "heartbeat": 1 """,
        [MORE_MAX_HEALTH] = """ "effectType": 2, "effectValue1": "hpMax = 200" """,
        [MORTAL_TRANSFORMATION] = """ "effectType": 11, "effectValue1": "22" """,
        [LESS_HEALTH] = """ "effectType": 2, "effectValue1": "hp = -50" """,
        [MORE_HEALTH] = """ "effectType": 2, "effectValue1": "hp = 50" """,
    };

    /// <summary>A monster that the client simulates.</summary>
    private readonly MonsterData mMonster;

    public BuffEffectTests()
    {
        ReplaceTable("buff", CreateTable(id => $$"""
            { "id": {{id}}, "type": {{id}}, "maxLayer": 1, "duration": 10, "buffEffectId": {{id}},
              "isRemovePropertyZero": "{{(id == FULL_TRANSFORMATION ? "hp" : "")}}" }
            """));
        ReplaceTable("buff_effect", CreateTable(id => $$"""
            [ { "buffEffectId": {{id}}, "layer": 1, {{mEffects[id]}} } ]
            """));
        mMonster = CreateMonster();
        mMonster.outlook.curModel = MODEL;
    }

    /// <summary>Creates a table with one row for each buff.</summary>
    private static string CreateTable(Func<int, string> createRow) =>
        $"{{ {string.Join(",\n", mEffects.Keys.Select(id => $"\"{id}\": {createRow(id)}"))} }}";

    private void Wait(float seconds) => Wait(mMonster, seconds);

    private void Wait(MonsterData monster, float seconds)
    {
        Step(1, seconds);
        monster.buffData.Loop();
    }

    /// <summary>Adds a buff in the way in which the server does it.</summary>
    private static void AddServerBuff(MonsterData monster, int buff, int duration = 5000) =>
        monster.buffData.AddBuff(buff, layer: 1, elapsed: 0, duration, creator: 0);

    private static long GetHealth(MonsterData monster) => monster.coreProp.GetLongProp("hp");

    // The buff of the following test.
    private const int REMOVER = 3;
    private const int REMOVER_TYPE = 4;

    /// <summary>
    /// The buff removes all buffs of its own type, or the buff with its own ID, or it transforms the fighter. A transformation
    /// removes buffs with "isRemoveEnterChange", and this buff is one of them.
    /// </summary>
    [Theory]
    [InlineData(BuffEffectType.RemoveBuff, REMOVER_TYPE, 0)]
    [InlineData(BuffEffectType.RemoveBuff, REMOVER_TYPE, 1)]
    [InlineData(BuffEffectType.RemoveBuffID, REMOVER, 0)]
    [InlineData(BuffEffectType.RemoveBuffID, REMOVER, 1)]
    [InlineData(BuffEffectType.CosPlay, MONSTER, 0)]
    [InlineData(BuffEffectType.CosPlay, MONSTER, 1)]
    public void A_buff_that_removes_others_does_not_remove_itself(int effectType, int value, int waitTime)
    {
        ReplaceTable("buff", $$"""
            { "{{REMOVER}}": { "id": {{REMOVER}}, "type": {{REMOVER_TYPE}}, "isRemoveEnterChange": true,
              "waitTime": {{waitTime}}, "maxLayer": 1, "duration": 9, "buffEffectId": 1 } }
            """);
        ReplaceTable("buff_effect", $$"""
            { "1": [ { "buffEffectId": 1, "layer": 1, "effectType": {{effectType}}, "effectValue1": "{{value}}" } ] }
            """);

        // The second time, the fighter already has the buff, which starts again.
        for (int i = 0; i < 2; i++)
        {
            mMonster.buffData.AddBuff(REMOVER);
            // The buff has started after the first second. The next loop removes the buffs that it ends.
            Wait(1.1f);
            Wait(1.1f);
            Assert.True(mMonster.buffData.IsHaveBuff(REMOVER, layer: 0));
        }
    }

    [Fact]
    public void A_buff_changes_a_property_for_good_or_until_it_ends()
    {
        // Each buff adds a tenth of the attack, rounded up. GetVar returns what buffs have added.
        const int CHANGE = ATTACK / 10 + 1;

        mMonster.buffData.AddBuff(MORE_ATTACK);
        mMonster.buffData.AddBuff(MORE_ATTACK_FOR_GOOD);
        Assert.Equal(2 * CHANGE, mMonster.coreProp.GetVar("atk"));

        // Both buffs end after 10 seconds, but only one of the changes.
        Wait(11);
        Assert.Equal(CHANGE, mMonster.coreProp.GetVar("atk"));
    }

    [Fact]
    public void The_end_of_a_buff_undoes_the_changes_of_all_its_heartbeats()
    {
        mMonster.buffData.AddBuff(GROWING_ATTACK);
        Wait(1.1f);
        Wait(1.1f);
        // The buff has added 5 at its start and at each of two heartbeats.
        Assert.Equal(3 * 5, mMonster.coreProp.GetVar("atk"));

        mMonster.buffData.RemoveBuff(GROWING_ATTACK);
        Assert.Equal(0, mMonster.coreProp.GetVar("atk"));
    }

    [Fact]
    public void A_change_waits_for_current_properties_from_the_server()
    {
        MonsterData monster = CreateMonster(SERVER_ID);
        // From now on, buffs wait until the server has sent the monster's current properties.
        monster.coreProp.SetUseLocal(false);
        AddServerBuff(monster, MORE_ATTACK);
        Assert.Equal(0, monster.coreProp.GetVar("atk"));

        const int CURRENT_ATTACK = 2000;
        monster.coreProp.UpdateFightProps(new() { ["atk"] = CURRENT_ATTACK });

        // The buff adds a tenth of the current attack.
        Assert.Equal(CURRENT_ATTACK / 10, monster.coreProp.GetVar("atk"));
    }

    [Fact]
    public void A_stunned_fighter_dismounts_and_stops_its_attack()
    {
        mMonster.coreProp.SetProp("rideId", 3);

        mMonster.buffData.AddBuff(STUN);

        Assert.True(mMonster.buffData.IsHaveEffect(BuffEffectType.Stun));
        Assert.True(mMonster.skillHandler.stopAttack);
        Assert.Equal(0, mMonster.coreProp.GetIntProp("rideId", withVariation: false));
    }

    [Theory]
    [InlineData(HIDE, SECOND_HIDE, "hideState")]
    // A fighter that can't move can't sprint either ("isFobidSprint").
    [InlineData(LOCK_MOVE, FORBID_SPRINT, "isFobidSprint")]
    [InlineData(FORBID_SPRINT, LOCK_MOVE, "isFobidSprint")]
    public void A_state_ends_with_the_last_buff_that_causes_it(int first, int second, string property)
    {
        // While at least one of the two buffs is active, the property is true.
        mMonster.buffData.AddBuff(first);
        mMonster.buffData.AddBuff(second);

        mMonster.buffData.RemoveBuff(first);
        Assert.True(mMonster.coreProp.GetBoolProp(property));

        mMonster.buffData.RemoveBuff(second);
        Assert.False(mMonster.coreProp.GetBoolProp(property));
    }

    [Theory]
    [InlineData(MODEL_TRANSFORMATION, FULL_TRANSFORMATION)]
    [InlineData(FULL_TRANSFORMATION, MODEL_TRANSFORMATION)]
    public void After_the_last_transformation_the_fighter_has_its_own_model_and_properties_again(int first, int second)
    {
        mMonster.buffData.AddBuff(first);
        mMonster.buffData.AddBuff(second);
        // The fighter uses another set of properties, and its own model is stored in "beforeID".
        Assert.Same(mMonster.changeProp, mMonster.mCurProp);
        Assert.NotEqual(MAX_HEALTH, mMonster.changeProp.GetLongProp("hpMax"));
        Assert.Equal(MODEL, mMonster.cosPlayData.beforeID);

        // It is still transformed by the second buff.
        mMonster.buffData.RemoveBuff(first);
        Assert.NotEqual(MODEL, mMonster.outlook.curModel);

        // Now it has its own model and its own set of properties again.
        mMonster.buffData.RemoveBuff(second);
        Assert.Equal(MODEL, mMonster.outlook.curModel);
        Assert.Equal(0, mMonster.cosPlayData.beforeID);
        Assert.Same(mMonster.coreProp, mMonster.mCurProp);
        Assert.Equal(MAX_HEALTH, mMonster.coreProp.GetLongProp("hpMax"));
    }

    [Fact]
    public void A_change_from_before_a_transformation_is_undone_in_the_fighters_own_properties()
    {
        mMonster.buffData.AddBuff(MORE_ATTACK);
        mMonster.buffData.AddBuff(FULL_TRANSFORMATION);

        mMonster.buffData.RemoveBuff(MORE_ATTACK);

        // "coreProp" has the fighter's own properties. Those of the transformation ("changeProp") never had the change, so
        // nothing may be subtracted from them.
        Assert.Equal(0, mMonster.coreProp.GetVar("atk"));
        Assert.Equal(0, mMonster.changeProp.GetVar("atk"));
    }

    [Fact]
    public void A_transformed_fighter_of_the_server_keeps_its_health_and_level_but_gets_the_monsters_speed()
    {
        const int LEVEL = 5;
        // The tables contain 4.5, which is rounded down.
        const float MONSTER_SPEED = 4;
        MonsterData monster = CreateMonster(SERVER_ID);
        monster.coreProp.SetProp("level", LEVEL);

        AddServerBuff(monster, FULL_TRANSFORMATION);

        Assert.Equal(HEALTH, monster.mCurProp.GetLongProp("hp"));
        Assert.Equal(MAX_HEALTH, monster.mCurProp.GetLongProp("hpMax"));
        Assert.Equal(MONSTER_SPEED, monster.mCurProp.GetFloatProp("speed", withVariation: true));
        Assert.Equal(LEVEL, monster.mCurProp.GetIntProp("level", withVariation: true));
    }

    [Fact]
    public void A_transformation_into_an_unknown_monster_does_not_change_the_model()
    {
        mMonster.buffData.AddBuff(UNKNOWN_MONSTER);
        mMonster.buffData.RemoveBuff(UNKNOWN_MONSTER);

        Assert.Equal(MODEL, mMonster.outlook.curModel);
        Assert.Equal(1, CountErrors("BuffData:Cosplay() can't find monsterID = 999 !!"));
    }

    [Fact]
    public void Cooldowns_are_faster_until_the_buff_ends()
    {
        // With this buff, cooldowns run twice as fast.
        mMonster.buffData.AddBuff(FAST_COOLDOWNS);
        Assert.Equal(CDHandleType.SPEED, mMonster.skillCDData.cdType);
        Assert.Equal(2, mMonster.skillCDData.speed);

        mMonster.buffData.RemoveBuff(FAST_COOLDOWNS);
        Assert.Equal(1, mMonster.skillCDData.speed);
    }

    /// <summary>Two buffs change the same value: the replacement of a skill, the speed of cooldowns, or the monster.</summary>
    /// <param name="first">The first buff.</param>
    /// <param name="firstValue">The value that the first buff sets.</param>
    /// <param name="normalValue">The value without any buff.</param>
    [Theory]
    [InlineData(CHANGE_SKILL, REPLACEMENT, SECOND_CHANGE_SKILL, SECOND_REPLACEMENT, -1)]
    // The cooldowns run two or four times as fast.
    [InlineData(FAST_COOLDOWNS, 2, FASTER_COOLDOWNS, 4, 1)]
    [InlineData(MODEL_TRANSFORMATION, MONSTER, FULL_TRANSFORMATION, MONSTER_WITH_PROPS, 0)]
    public void Of_two_buffs_that_change_the_same_value_the_newest_applies(
        int first, float firstValue, int second, float secondValue, float normalValue)
    {
        BuffData buffs = mMonster.buffData;
        buffs.AddBuff(first);
        buffs.AddBuff(second);
        // The effects of some buffs are executed again every second. This must not change which of them applies.
        Wait(1.1f);
        Assert.Equal(secondValue, GetValue());

        // The end of the older buff changes nothing.
        buffs.RemoveBuff(first);
        Assert.Equal(secondValue, GetValue());

        // The first buff is the newer one now. After it ends, the second one applies again.
        buffs.AddBuff(first);
        buffs.RemoveBuff(first);
        Assert.Equal(secondValue, GetValue());

        buffs.RemoveBuff(second);
        Assert.Equal(normalValue, GetValue());

        // Now the second buff is the newer one. After it ends, the first one applies again.
        buffs.AddBuff(first);
        buffs.AddBuff(second);
        buffs.RemoveBuff(second);
        Assert.Equal(firstValue, GetValue());

        float GetValue() => first switch
        {
            CHANGE_SKILL => mMonster.gestData.GetSkill(SKILL),
            FAST_COOLDOWNS => mMonster.skillCDData.speed,
            _ => mMonster.cosPlayData.monsterID,
        };
    }

    [Fact]
    public void After_any_sequence_of_buffs_the_fighter_is_the_same_as_before()
    {
        // Leave out MORE_ATTACK_FOR_GOOD and POISON, which change the fighter for good, and UNKNOWN_MONSTER, which logs an error.
        int[] buffs = [.. mEffects.Keys.Except([MORE_ATTACK_FOR_GOOD, UNKNOWN_MONSTER, POISON])];
        for (int seed = 0; seed < 100; seed++)
        {
            MonsterData monster = CreateMonster();
            monster.outlook.curModel = MODEL;

            AddAndRemoveRandomBuffs(monster, buffs, new Random(seed));

            Exception? failure = Record.Exception(() => AssertIsUnchanged(monster));
            Assert.True(failure is null, $"seed {seed}: {failure}");
        }
    }

    private void AddAndRemoveRandomBuffs(MonsterData monster, int[] buffs, Random random)
    {
        for (int i = 0; i < 30; i++)
        {
            int buff = buffs[random.Next(buffs.Length)];
            if (random.Next(3) == 0)
                monster.buffData.RemoveBuff(buff);
            else
                monster.buffData.AddBuff(buff);
            if (random.Next(3) == 0)
                Wait(monster, 0.7f);
        }
        foreach (int buff in buffs.OrderBy(_ => random.Next()))
            monster.buffData.RemoveBuff(buff);
    }

    private static void AssertIsUnchanged(MonsterData monster)
    {
        PropData props = monster.coreProp;
        Assert.Same(props, monster.mCurProp);
        Assert.Equal(0, props.GetVar("atk"));
        Assert.Equal(0, props.GetVar("hpMax"));
        Assert.Equal(0, monster.changeProp.GetVar("atk"));
        Assert.Equal(MAX_HEALTH, props.GetLongProp("hpMax"));
        // Healing and the end of some buffs may have changed the health, but not killed the fighter.
        Assert.InRange(props.GetLongProp("hp"), 1, MAX_HEALTH);
        Assert.Equal(MODEL, monster.outlook.curModel);
        Assert.Equal(0, monster.cosPlayData.monsterID);
        Assert.Equal(-1, monster.gestData.GetSkill(SKILL));
        Assert.Equal(0, monster.gestData.GetSkillPower(SKILL, 1));
        Assert.False(monster.IsHideState());
        Assert.False(props.GetBoolProp("isFobidSprint"));
        // The speed factor is 0 if no buff has ever changed it.
        Assert.True(monster.skillCDData.speed is 0 or 1, $"cooldowns run at {monster.skillCDData.speed}");
        IEnumerable<int> allEffectTypes = Enumerable.Range(1, BuffEffectType.AddTypeSkillPower);
        Assert.DoesNotContain(allEffectTypes, monster.buffData.IsHaveEffect);
    }

    [Fact]
    public void A_higher_maximum_health_lasts_until_the_buff_ends()
    {
        const int MORE = 200, HEALED = 30;
        mMonster.coreProp.SetProp("hp", (long)MAX_HEALTH);
        mMonster.buffData.AddBuff(MORE_MAX_HEALTH);
        Assert.Equal(MAX_HEALTH + MORE, GetHealth(mMonster));

        // Damage and healing don't change the new maximum.
        const long REDUCED = MAX_HEALTH + 150;
        mMonster.coreProp.SetProp("hp", REDUCED);
        Assert.Equal(REDUCED, GetHealth(mMonster));
        mMonster.buffData.AddBuff(HEALING);
        Assert.Equal(REDUCED + HEALED, GetHealth(mMonster));

        // The end of the buff removes 200 points, but doesn't kill the fighter.
        mMonster.coreProp.SetProp("hp", 150L);
        mMonster.buffData.RemoveBuff(MORE_MAX_HEALTH);
        Assert.Equal(1, GetHealth(mMonster));
    }

    /// <param name="id">0 for a fighter that the client simulates.</param>
    [Theory]
    [InlineData(0)]
    [InlineData(SERVER_ID)]
    public void Buffs_that_change_the_health_for_a_while_do_not_revive_a_dead_fighter(long id)
    {
        MonsterData monster = id == 0 ? mMonster : CreateMonster(id);

        // The end of this buff gives 50 points back, but not to a dead fighter.
        AddBuff(monster, LESS_HEALTH);
        monster.coreProp.SetProp("hp", 0L);
        monster.buffData.RemoveBuff(LESS_HEALTH);
        Assert.Equal(0, GetHealth(monster));

        // This buff adds 50 points, but not to a dead fighter.
        AddBuff(monster, MORE_HEALTH);
        Assert.Equal(0, GetHealth(monster));
    }

    /// <param name="id">0 for a fighter that the client simulates.</param>
    [Theory]
    [InlineData(0)]
    [InlineData(SERVER_ID)]
    public void The_end_of_a_buff_that_has_added_health_does_not_kill(long id)
    {
        MonsterData monster = id == 0 ? mMonster : CreateMonster(id);
        monster.coreProp.SetProp("hp", 100L);
        AddBuff(monster, MORE_HEALTH);
        Assert.Equal(100 + 50, GetHealth(monster));

        // The end of the buff removes 50 points, but leaves at least one.
        monster.coreProp.SetProp("hp", 20L);
        monster.buffData.RemoveBuff(MORE_HEALTH);
        Assert.Equal(1, GetHealth(monster));
    }

    private static void AddBuff(MonsterData monster, int buff)
    {
        if (monster.id == SERVER_ID)
            AddServerBuff(monster, buff);
        else
            monster.buffData.AddBuff(buff);
    }

    /// <summary>The client can't know whether the server's value already includes the changes of a buff.</summary>
    [Theory]
    [InlineData(MORE_MAX_HEALTH)]
    [InlineData(LESS_HEALTH)]
    [InlineData(MORE_HEALTH)]
    [InlineData(POISON)]
    [InlineData(FULL_TRANSFORMATION)]
    public void Buffs_do_not_change_health_that_the_server_has_sent(int buff)
    {
        const long SERVER_MAX_HEALTH = 900;
        MonsterData monster = CreateMonster(SERVER_ID);
        AddServerBuff(monster, buff);
        for (long health = 300; health < 303; health++)
        {
            monster.SetServerProp("hpMax", SERVER_MAX_HEALTH);
            monster.SetServerProp("hp", health);
            // The value stays the same while the buff is active, ends, and starts again.
            for (int i = 0; i < 2; i++)
            {
                AssertHealthAfterHeartbeat(health);
                monster.buffData.RemoveBuff(buff);
                AssertHealthAfterHeartbeat(health);
                AddServerBuff(monster, buff);
            }
        }

        void AssertHealthAfterHeartbeat(long health)
        {
            Wait(monster, 1.1f);
            Assert.Equal(health, monster.mCurProp.GetLongProp("hp"));
            Assert.Equal(SERVER_MAX_HEALTH, monster.mCurProp.GetLongWithVariation("hpMax"));
        }
    }

    /// <summary>A transformed fighter has two sets of properties. Scripts show the last health that they receive.</summary>
    [Theory]
    [InlineData(FULL_TRANSFORMATION, MORE_MAX_HEALTH)]
    [InlineData(MORE_MAX_HEALTH, FULL_TRANSFORMATION)]
    public void Scripts_always_receive_the_health_that_is_in_use(int first, int second)
    {
        object? received = null;
        foreach (PropData props in (PropData[])[mMonster.coreProp, mMonster.changeProp])
        {
            props.SetNotifyType(PropNotifyType.ALL);
            props.Bind(_ =>
            {
                KxKeyValue? health = props.GenAysnList().Find(prop => prop.key == "hp");
                if (health?.value is not null)
                    received = health.value;
            });
        }

        mMonster.buffData.AddBuff(first);
        AssertHealthWasReceived();
        mMonster.buffData.AddBuff(second);
        AssertHealthWasReceived();
        mMonster.buffData.RemoveBuff(first);
        AssertHealthWasReceived();
        mMonster.buffData.RemoveBuff(second);
        AssertHealthWasReceived();

        void AssertHealthWasReceived() => Assert.Equal(mMonster.mCurProp.GetLongProp("hp"), received);
    }

    /// <summary>
    /// One buff ends after 5 seconds. At the same moment, a transformation begins or ends, which changes the model. After that,
    /// the entity is notified of all active buffs again.
    /// </summary>
    /// <param name="waitTime">
    /// The seconds before the transformation begins: 5, or 0 for a transformation that ends after 5 seconds.
    /// </param>
    [Theory]
    [InlineData(0)]
    [InlineData(5)]
    public void A_buff_that_ends_at_the_same_time_is_not_shown_on_the_new_model(int waitTime)
    {
        const int ENDING = 3, TRANSFORMATION = 4;
        ReplaceTable("buff", $$"""
            {
              "3": { "id": 3, "type": 3, "maxLayer": 1, "duration": 5, "buffEffectId": {{STUN}} },
              "4": { "id": 4, "type": 4, "waitTime": {{waitTime}}, "maxLayer": 1, "duration": 5,
                     "buffEffectId": {{MODEL_TRANSFORMATION}} }
            }
            """);
        List<BuffEvent> events = [];
        BuffNotifyData notify = mMonster.buffData.notify;
        notify.Bind(_ =>
        {
            if (notify.buffID == ENDING)
                events.Add(notify.buffEvent);
        });
        mMonster.outlook.Bind(_ => mMonster.buffData.UpdateAllBuffEffect());
        mMonster.buffData.AddBuff(ENDING);
        mMonster.buffData.AddBuff(TRANSFORMATION);
        int modelBefore = mMonster.outlook.curModel;

        Wait(5.1f);

        Assert.NotEqual(modelBefore, mMonster.outlook.curModel);
        Assert.Equal(BuffEvent.DEL, events[^1]);
    }

    /// <summary>The server doesn't send the properties of distant fighters, but their buffs continue.</summary>
    [Fact]
    public void Of_all_heartbeats_that_waited_for_the_servers_properties_only_one_is_executed()
    {
        MonsterData monster = CreateMonster(SERVER_ID);
        // From now on, buffs wait until the server has sent the monster's current properties.
        monster.coreProp.SetUseLocal(false);
        AddServerBuff(monster, GROWING_ATTACK, duration: 60_000);
        for (int i = 0; i < 10; i++)
        {
            Step(1, 1.1f);
            // This prevents a request, because there is no server.
            monster.coreProp.SetReqTime();
            monster.buffData.Loop();
        }

        monster.coreProp.UpdateFightProps(new() { ["atk"] = 2000 });

        // Each heartbeat would add 5.
        Assert.Equal(5, monster.coreProp.GetVar("atk"));
    }

    [Fact]
    public void A_buff_can_remove_others_by_type_or_ID()
    {
        mMonster.buffData.AddBuff(STUN);
        mMonster.buffData.AddBuff(HIDE);

        mMonster.buffData.AddBuff(REMOVE_STUN);
        mMonster.buffData.AddBuff(REMOVE_HIDING);

        // A buff is removed at once if its ID is given.
        Assert.False(mMonster.buffData.IsHaveBuff(HIDE, layer: 0));
        // Buffs of a type are removed in the next loop.
        mMonster.buffData.Loop();
        Assert.False(mMonster.buffData.IsHaveBuff(STUN, layer: 0));
    }

    [Fact]
    public void Damage_by_a_buff_is_reported_as_a_hit_by_the_last_enemy()
    {
        const long ENEMY = 5;
        List<(long Hitter, int Damage)> hits = [];
        BeHitBoxData box = mMonster.coreData.behitBox;
        box.Bind(_ => hits.Add((box.hitId, box.hurt)));
        mMonster.buffData.SetEnemy(ENEMY);

        mMonster.buffData.AddBuff(POISON);
        Wait(1.1f);

        // The buff causes damage at its start and at the first heartbeat.
        Assert.Equal([(ENEMY, 50), (ENEMY, 50)], hits);
        // The entity subtracts the damage, not the buff.
        Assert.Equal(HEALTH, GetHealth(mMonster));
    }

    [Fact]
    public void Healing_stops_at_the_maximum_health_and_does_not_revive()
    {
        const int MISSING = 10;
        mMonster.coreProp.SetProp("hp", (long)MAX_HEALTH - MISSING);
        mMonster.buffData.AddBuff(HEALING);
        Assert.Equal(MAX_HEALTH, GetHealth(mMonster));
        Assert.Equal(DamageType.CURE, mMonster.damage.type);
        Assert.Equal(MISSING, mMonster.damage.value);

        mMonster.coreProp.SetProp("hp", 0L);
        mMonster.isDead = true;
        mMonster.buffData.AddBuff(HEALING);
        Assert.Equal(0, GetHealth(mMonster));
    }

    [Fact]
    public void A_skill_is_stronger_until_the_buff_ends()
    {
        // The buff adds 1.5 to the power of this skill.
        mMonster.buffData.AddBuff(STRONGER_SKILL);
        Assert.Equal(1.5f, mMonster.gestData.GetSkillPower(SKILL, 1));

        mMonster.buffData.RemoveBuff(STRONGER_SKILL);
        Assert.Equal(0, mMonster.gestData.GetSkillPower(SKILL, 1));
    }
}
