using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Tests;

public sealed class BuffTests : FighterTest
{
    private const int STACK = 1, LONGER = 2, LIGHT = 3, HEAVY = 4, EQUAL = 5, ALIVE = 6, SHY = 7, GUARD = 8, SLOW = 9;

    private readonly List<(BuffEvent, int)> mTold = [];

    public BuffTests()
    {
        Replace("buff", """
            {
              "1": { "id": 1, "type": 1, "overlayType": "LAYER", "maxLayer": 3, "duration": 5, "buffEffectId": 1 },
              "2": { "id": 2, "type": 1, "overlayType": "TIME", "maxLayer": 1, "duration": 10, "buffEffectId": 1 },
              "3": { "id": 3, "type": 2, "mutexId": 1, "weight": 1, "maxLayer": 1, "duration": 9, "buffEffectId": 1 },
              "4": { "id": 4, "type": 2, "mutexId": 1, "weight": 2, "maxLayer": 1, "duration": 9, "buffEffectId": 1 },
              "5": { "id": 5, "type": 2, "mutexId": 1, "weight": 2, "maxLayer": 1, "duration": 9, "buffEffectId": 1 },
              "6": { "id": 6, "type": 3, "isRemovePropertyZero": "hp", "maxLayer": 1, "duration": 9, "buffEffectId": 1},
              "7": { "id": 7, "type": 3, "isRemoveBeHit": true, "maxLayer": 1, "duration": 9, "buffEffectId": 1 },
              "8": { "id": 8, "type": 4, "maxLayer": 1, "duration": 9, "buffEffectId": 2 },
              "9": { "id": 9, "type": 5, "waitTime": 1, "maxLayer": 1, "duration": 1, "buffEffectId": 1 },
              "10": { "id": 10, "type": 5, "maxLayer": 1, "duration": 1, "buffEffectId": 77 }
            }
            """);
        Replace("buff_effect", """
            {
              "1": [
                { "buffEffectId": 1, "layer": 1, "effectType": 8 },
                { "buffEffectId": 1, "layer": 2, "effectType": 8 },
                { "buffEffectId": 1, "layer": 3, "effectType": 8 }
              ],
              "2": [
                { "buffEffectId": 2, "layer": 1, "effectType": 7, "effectValue1": "3" },
                { "buffEffectId": 2, "layer": 1, "effectType": 21, "effectValue1": "9" }
              ]
            }
            """);
    }

    /// <summary>A ram with a buff, and a note of what its entity hears from now on.</summary>
    private BuffData Give(params int[] ids)
    {
        BuffData buffs = NewRam().buffData;
        buffs.notify.Bind(_ => mTold.Add((buffs.notify.buffEvent, buffs.notify.buffID)));
        foreach (int id in ids)
            buffs.AddBuff(id);
        return buffs;
    }

    private void Pass(BuffData buffs, float seconds)
    {
        Step(1, seconds);
        buffs.Loop();
    }

    [Fact]
    public void A_buff_works_at_once_or_after_its_wait_and_ends_by_itself()
    {
        BuffData buffs = Give(STACK, SLOW);
        Assert.Equal([(BuffEvent.ADD, STACK), (BuffEvent.Active, STACK), (BuffEvent.ADD, SLOW)], mTold);

        // Who comes into view hears of those that have begun.
        mTold.Clear();
        buffs.UpdateAllBuffEffect();
        Assert.Equal([(BuffEvent.Active, STACK)], mTold);

        mTold.Clear();
        Pass(buffs, 1.5f);
        Assert.Equal([(BuffEvent.Active, SLOW)], mTold);
        Pass(buffs, 1);
        Pass(buffs, 2);
        Assert.True(buffs.IsHaveBuff(STACK, 0));
        Pass(buffs, 0.5f);
        Assert.Equal([(BuffEvent.Active, SLOW), (BuffEvent.DEL, SLOW), (BuffEvent.DEL, STACK)], mTold);
        Assert.False(buffs.IsHaveEffect(BuffEffectType.Endure));
    }

    [Fact]
    public void A_buff_that_never_began_undoes_nothing()
    {
        BuffData buffs = Give(STACK, SLOW);
        buffs.RemoveBuff(SLOW);

        Assert.True(buffs.IsHaveEffect(BuffEffectType.Endure));
    }

