using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Tests;

public sealed class BuffEffectTests : FighterTest
{
    private const int RAMP = 101, ANOTHER_HIDE = 102, NOBODY = 103, POISON = 104, CURE = 105,
        ANOTHER_SKILL = 106, FASTER = 107, STRONG = 108, MORTAL = 109, FEVER = 110, VIGOUR = 111;

    /// <summary>Buffs of ten seconds, with one effect each. Most have its kind for their id and type.</summary>
    private static readonly Dictionary<int, string> mEffects = new()
    {
        [BuffEffectType.PropChange] = """ "effectType": 1, "effectValue1": "atk = atk * 0.1" """,
        [BuffEffectType.PropChangeRevert] = """ "effectType": 2, "effectValue1": "atk = atk * 0.1" """,
        [BuffEffectType.Stun] = """ "effectType": 5 """,
        [BuffEffectType.RemoveBuff] = """ "effectType": 6, "effectValue1": "5" """,
        [BuffEffectType.CosPlay] = """ "effectType": 10, "effectValue1": "21" """,
        [BuffEffectType.CosPlayProp] = """ "effectType": 11, "effectValue1": "22" """,
        [BuffEffectType.Hide] = """ "effectType": 12 """,
        [BuffEffectType.ChangeSkill] = """ "effectType": 13, "effectValue1": "101", "effectValue2": "201" """,
        [BuffEffectType.SpeedUpCD] = """ "effectType": 14, "effectValue1": "0.5", "heartbeat": 1 """,
        [BuffEffectType.AddSkillPower] = """ "effectType": 17, "effectValue1": "101", "effectValue2": "1.5" """,
        [BuffEffectType.LockMove] = """ "effectType": 18 """,
        [BuffEffectType.ForbidSprint] = """ "effectType": 19 """,
        [BuffEffectType.RemoveBuffID] = """ "effectType": 20, "effectValue1": "12" """,
        [RAMP] = """ "effectType": 2, "effectValue1": "atk = 5", "heartbeat": 1 """,
        [ANOTHER_HIDE] = """ "effectType": 12 """,
        [NOBODY] = """ "effectType": 10, "effectValue1": "999" """,
        [POISON] = """ "effectType": 1, "effectValue1": "hp = -50", "heartbeat": 1 """,
        [CURE] = """ "effectType": 1, "effectValue1": "hp = 30" """,
        [ANOTHER_SKILL] = """ "effectType": 13, "effectValue1": "101", "effectValue2": "301" """,
        [FASTER] = """ "effectType": 14, "effectValue1": "0.25", "heartbeat": 1 """,
        [STRONG] = """ "effectType": 2, "effectValue1": "hpMax = 200" """,
        [MORTAL] = """ "effectType": 11, "effectValue1": "22" """,
        [FEVER] = """ "effectType": 2, "effectValue1": "hp = -50" """,
        [VIGOUR] = """ "effectType": 2, "effectValue1": "hp = 50" """,
    };

    private readonly MonsterData mRam;

    public BuffEffectTests()
    {
        Replace("buff", Join(id => $$"""
            { "id": {{id}}, "type": {{id}}, "maxLayer": 1, "duration": 10, "buffEffectId": {{id}},
              "isRemovePropertyZero": "{{(id == BuffEffectType.CosPlayProp ? "hp" : "")}}" }
            """));
        Replace("buff_effect", Join(id => $$"""
            [ { "buffEffectId": {{id}}, "layer": 1, {{mEffects[id]}} } ]
            """));
        mRam = NewRam();
        mRam.outlook.curModel = 77;
    }

