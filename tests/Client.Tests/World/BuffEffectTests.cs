using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Tests;

public sealed class BuffEffectTests : FighterTest
{
    /// <summary>Each effect has the buff of its own number, which lasts for ten seconds.</summary>
    private static readonly (int Buff, string Effect)[] mEffects =
    [
        (1, """ "effectType": 2, "effectValue1": "atk = atk * 0.1" """),
        (2, """ "effectType": 1, "effectValue1": "atk = atk * 0.1" """),
        (3, """ "effectType": 2, "effectValue1": "atk = 5", "heartbeat": 1 """),
        (4, """ "effectType": 5 """),
        (5, """ "effectType": 12 """),
        (6, """ "effectType": 12 """),
        (7, """ "effectType": 18 """),
        (8, """ "effectType": 19 """),
        (9, """ "effectType": 10, "effectValue1": "21" """),
        (10, """ "effectType": 11, "effectValue1": "22" """),
        (11, """ "effectType": 10, "effectValue1": "999" """),
        (12, """ "effectType": 14, "effectValue1": "0.5", "heartbeat": 1 """),
        (13, """ "effectType": 6, "effectValue1": "4" """),
        (14, """ "effectType": 20, "effectValue1": "5" """),
        (15, """ "effectType": 1, "effectValue1": "hp = -50", "heartbeat": 1 """),
        (16, """ "effectType": 1, "effectValue1": "hp = 30" """),
        (17, """ "effectType": 17, "effectValue1": "101", "effectValue2": "1.5" """),
    ];

    private readonly MonsterData mRam;

    public BuffEffectTests()
    {
        mRam = NewRam();
        mRam.outlook.curModel = 77;
    }

    protected override IReadOnlyDictionary<string, string> Tables { get; } = new Dictionary<string, string>
    {
        ["buff"] = Join(row => $$"""{ "id": {{row}}, "type": {{row}}, "maxLayer": 1, "duration": 10, "buffEffectId": {{row}} }"""),
        ["buff_effect"] = Join(row => $$"""[ { "buffEffectId": {{row}}, "layer": 1, {{mEffects[row - 1].Effect}} } ]"""),
    };

