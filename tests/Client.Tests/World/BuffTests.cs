using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>When buffs start and end, and which buffs a fighter can have together.</summary>
public sealed class BuffTests : FighterTest
{
    // Buffs. The fighter is immovable while it has any of them except GUARD.

    /// <summary>Gets another layer when it is added again, up to three. Lasts 5 seconds.</summary>
    private const int STACKING = 1;
    /// <summary>Lasts longer when it is added again. Lasts 10 seconds.</summary>
    private const int PROLONGED = 2;

    // A fighter can have only one of these three.
    private const int LIGHT = 3;
    private const int HEAVY = 4;
    private const int EQUALLY_HEAVY = 5;

    private const int ENDS_WITH_HEALTH = 6;
    private const int ENDS_WITH_HIT = 7;
    /// <summary>Prevents the type of <see cref="ENDS_WITH_HEALTH"/>, and <see cref="DELAYED"/>.</summary>
    private const int GUARD = 8;
    /// <summary>Starts after a second, and then lasts another one.</summary>
    private const int DELAYED = 9;
    /// <summary>The tables don't contain the effects of this buff.</summary>
    private const int WITHOUT_EFFECTS = 10;
    private const int UNKNOWN = 99;

    /// <summary>The events that the fighter's entity has received.</summary>
    private readonly List<(BuffEvent Type, int Buff)> mEvents = [];