    private static string Join(Func<int, string> write) =>
        $"{{ {string.Join(",\n", mEffects.Keys.Select(id => $"\"{id}\": {write(id)}"))} }}";

    private void Pass(float seconds)
    {
        Step(1, seconds);
        mRam.buffData.Loop();
    }

    [Theory]
    [InlineData(BuffEffectType.RemoveBuff, "3", 0)]
    [InlineData(BuffEffectType.RemoveBuff, "3", 1)]
    [InlineData(BuffEffectType.RemoveBuffID, "3", 0)]
    [InlineData(BuffEffectType.RemoveBuffID, "3", 1)]
    [InlineData(BuffEffectType.CosPlay, "21", 0)]
    [InlineData(BuffEffectType.CosPlay, "21", 1)]
    public void No_buff_takes_itself_away(int effect, string value, int wait)
    {
        Replace("buff", $$"""
            { "3": { "id": 3, "type": 3, "isRemoveEnterChange": true, "waitTime": {{wait}},
              "maxLayer": 1, "duration": 9, "buffEffectId": 3 } }
            """);
        Replace("buff_effect", $$"""
            { "3": [ { "buffEffectId": 3, "layer": 1, "effectType": {{effect}}, "effectValue1": "{{value}}" } ] }
            """);
        for (int times = 0; times < 2; times++)
        {
            mRam.buffData.AddBuff(3);
            Pass(1.1f);
            Pass(1.1f);
            Assert.True(mRam.buffData.IsHaveBuff(3, 0));
        }
    }

    [Fact]
    public void A_property_is_changed_for_a_while_or_for_good()
    {
        mRam.buffData.AddBuff(BuffEffectType.PropChangeRevert);
        mRam.buffData.AddBuff(BuffEffectType.PropChange);
        Assert.Equal(248, mRam.coreProp.GetVar("atk"));
        Pass(11);
        Assert.Equal(124, mRam.coreProp.GetVar("atk"));
    }

    [Fact]
    public void All_that_a_heartbeat_added_is_taken_back()
    {
        mRam.buffData.AddBuff(RAMP);
        Pass(1.1f);
        Pass(1.1f);
        Assert.Equal(15, mRam.coreProp.GetVar("atk"));
        mRam.buffData.RemoveBuff(RAMP);
        Assert.Equal(0, mRam.coreProp.GetVar("atk"));
    }

    [Fact]
    public void A_change_waits_until_the_figures_are_fresh()
    {
        MonsterData other = NewRam(8);
        other.coreProp.SetUseLocal(false);
        other.buffData.AddBuff(BuffEffectType.PropChangeRevert, 1, 0, 5000, 0);
        Assert.Equal(0, other.coreProp.GetVar("atk"));

        other.coreProp.UpdateFightProps(new() { ["atk"] = 2000 });
        Assert.Equal(200, other.coreProp.GetVar("atk"));
    }

    [Fact]
    public void A_stunned_one_gets_off_and_stops()
    {
        mRam.coreProp.SetProp("rideId", 3);
        mRam.buffData.AddBuff(BuffEffectType.Stun);

        Assert.True(mRam.buffData.IsHaveEffect(BuffEffectType.Stun));
        Assert.True(mRam.skillHandler.stopAttack);
        Assert.Equal(0, mRam.coreProp.GetIntProp("rideId", false));
    }

    [Theory]
    [InlineData(BuffEffectType.Hide, ANOTHER_HIDE, "hideState")]
    [InlineData(BuffEffectType.LockMove, BuffEffectType.ForbidSprint, "isFobidSprint")]
    [InlineData(BuffEffectType.ForbidSprint, BuffEffectType.LockMove, "isFobidSprint")]
    public void A_state_ends_with_the_last_buff_that_holds_it(int first, int second, string state)
    {
        mRam.buffData.AddBuff(first);
        mRam.buffData.AddBuff(second);
        mRam.buffData.RemoveBuff(first);
        Assert.True(mRam.coreProp.GetBoolProp(state));
        mRam.buffData.RemoveBuff(second);
        Assert.False(mRam.coreProp.GetBoolProp(state));
    }

    [Theory]
    [InlineData(BuffEffectType.CosPlay, BuffEffectType.CosPlayProp)]
    [InlineData(BuffEffectType.CosPlayProp, BuffEffectType.CosPlay)]
    public void After_the_last_transformation_the_fighter_is_himself_again(int first, int second)
    {
        mRam.buffData.AddBuff(first);
        mRam.buffData.AddBuff(second);
        Assert.Same(mRam.changeProp, mRam.mCurProp);
        Assert.NotEqual(1000, mRam.changeProp.GetLongProp("hpMax"));
        Assert.Equal(77, mRam.cosPlayData.beforeID);

        mRam.buffData.RemoveBuff(first);
        Assert.NotEqual(77, mRam.outlook.curModel);
        mRam.buffData.RemoveBuff(second);
        Assert.Equal(77, mRam.outlook.curModel);
        Assert.Equal(0, mRam.cosPlayData.beforeID);
        Assert.Same(mRam.coreProp, mRam.mCurProp);
        Assert.Equal(1000, mRam.coreProp.GetLongProp("hpMax"));
    }

    [Fact]
    public void What_was_added_before_a_transformation_is_taken_back_where_it_was_added()
    {
        mRam.buffData.AddBuff(BuffEffectType.PropChangeRevert);
        mRam.buffData.AddBuff(BuffEffectType.CosPlayProp);
        mRam.buffData.RemoveBuff(BuffEffectType.PropChangeRevert);

        Assert.Equal(0, mRam.coreProp.GetVar("atk"));
        Assert.Equal(0, mRam.changeProp.GetVar("atk"));
    }

    [Fact]
    public void One_whom_the_server_drives_keeps_his_life_and_level_through_a_transformation_and_goes_as_fast_as_the_monster()
    {
        MonsterData other = NewRam(8);
        other.coreProp.SetProp("level", 5);
        other.buffData.AddBuff(BuffEffectType.CosPlayProp, 1, 0, 5000, 0);

        Assert.Equal(500, other.mCurProp.GetLongProp("hp"));
        Assert.Equal(1000, other.mCurProp.GetLongProp("hpMax"));
        Assert.Equal(4, other.mCurProp.GetFloatProp("speed", true));
        Assert.Equal(5, other.mCurProp.GetIntProp("level", true));
    }

    [Fact]
    public void Nobody_becomes_a_monster_that_there_is_not()
    {
        mRam.buffData.AddBuff(NOBODY);
        mRam.buffData.RemoveBuff(NOBODY);

        Assert.Equal(77, mRam.outlook.curModel);
        Assert.Equal(1, CountErrors("BuffData:Cosplay() can't find monsterID = 999 !!"));
    }

    [Fact]
    public void Cooldowns_run_faster_for_a_while()
    {
        mRam.buffData.AddBuff(BuffEffectType.SpeedUpCD);
        Assert.Equal((CDHandleType.SPEED, 2f), (mRam.skillCDData.cdType, mRam.skillCDData.speed));
        mRam.buffData.RemoveBuff(BuffEffectType.SpeedUpCD);
        Assert.Equal(1, mRam.skillCDData.speed);
    }

    /// <summary>The newest counts; when it goes, the one before it does again.</summary>
    [Theory]
    [InlineData(BuffEffectType.ChangeSkill, ANOTHER_SKILL, new[] { 201f, 301f, -1f })]
    [InlineData(BuffEffectType.SpeedUpCD, FASTER, new[] { 2f, 4f, 1f })]
    [InlineData(BuffEffectType.CosPlay, BuffEffectType.CosPlayProp, new[] { 21f, 22f, 0f })]
    public void What_two_buffs_change_goes_with_neither_alone(int first, int second, float[] values)
    {
        mRam.buffData.AddBuff(first);
        mRam.buffData.AddBuff(second);
        Pass(1.1f);
        Assert.Equal(values[1], Value());
        mRam.buffData.RemoveBuff(first);
        Assert.Equal(values[1], Value());
        mRam.buffData.AddBuff(first);
        mRam.buffData.RemoveBuff(first);
        Assert.Equal(values[1], Value());
        mRam.buffData.RemoveBuff(second);
        Assert.Equal(values[2], Value());

        mRam.buffData.AddBuff(first);
        mRam.buffData.AddBuff(second);
        mRam.buffData.RemoveBuff(second);
        Assert.Equal(values[0], Value());

        float Value() => first switch
        {
            BuffEffectType.ChangeSkill => mRam.gestData.GetSkill(101),
            BuffEffectType.SpeedUpCD => mRam.skillCDData.speed,
            _ => mRam.cosPlayData.monsterID,
        };
    }

    /// <summary>Whatever came, went or came again in between.</summary>
    [Fact]
    public void After_his_last_buff_a_fighter_is_as_he_was()
    {
        int[] buffs = [.. mEffects.Keys.Except([BuffEffectType.PropChange, NOBODY, POISON])];
        for (int seed = 0; seed < 100; seed++)
        {
            var random = new Random(seed);
            MonsterData ram = NewRam();
            ram.outlook.curModel = 77;
            for (int i = 0; i < 30; i++)
            {
                int buff = buffs[random.Next(buffs.Length)];
                if (random.Next(3) == 0)
                    ram.buffData.RemoveBuff(buff);
                else
                    ram.buffData.AddBuff(buff);
                if (random.Next(3) > 0)
                    continue;
                Step(1, 0.7f);
                ram.buffData.Loop();
            }
            foreach (int buff in buffs.OrderBy(_ => random.Next()))
                ram.buffData.RemoveBuff(buff);
            PropData props = ram.coreProp;
            Assert.Equal((seed, 0, 0, 0), (seed, props.GetVar("atk"), props.GetVar("hpMax"), ram.changeProp.GetVar("atk")));
            Assert.Equal((seed, 1000, true), (seed, props.GetLongProp("hpMax"), props.GetLongProp("hp") is > 0 and <= 1000));
            Assert.Equal((seed, 77, 0), (seed, ram.outlook.curModel, ram.cosPlayData.monsterID));
            Assert.Equal((seed, -1, 0f), (seed, ram.gestData.GetSkill(101), ram.gestData.GetSkillPower(101, 1)));
            Assert.Equal((seed, false, false), (seed, ram.IsHideState(), props.GetBoolProp("isFobidSprint")));
            Assert.True(ram.skillCDData.speed is 0 or 1, $"{seed}: cooldowns run at {ram.skillCDData.speed}");
            Assert.Same(props, ram.mCurProp);
            Assert.DoesNotContain(Enumerable.Range(1, 22), ram.buffData.IsHaveEffect);
        }
    }

    [Fact]
    public void More_life_than_usual_outlasts_scratches_and_cures_but_not_the_buff()
    {
        mRam.coreProp.SetProp("hp", 1000L);
        mRam.buffData.AddBuff(STRONG);
        Assert.Equal(1200, mRam.coreProp.GetLongProp("hp"));
        mRam.coreProp.SetProp("hp", 1150L);
        Assert.Equal(1150, mRam.coreProp.GetLongProp("hp"));
        mRam.buffData.AddBuff(CURE);
        Assert.Equal(1180, mRam.coreProp.GetLongProp("hp"));

        mRam.coreProp.SetProp("hp", 150L);
        mRam.buffData.RemoveBuff(STRONG);
        Assert.Equal(1, mRam.coreProp.GetLongProp("hp"));
    }

    /// <summary>Whoever decides on him.</summary>
    [Theory]
    [InlineData(0)]
    [InlineData(8)]
    public void No_buff_raises_the_dead_or_kills_by_its_end(long id)
    {
        MonsterData ram = id == 0 ? mRam : NewRam(id);
        PropData props = ram.coreProp;
        // By its end, and by what it does.
        Give(FEVER);
        props.SetProp("hp", 0L);
        ram.buffData.RemoveBuff(FEVER);
        Assert.Equal(0, props.GetLongProp("hp"));
        Give(VIGOUR);
        Assert.Equal(0, props.GetLongProp("hp"));
        ram.buffData.RemoveBuff(VIGOUR);

        props.SetProp("hp", 100L);
        Give(VIGOUR);
        Assert.Equal(150, props.GetLongProp("hp"));
        props.SetProp("hp", 20L);
        ram.buffData.RemoveBuff(VIGOUR);
        Assert.Equal(1, props.GetLongProp("hp"));

        void Give(int buff)
        {
            if (id == 0)
                ram.buffData.AddBuff(buff);
            else
                ram.buffData.AddBuff(buff, 1, 0, 5000, 0);
        }
    }

    /// <summary>Nobody can say whether it holds a buff that is heard of before it, or after it, and that one's heartbeats.</summary>
    [Theory]
    [InlineData(STRONG)]
    [InlineData(FEVER)]
    [InlineData(VIGOUR)]
    [InlineData(POISON)]
    [InlineData(BuffEffectType.CosPlayProp)]
    public void What_the_server_has_said_last_of_his_life_stands(int buff)
    {
        MonsterData ram = NewRam(8);
        ram.buffData.AddBuff(buff, 1, 0, 5000, 0);
        for (int life = 300; life < 303; life++)
        {
            ram.SetServerProp("hpMax", 900L);
            ram.SetServerProp("hp", (long)life);
            for (int times = 0; times < 2; times++)
            {
                Check(life);
                ram.buffData.RemoveBuff(buff);
                Check(life);
                ram.buffData.AddBuff(buff, 1, 0, 5000, 0);
            }
        }

        void Check(int life)
        {
            Step(1, 1.1f);
            ram.buffData.Loop();
            Assert.Equal((life, 900), (ram.mCurProp.GetLongProp("hp"), ram.mCurProp.GetLongTotal("hpMax")));
        }
    }

    /// <summary>Windows show what they have heard last, whichever buff ends first.</summary>
    [Theory]
    [InlineData(BuffEffectType.CosPlayProp, STRONG)]
    [InlineData(STRONG, BuffEffectType.CosPlayProp)]
    public void Windows_hear_of_the_life_that_counts(int first, int second)
    {
        object? heard = null;
        foreach (PropData props in (PropData[])[mRam.coreProp, mRam.changeProp])
        {
            props.SetNotifyType(PropNotifyType.ALL);
            props.Bind(_ => heard = props.GenAysnList().Find(told => told.key == "hp")?.value ?? heard);
        }
        Check(() => mRam.buffData.AddBuff(first));
        Check(() => mRam.buffData.AddBuff(second));
        Check(() => mRam.buffData.RemoveBuff(first));
        Check(() => mRam.buffData.RemoveBuff(second));

        void Check(Action happens)
        {
            happens();
            Assert.Equal(mRam.mCurProp.GetLongProp("hp"), heard);
        }
    }

    /// <summary>With the new one its entity hears once more of all that is at work.</summary>
    /// <param name="wait">Seconds until the shape changes, which is his own again after another five.</param>
    [Theory]
    [InlineData(0)]
    [InlineData(5)]
    public void A_buff_whose_time_is_out_shows_on_no_new_body(int wait)
    {
        Replace("buff", $$"""
            {
              "3": { "id": 3, "type": 3, "maxLayer": 1, "duration": 5, "buffEffectId": 5 },
              "4": { "id": 4, "type": 4, "waitTime": {{wait}}, "maxLayer": 1, "duration": 5, "buffEffectId": 10 }
            }
            """);
        List<BuffEvent> told = [];
        BuffNotifyData notify = mRam.buffData.notify;
        notify.Bind(_ => told.AddRange(notify.buffID == 3 ? [notify.buffEvent] : []));
        mRam.outlook.Bind(_ => mRam.buffData.UpdateAllBuffEffect());
        mRam.buffData.AddBuff(3);
        mRam.buffData.AddBuff(4);
        int shape = mRam.outlook.curModel;
        Pass(5.1f);
        Assert.NotEqual(shape, mRam.outlook.curModel);
        Assert.Equal(BuffEvent.DEL, told[^1]);
    }

    /// <summary>Nobody tells the figures of somebody who is far away, and his buff goes on.</summary>
    [Fact]
    public void Of_all_heartbeats_that_waited_for_fresh_figures_only_one_is_left_to_do()
    {
        MonsterData other = NewRam(8);
        other.coreProp.SetUseLocal(false);
        other.buffData.AddBuff(RAMP, 1, 0, 60_000, 0);
        for (int i = 0; i < 10; i++)
        {
            Step(1, 1.1f);
            // There is no server to ask.
            other.coreProp.SetReqTime();
            other.buffData.Loop();
        }
        other.coreProp.UpdateFightProps(new() { ["atk"] = 2000 });
        Assert.Equal(5, other.coreProp.GetVar("atk"));
    }

    [Fact]
    public void A_buff_can_take_others_away()
    {
        mRam.buffData.AddBuff(BuffEffectType.Stun);
        mRam.buffData.AddBuff(BuffEffectType.Hide);
        mRam.buffData.AddBuff(BuffEffectType.RemoveBuff);
        mRam.buffData.AddBuff(BuffEffectType.RemoveBuffID);
        Assert.False(mRam.buffData.IsHaveBuff(BuffEffectType.Hide, 0));
        mRam.buffData.Loop();
        Assert.False(mRam.buffData.IsHaveBuff(BuffEffectType.Stun, 0));
    }

    [Fact]
    public void Where_the_client_simulates_a_loss_of_life_is_a_blow()
    {
        List<(long, int)> blows = [];
        BeHitBoxData box = mRam.coreData.behitBox;
        box.Bind(_ => blows.Add((box.hitId, box.hurt)));
        mRam.buffData.SetEnemy(5);
        mRam.buffData.AddBuff(POISON);
        Pass(1.1f);

        Assert.Equal([(5, 50), (5, 50)], blows);
        Assert.Equal(500, mRam.coreProp.GetLongProp("hp"));
    }

    [Fact]
    public void A_cure_goes_as_far_as_life_does_and_not_to_the_dead()
    {
        mRam.coreProp.SetProp("hp", 990L);
        mRam.buffData.AddBuff(CURE);
        Assert.Equal(1000, mRam.coreProp.GetLongProp("hp"));
        Assert.Equal((DamageType.CURE, 10), (mRam.damage.type, mRam.damage.value));

        mRam.coreProp.SetProp("hp", 0L);
        mRam.isDead = true;
        mRam.buffData.AddBuff(CURE);
        Assert.Equal(0, mRam.coreProp.GetLongProp("hp"));
    }

    [Fact]
    public void A_skill_is_stronger_for_a_while()
    {
        mRam.buffData.AddBuff(BuffEffectType.AddSkillPower);
        Assert.Equal(1.5f, mRam.gestData.GetSkillPower(101, 1));
        mRam.buffData.RemoveBuff(BuffEffectType.AddSkillPower);
        Assert.Equal(0, mRam.gestData.GetSkillPower(101, 1));
    }
}