    private static string Join(Func<int, string> write) =>
        $"{{ {string.Join(",\n", mEffects.Select(effect => $"\"{effect.Buff}\": {write(effect.Buff)}"))} }}";

    private void Pass(float seconds)
    {
        Step(1, seconds);
        mRam.buffData.Loop();
    }

    [Fact]
    public void A_property_is_changed_for_a_while_or_for_good()
    {
        mRam.buffData.AddBuff(1);
        mRam.buffData.AddBuff(2);
        Assert.Equal(248, mRam.coreProp.GetVar("atk"));
        Pass(11);
        Assert.Equal(124, mRam.coreProp.GetVar("atk"));
    }

    [Fact]
    public void All_that_a_heartbeat_added_is_taken_back()
    {
        mRam.buffData.AddBuff(3);
        Pass(1.1f);
        Pass(1.1f);
        Assert.Equal(15, mRam.coreProp.GetVar("atk"));
        mRam.buffData.RemoveBuff(3);
        Assert.Equal(0, mRam.coreProp.GetVar("atk"));
    }

    [Fact]
    public void A_change_waits_until_the_figures_are_fresh()
    {
        MonsterData other = NewRam(8);
        other.coreProp.SetUseLocal(false);
        other.buffData.AddBuff(1, 1, 0, 5000, 0);
        Assert.Equal(0, other.coreProp.GetVar("atk"));

        other.coreProp.UpdateFightProps(new() { ["atk"] = 2000 });
        Assert.Equal(200, other.coreProp.GetVar("atk"));
    }

    [Fact]
    public void A_stunned_one_gets_off_and_stops()
    {
        mRam.coreProp.SetProp("rideId", 3);
        mRam.buffData.AddBuff(4);

        Assert.True(mRam.buffData.IsHaveEffect(BuffEffectType.Stun));
        Assert.True(mRam.skillHandler.stopAttack);
        Assert.Equal(0, mRam.coreProp.GetIntProp("rideId", false));
    }

    [Theory]
    [InlineData(5, 6, "hideState")]
    [InlineData(7, 8, "isFobidSprint")]
    [InlineData(8, 7, "isFobidSprint")]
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
    [InlineData(9, 10)]
    [InlineData(10, 9)]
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
        mRam.buffData.AddBuff(1);
        mRam.buffData.AddBuff(10);
        mRam.buffData.RemoveBuff(1);

        Assert.Equal(0, mRam.coreProp.GetVar("atk"));
        Assert.Equal(0, mRam.changeProp.GetVar("atk"));
    }

    [Fact]
    public void One_whom_the_server_drives_keeps_his_life_through_a_transformation()
    {
        MonsterData other = NewRam(8);
        other.buffData.AddBuff(10, 1, 0, 5000, 0);

        Assert.Equal(500, other.mCurProp.GetLongProp("hp"));
        Assert.Equal(1000, other.mCurProp.GetLongProp("hpMax"));
    }

    [Fact]
    public void Nobody_becomes_a_monster_that_there_is_not()
    {
        mRam.buffData.AddBuff(11);
        mRam.buffData.RemoveBuff(11);

        Assert.Equal(77, mRam.outlook.curModel);
        Assert.Equal(1, CountErrors("BuffData:Cosplay() can't find monsterID = 999 !!"));
    }

    [Fact]
    public void Cooldowns_run_faster_for_a_while()
    {
        mRam.buffData.AddBuff(12);
        Assert.Equal((CDHandleType.SPEED, 2f), (mRam.skillCDData.cdType, mRam.skillCDData.speed));
        mRam.buffData.RemoveBuff(12);
        Assert.Equal(1, mRam.skillCDData.speed);
    }

    [Fact]
    public void A_buff_can_take_others_away()
    {
        mRam.buffData.AddBuff(4);
        mRam.buffData.AddBuff(5);
        mRam.buffData.AddBuff(13);
        mRam.buffData.AddBuff(14);
        Assert.False(mRam.buffData.IsHaveBuff(5, 0));
        mRam.buffData.Loop();
        Assert.False(mRam.buffData.IsHaveBuff(4, 0));
    }

    [Fact]
    public void Where_the_client_simulates_a_loss_of_life_is_a_blow()
    {
        List<(long, int)> blows = [];
        BeHitBoxData box = mRam.coreData.behitBox;
        box.Bind(_ => blows.Add((box.hitId, box.hurt)));
        mRam.buffData.SetEnemy(5);
        mRam.buffData.AddBuff(15);
        Pass(1.1f);

        Assert.Equal([(5, 50), (5, 50)], blows);
        Assert.Equal(500, mRam.coreProp.GetLongProp("hp"));
    }

    [Fact]
    public void A_cure_goes_as_far_as_life_does_and_not_to_the_dead()
    {
        mRam.coreProp.SetProp("hp", 990L);
        mRam.buffData.AddBuff(16);
        Assert.Equal(1000, mRam.coreProp.GetLongProp("hp"));
        Assert.Equal((DamageType.CURE, 10), (mRam.damage.type, mRam.damage.value));

        mRam.coreProp.SetProp("hp", 0L);
        mRam.isDead = true;
        mRam.buffData.AddBuff(16);
        Assert.Equal(0, mRam.coreProp.GetLongProp("hp"));
    }

    [Fact]
    public void A_skill_is_stronger_for_a_while()
    {
        mRam.buffData.AddBuff(17);
        Assert.Equal(1.5f, mRam.gestData.GetSkillPower(101, 1));
        mRam.buffData.RemoveBuff(17);
        Assert.Equal(0, mRam.gestData.GetSkillPower(101, 1));
    }
}