    public BuffTests()
    {
        ReplaceTable("buff", """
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
        ReplaceTable("buff_effect", """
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

    /// <summary>Creates a monster, records the events of its buffs, and adds these buffs.</summary>
    private BuffData CreateMonsterWith(params int[] buffIds)
    {
        BuffData buffs = CreateMonster().buffData;
        buffs.notify.Bind(_ => mEvents.Add((buffs.notify.buffEvent, buffs.notify.buffID)));
        foreach (int id in buffIds)
            buffs.AddBuff(id);
        return buffs;
    }

    private void Wait(BuffData buffs, float seconds)
    {
        Step(1, seconds);
        buffs.Loop();
    }

    private static bool HasBuff(BuffData buffs, int id) => buffs.IsHaveBuff(id, layer: 0);

    [Fact]
    public void A_buff_starts_at_once_or_after_its_wait_time_and_ends_after_its_duration()
    {
        // The first buff starts at once and lasts 5 seconds. The second one starts after a second and lasts another one.
        BuffData buffs = CreateMonsterWith(STACKING, DELAYED);
        Assert.Equal([(BuffEvent.ADD, STACKING), (BuffEvent.Active, STACKING), (BuffEvent.ADD, DELAYED)], mEvents);

        mEvents.Clear();
        Wait(buffs, 1.5f);
        Assert.Equal([(BuffEvent.Active, DELAYED)], mEvents);

        // After 4.5 seconds, only the second buff has ended. The first one lasts 5 seconds.
        mEvents.Clear();
        Wait(buffs, 1);
        Wait(buffs, 2);
        Assert.Equal([(BuffEvent.DEL, DELAYED)], mEvents);
        Assert.True(HasBuff(buffs, STACKING));

        mEvents.Clear();
        Wait(buffs, 0.5f);
        Assert.Equal([(BuffEvent.DEL, STACKING)], mEvents);
        // Without the buffs, the fighter isn't immovable any more.
        Assert.False(buffs.IsHaveEffect(BuffEffectType.Endure));
    }

    [Fact]
    public void An_entity_with_a_new_model_receives_only_the_buffs_that_have_started()
    {
        BuffData buffs = CreateMonsterWith(STACKING, DELAYED);
        mEvents.Clear();

        // The entity calls this when it has a new model.
        buffs.UpdateAllBuffEffect();

        Assert.Equal([(BuffEvent.Active, STACKING)], mEvents);
    }

    [Fact]
    public void Removing_a_buff_that_has_not_started_does_not_undo_the_effect_of_another()
    {
        BuffData buffs = CreateMonsterWith(STACKING, DELAYED);

        buffs.RemoveBuff(DELAYED);

        Assert.True(buffs.IsHaveEffect(BuffEffectType.Endure));
    }

    [Fact]
    public void A_stacking_buff_gets_more_layers_up_to_its_maximum()
    {
        const int MAX_LAYER = 3;
        BuffData buffs = CreateMonsterWith(STACKING, STACKING, STACKING, STACKING);

        Assert.True(buffs.IsHaveBuff(STACKING, MAX_LAYER));
        Assert.False(buffs.IsHaveBuff(STACKING, MAX_LAYER - 1));
    }

    [Fact]
    public void Scripts_receive_four_values_for_each_buff()
    {
        List<KxKeyValue> values = CreateMonsterWith(STACKING, STACKING).GetAysnList();

        Assert.Equal(["count", "1", "2", "3", "4"], values.Select(value => value.key));
        // The number of values, and then the ID, the elapsed seconds, the duration and the layer.
        Assert.Equal([4, STACKING, 0f, 5f, 2], values.Select(value => value.value!));
    }

    [Fact]
    public void A_buff_that_does_not_stack_lasts_longer_each_time_it_is_added()
    {
        BuffData buffs = CreateMonsterWith(PROLONGED);

        // 7 of 10 seconds remain, and are added to the 10 seconds.
        Wait(buffs, 3);
        buffs.AddBuff(PROLONGED);
        Assert.Equal(7f + 10, buffs.buffs.Single().duration);

        // 12 of 17 seconds remain, and are added to the 17 seconds.
        Wait(buffs, 5);
        buffs.AddBuff(PROLONGED);
        Assert.Equal(12f + 17, buffs.buffs.Single().duration);
    }

    [Fact]
    public void Of_buffs_that_exclude_each_other_the_heaviest_stays_or_else_the_newest()
    {
        // The heavy buff replaces the first light one, and prevents the second one.
        BuffData buffs = CreateMonsterWith(LIGHT, HEAVY, LIGHT);
        Assert.False(HasBuff(buffs, LIGHT));
        Assert.True(HasBuff(buffs, HEAVY));

        // Of two equally heavy buffs, the newest stays.
        buffs.AddBuff(EQUALLY_HEAVY);
        Assert.False(HasBuff(buffs, HEAVY));
        Assert.True(HasBuff(buffs, EQUALLY_HEAVY));
    }

    [Fact]
    public void A_buff_can_prevent_other_buffs()
    {
        // The first buff prevents the next two, but not the last one.
        BuffData buffs = CreateMonsterWith(GUARD, ENDS_WITH_HEALTH, DELAYED, STACKING);

        Assert.False(HasBuff(buffs, ENDS_WITH_HEALTH));
        Assert.False(HasBuff(buffs, DELAYED));
        Assert.True(HasBuff(buffs, STACKING));
    }

    [Fact]
    public void Some_buffs_end_when_the_fighter_is_hit()
    {
        BuffData buffs = CreateMonsterWith(ENDS_WITH_HIT, ENDS_WITH_HEALTH);
        buffs.Loop();

        buffs.SetHurtState();
        buffs.Loop();

        Assert.False(HasBuff(buffs, ENDS_WITH_HIT));
        Assert.True(HasBuff(buffs, ENDS_WITH_HEALTH));

        // A new buff isn't ended by the last hit.
        buffs.AddBuff(ENDS_WITH_HIT);
        buffs.Loop();
        Assert.True(HasBuff(buffs, ENDS_WITH_HIT));
    }

    [Fact]
    public void Some_buffs_end_when_the_fighter_has_no_health_left()
    {
        MonsterData monster = CreateMonster();
        BuffData buffs = monster.buffData;
        buffs.AddBuff(ENDS_WITH_HIT);
        buffs.AddBuff(ENDS_WITH_HEALTH);

        monster.coreProp.SetProp("hp", 0L);
        buffs.Loop();

        Assert.False(HasBuff(buffs, ENDS_WITH_HEALTH));
        Assert.True(HasBuff(buffs, ENDS_WITH_HIT));
    }

    [Fact]
    public void The_server_decides_about_the_buffs_of_the_fighters_that_it_controls()
    {
        const long CREATOR = 9;
        BuffData buffs = CreateMonster(id: 7).buffData;
        buffs.AddBuff(PROLONGED);
        Assert.False(HasBuff(buffs, PROLONGED));

        buffs.AddBuff(new Buff { buffId = STACKING, layer = 2, passTime = 1000, duration = 3000, creator = CREATOR });
        Assert.True(buffs.IsHaveBuff(STACKING, layer: 2));

        // The layer is limited to the maximum of 3. After the update, 6 seconds of the buff remain.
        buffs.UpdateBuff(STACKING, layer: 9, duration: 10000, elapsed: 4000, CREATOR);
        Assert.True(buffs.IsHaveBuff(STACKING, layer: 3));
        Wait(buffs, 5.9f);
        Assert.True(HasBuff(buffs, STACKING));
        Wait(buffs, 0.1f);
        Assert.False(HasBuff(buffs, STACKING));
        // Without the buffs, the fighter isn't immovable any more.
        Assert.False(buffs.IsHaveEffect(BuffEffectType.Endure));
    }

    [Fact]
    public void Buffs_from_the_client_end_when_the_server_takes_control()
    {
        BuffData buffs = CreateMonsterWith(STACKING);

        // In this mode, the server controls the fighter.
        buffs.SetMode(EntityMode.MULT);
        buffs.AddBuff(PROLONGED, layer: 1, elapsed: 0, duration: 5000, creator: 0);
        buffs.Loop();

        Assert.False(HasBuff(buffs, STACKING));
        Assert.True(HasBuff(buffs, PROLONGED));
    }

    [Fact]
    public void A_buff_that_is_missing_in_the_tables_is_logged_and_left_out()
    {
        BuffData buffs = CreateMonsterWith(WITHOUT_EFFECTS, UNKNOWN);

        Assert.False(HasBuff(buffs, WITHOUT_EFFECTS));
        Assert.Equal(1, CountErrors("buff: can't create buff = 10 's effect"));
        Assert.Equal(1, CountErrors("buff: buffId:99 not found"));
    }
}
