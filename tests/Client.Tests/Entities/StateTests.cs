using System.Numerics;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;
using static Kestrun.Data.ParamConst;

namespace Kestrun.Tests.Entities;

public sealed class StateTests : FighterTest
{
    /// <summary>Where several ways are open, their order decides.</summary>
    public static TheoryData<KxState, int, int[], int> Ways { get; } = new()
    {
        { new PetSM(), State.STAND, [B_MOVE, B_ATTACK], State.RUN },
        { new PetSM(), State.STAND, [B_MOVE, B_LOCK_MOVE, B_RIGIDITY], State.STAND },
        { new PetSM(), State.STAND, [B_MOVE, FUNC_DIE_CHECK], State.DIE },
        { new PlayerSM(), State.STAND, [B_COLLECT, FUNC_DIE_CHECK], State.COLLECT },
        { new NpcSM(), State.STAND, [B_MOVE, B_SHOW], State.RUN },
        { new PetSM(), State.RUN, [B_MOVE, B_ATTACK, B_RIGIDITY], State.RUN },
        { new PetSM(), State.RUN, [B_MOVE, B_FLOAT], State.FLOAT },
        { new PlayerSM(), State.RUN, [B_MOVE, B_JUMP], State.JUMP },
        { new PetSM(), State.SKILL, [B_ROLL], State.STAND },
        { new PetSM(), State.SKILL, [B_ATTACK, B_ROLL, B_MOVE], State.SPRINT },
        { new PetSM(), State.SPRINT, [B_FLOAT, FUNC_STUN_CHECK], State.SPRINT },
        { new PetSM(), State.FLOAT, [B_MOTION_DONE, B_FLY, FUNC_DIE_CHECK], State.FLOORDOWN },
        { new PetSM(), State.FLOORDOWN, [B_MOTION_DONE, N_HP], State.CLIMBUP },
        { new PetSM(), State.FLOORDOWN, [B_MOTION_DONE, FUNC_DIE_CHECK], State.DISAPPEAR },
        { new PlayerSM(), State.FLOORDOWN, [B_MOTION_DONE, FUNC_DIE_CHECK], State.DIE },
        { new PetSM(), State.DIE, [B_MOTION_DONE, N_HP], State.CLIMBUP },
        { new MonsterSM(), State.DIE, [B_MOTION_DONE, N_HP], State.DISAPPEAR },
        { new MonsterSM(), State.APPEAR, [B_FLOAT, FUNC_DIE_CHECK], State.APPEAR },
        { new DeputySM(), State.APPEAR, [B_FLOAT, FUNC_DIE_CHECK], State.FLOAT },
        { new PlayerSM(), State.JUMP, [], State.JUMP },
        { new PlayerSM(), State.JUMP, [B_MOTION_DONE], State.STAND },
        { new PlayerSM(), State.EMOJI, [B_MOTION_DONE], State.EMOJI },
    };

    /// <param name="holds">What is true from then on. Without <see cref="N_HP"/> there is no life left.</param>
    [Theory]
    [MemberData(nameof(Ways), DisableDiscoveryEnumeration = true)]
    public void From_each_state_the_first_way_that_is_open_is_taken(KxState machine, int from, int[] holds, int to)
    {
        Begin(machine, null);
        machine.SetCurState(from);
        foreach (int param in holds)
        {
            machine.SetParamValue(param, true);
            machine.SetParamValue(param, () => true);
            machine.SetParamValue(param, 1L);
        }
        machine.Loop();
        Assert.Equal(State.GetStateName(to), State.GetStateName(machine.GetCurState()));
    }

    [Fact]
    public void Who_is_thrown_up_does_nothing_else_until_he_lies()
    {
        MonsterData ram = CreateMonster();
        var machine = new MonsterSM();
        Begin(machine, ram);
        machine.SetCurState(State.SKILL);
        ram.moveHandler.SetDir(Vector3.UnitX, 3);
        machine.SetParamValue(B_FLOAT, true);
        machine.SetParamValue(B_ROLL, true);
        machine.SetCurState(State.FLOAT);
        Assert.Equal((default, true, true),
            (ram.moveHandler.moveDir, ram.skillHandler.stopAttack, machine.GetBoolValue(B_LOCK_MOVE)));
        machine.SetCurState(State.FLOORDOWN);
        Assert.Equal((false, false, false),
            (machine.GetBoolValue(B_LOCK_MOVE), machine.GetBoolValue(B_FLOAT), machine.GetBoolValue(B_ROLL)));
    }