    [Fact]
    public void One_that_stacks_goes_up_to_its_highest_layer()
    {
        BuffData buffs = Give(STACK, STACK, STACK, STACK);
        Assert.True(buffs.IsHaveBuff(STACK, 3));
        Assert.False(buffs.IsHaveBuff(STACK, 2));
        Assert.Equal(["count", "1", "2", "3", "4"], buffs.GetAysnList().Select(record => record.key));
        Assert.Equal([4, STACK, 0f, 5f, 3], buffs.GetAysnList().Select(record => record.value!));
    }

    [Fact]
    public void One_that_does_not_stack_gets_longer_each_time()
    {
        BuffData buffs = Give(LONGER);
        Pass(buffs, 3);
        buffs.AddBuff(LONGER);
        Assert.Equal(17f, buffs.GetAysnList()[3].value);
        Pass(buffs, 5);
        buffs.AddBuff(LONGER);
        Assert.Equal(29f, buffs.GetAysnList()[3].value);
    }

    [Fact]
    public void Of_a_group_the_weightier_stays_or_else_the_newer()
    {
        BuffData buffs = Give(LIGHT, HEAVY, LIGHT);
        Assert.False(buffs.IsHaveBuff(LIGHT, 0));
        Assert.True(buffs.IsHaveBuff(HEAVY, 0));
        buffs.AddBuff(EQUAL);
        Assert.False(buffs.IsHaveBuff(HEAVY, 0));
        Assert.True(buffs.IsHaveBuff(EQUAL, 0));
    }

    [Fact]
    public void Some_buffs_keep_others_away()
    {
        BuffData buffs = Give(GUARD, ALIVE, SLOW, STACK);
        Assert.False(buffs.IsHaveBuff(ALIVE, 0));
        Assert.False(buffs.IsHaveBuff(SLOW, 0));
        Assert.True(buffs.IsHaveBuff(STACK, 0));
    }

    [Fact]
    public void Some_end_with_a_blow_or_with_life()
    {
        MonsterData ram = NewRam();
        ram.buffData.AddBuff(SHY);
        ram.buffData.AddBuff(ALIVE);
        ram.buffData.Loop();
        ram.buffData.SetHurtState();
        ram.buffData.Loop();
        Assert.False(ram.buffData.IsHaveBuff(SHY, 0));
        ram.buffData.AddBuff(SHY);
        ram.coreProp.SetProp("hp", 0L);
        ram.buffData.Loop();
        Assert.False(ram.buffData.IsHaveBuff(ALIVE, 0));
        Assert.True(ram.buffData.IsHaveBuff(SHY, 0));
    }

    [Fact]
    public void The_server_decides_on_those_whom_it_drives()
    {
        BuffData buffs = NewRam(7).buffData;
        buffs.AddBuff(LONGER);
        Assert.False(buffs.IsHaveBuff(LONGER, 0));

        buffs.AddBuff(new Buff { buffId = STACK, layer = 2, passTime = 1000, duration = 3000, creator = 9 });
        Assert.True(buffs.IsHaveBuff(STACK, 2));
        buffs.UpdateBuff(STACK, 9, 10000, 4000, 9);
        Assert.True(buffs.IsHaveBuff(STACK, 3));
        Pass(buffs, 5.9f);
        Assert.True(buffs.IsHaveBuff(STACK, 0));
        Pass(buffs, 0.1f);
        Assert.False(buffs.IsHaveBuff(STACK, 0));
        Assert.False(buffs.IsHaveEffect(BuffEffectType.Endure));
    }

    [Fact]
    public void What_the_client_gave_goes_when_the_server_takes_over()
    {
        BuffData buffs = Give(STACK);
        buffs.SetMode(EntityMode.MULT);
        buffs.AddBuff(LONGER, 1, 0, 5000, 0);
        buffs.Loop();

        Assert.False(buffs.IsHaveBuff(STACK, 0));
        Assert.True(buffs.IsHaveBuff(LONGER, 0));
    }

    [Fact]
    public void What_the_tables_lack_is_reported_and_left_out()
    {
        BuffData buffs = Give(10, 99);

        Assert.False(buffs.IsHaveBuff(10, 0));
        Assert.Equal(1, CountErrors("buff: can't create buff = 10 's effect"));
        Assert.Equal(1, CountErrors("buff: buffId:99 not found"));
    }
}