    /// <summary>In the same frame, and a hero whose stick is still held walks on.</summary>
    [Fact]
    public void A_stun_lasts_as_long_as_its_buff()
    {
        var hero = (HeroData)Scene.CreateEntityAndData(new PlayerCoreData { id = 7, etype = EntityType.Hero })!;
        var machine = new PlayerSM();
        Begin(machine, hero);
        hero.buffData.AddState(BuffEffectType.Stun);
        machine.SetParamValue(FUNC_STUN_CHECK, () => hero.buffData.IsHaveEffect(BuffEffectType.Stun));
        machine.SetCurState(State.STAND);
        machine.Loop();
        machine.Loop();
        Assert.Equal(State.STUN, machine.GetCurState());

        hero.stickDirection = Vector3.UnitZ;
        int moves = 0;
        hero.stickData.Bind(_ => moves++);
        hero.buffData.RemoveState(BuffEffectType.Stun);
        machine.Loop();
        Assert.Equal((State.STAND, false), (machine.GetCurState(), machine.GetBoolValue(B_LOCK_MOVE)));
        Assert.Equal(1, moves);
    }

    [Fact]
    public void Who_stands_about_shows_something_unless_he_fights()
    {
        MonsterData ram = CreateMonster();
        ram.config = new MonsterConfig { showProbability = 100 };
        var machine = new MonsterSM();
        Begin(machine, ram);
        machine.SetCurState(State.STAND);
        machine.Loop();
        ram.SetFightState(true);
        Pass(9);
        Assert.Equal(State.STAND, machine.GetCurState());
        ram.SetFightState(false);
        Pass(0);
        Assert.Equal(State.SHOW, machine.GetCurState());

        void Pass(float seconds)
        {
            Step(1, seconds);
            machine.Loop();
        }
    }

    [Fact]
    public void A_player_swings_no_weapon_beside_somebody_to_talk_with()
    {
        var player = (PlayerData)Scene.CreateEntityAndData(new PlayerCoreData { id = 5, etype = EntityType.Player })!;
        player.config = new PlayerConfig();
        long trader = Scene.CreateEntity(new BaseCoreData { id = 6, etype = EntityType.Npc, position = new(0, 0, 2) });
        Scene.RegEntityData(trader);
        var machine = new PlayerSM();
        Begin(machine, player);
        machine.SetCurState(State.STAND);
        machine.Loop();
        Assert.Equal(State.STAND, StateAfter(13));
        Scene.UnregEntityData(trader);
        Assert.Equal(State.SHOW, StateAfter(13));

        int StateAfter(float seconds)
        {
            Step(1, seconds);
            machine.Loop();
            return machine.GetCurState();
        }
    }

    [Fact]
    public void A_machine_out_of_the_pool_knows_its_states_but_nothing_of_the_last_owner()
    {
        var machine = new MonsterSM();
        KxListener listener = Begin(machine, null);
        List<long> told = [];
        listener.AddEvent(ComEvent.STATE_CHANGE_EVENT, told.Add);
        machine.SetCurState(State.STAND);
        machine.SetParamValue(B_MOVE, true);
        machine.Pause(true);
        machine.Loop();
        Assert.Equal([State.STAND], told);
        machine.Pause(false);
        machine.Loop();
        Assert.Equal([State.STAND, State.RUN], told);

        machine.Destroy();
        machine.Create();
        Assert.Equal((-1, false), (machine.GetCurState(), machine.GetBoolValue(B_MOVE)));
        machine.AddData(DataDefine.Root, null);
        machine.SetCurState(State.RUN);
        machine.Loop();
        Assert.Equal([State.STAND, State.RUN, State.RUN, State.STAND], told);
    }

    private static KxListener Begin(KxState machine, EntityData? data)
    {
        var listener = new KxListener();
        machine.AddEventListener(listener);
        machine.Create();
        machine.AddData(DataDefine.Root, data);
        return listener;
    }
}
