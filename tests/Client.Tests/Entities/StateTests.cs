using System.Numerics;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;
using static Kestrun.Data.ParamConst;

namespace Kestrun.Tests.Entities;

/// <summary>The state machines of entities.</summary>
public sealed class StateTests : FighterTest
{
    /// <summary>
    /// Each row has a state machine, its current state, the conditions that become true, and the state that must follow. If
    /// the conditions allow several states, the state machine takes the one that comes first in its table.
    /// </summary>
    public static TheoryData<KxState, int, int[], int> Transitions { get; } = new()
    {
        // Standing: death comes before walking, and walking before attacks. An entity that has to walk and can't doesn't
        // stagger either.
        { new PetSM(), State.STAND, [B_MOVE, FUNC_DIE_CHECK], State.DIE },
        { new PetSM(), State.STAND, [B_MOVE, B_ATTACK], State.RUN },
        { new PetSM(), State.STAND, [B_MOVE, B_LOCK_MOVE, B_RIGIDITY], State.STAND },
        { new NpcSM(), State.STAND, [B_MOVE, B_SHOW], State.RUN },
        // A player's activities come before everything else.
        { new PlayerSM(), State.STAND, [B_COLLECT, FUNC_DIE_CHECK], State.COLLECT },

        // Running: attacks and staggering don't stop it, but a hit that throws the entity up does.
        { new PetSM(), State.RUN, [B_MOVE, B_ATTACK, B_RIGIDITY], State.RUN },
        { new PetSM(), State.RUN, [B_MOVE, B_FLOAT], State.FLOAT },
        { new PlayerSM(), State.RUN, [B_MOVE, B_JUMP], State.JUMP },

        // Skills: without B_ATTACK the skill is over, which comes before a roll. A roll interrupts a skill. Being thrown up or
        // stunned doesn't interrupt a roll.
        { new PetSM(), State.SKILL, [B_ROLL], State.STAND },
        { new PetSM(), State.SKILL, [B_ATTACK, B_ROLL, B_MOVE], State.SPRINT },
        { new PetSM(), State.SPRINT, [B_FLOAT, FUNC_STUN_CHECK], State.SPRINT },

        // An entity that was thrown up first lands. Then it stands up, or dies if it has no health left.
        { new PetSM(), State.FLOAT, [B_MOTION_DONE, B_FLY, FUNC_DIE_CHECK], State.FLOORDOWN },
        { new PetSM(), State.FLOORDOWN, [B_MOTION_DONE, N_HP], State.CLIMBUP },
        { new PetSM(), State.FLOORDOWN, [B_MOTION_DONE, FUNC_DIE_CHECK], State.DISAPPEAR },
        { new PlayerSM(), State.FLOORDOWN, [B_MOTION_DONE, FUNC_DIE_CHECK], State.DIE },

        // A dead pet can be revived until it disappears. A monster can't.
        { new PetSM(), State.DIE, [B_MOTION_DONE, N_HP], State.CLIMBUP },
        { new MonsterSM(), State.DIE, [B_MOTION_DONE, N_HP], State.DISAPPEAR },

        // While a monster appears, hits have no effect. Deputies react to them.
        { new MonsterSM(), State.APPEAR, [B_FLOAT, FUNC_DIE_CHECK], State.APPEAR },
        { new DeputySM(), State.APPEAR, [B_FLOAT, FUNC_DIE_CHECK], State.FLOAT },

        // A jump ends with its motion. A gesture lasts until the player does something else.
        { new PlayerSM(), State.JUMP, [], State.JUMP },
        { new PlayerSM(), State.JUMP, [B_MOTION_DONE], State.STAND },
        { new PlayerSM(), State.EMOJI, [B_MOTION_DONE], State.EMOJI },
    };

    /// <param name="conditions">
    /// The conditions that become true. With <see cref="N_HP"/>, the entity has some health left, otherwise none.
    /// </param>
    [Theory]
    [MemberData(nameof(Transitions), DisableDiscoveryEnumeration = true)]
    public void The_first_possible_transition_is_taken(KxState machine, int state, int[] conditions, int nextState)
    {
        StartMachine(machine, null);
        machine.SetCurState(state);
        foreach (int condition in conditions)
        {
            // Set the condition to true, whatever its type is. Each type only uses one of these values.
            machine.SetParamValue(condition, true);
            machine.SetParamValue(condition, () => true);
            machine.SetParamValue(condition, 1L);
        }

        machine.Loop();

        Assert.Equal(State.GetStateName(nextState), State.GetStateName(machine.GetCurState()));
    }

    [Fact]
    public void An_entity_that_is_thrown_up_cannot_act_until_it_lies_on_the_ground()
    {
        MonsterData ram = CreateMonster();
        var machine = new MonsterSM();
        StartMachine(machine, ram);
        machine.SetCurState(State.SKILL);
        ram.moveHandler.SetDir(Vector3.UnitX, 3);
        // These are requests: a hit throws the ram up, and the ram has to roll. When it has landed, both are over.
        machine.SetParamValue(B_FLOAT, true);
        machine.SetParamValue(B_ROLL, true);

        machine.SetCurState(State.FLOAT);
        Assert.Equal(default, ram.moveHandler.moveDir);
        Assert.True(ram.skillHandler.stopAttack);
        Assert.True(machine.GetBoolValue(B_LOCK_MOVE));

        machine.SetCurState(State.FLOORDOWN);
        Assert.False(machine.GetBoolValue(B_LOCK_MOVE));
        Assert.False(machine.GetBoolValue(B_FLOAT));
        Assert.False(machine.GetBoolValue(B_ROLL));
    }

    [Fact]
    public void A_stunned_hero_moves_again_in_the_frame_in_which_the_buff_ends()
    {
        var hero = (HeroData)Scene.CreateEntityAndData(new PlayerCoreData { id = 7, etype = EntityType.Hero })!;
        var machine = new PlayerSM();
        StartMachine(machine, hero);
        hero.buffData.AddState(BuffEffectType.Stun);
        machine.SetParamValue(FUNC_STUN_CHECK, () => hero.buffData.IsHaveEffect(BuffEffectType.Stun));
        machine.SetCurState(State.STAND);
        machine.Loop();
        Assert.Equal(State.STUN, machine.GetCurState());
        // The player is holding the joystick, which has no effect yet.
        hero.stickDirection = Vector3.UnitZ;
        int moveRequests = 0;
        hero.stickData.Bind(_ => moveRequests++);

        hero.buffData.RemoveState(BuffEffectType.Stun);
        machine.Loop();

        // The hero is standing now and may move. The change of state has requested a movement in the joystick's direction.
        Assert.Equal(State.STAND, machine.GetCurState());
        Assert.False(machine.GetBoolValue(B_LOCK_MOVE));
        Assert.Equal(1, moveRequests);
    }

    [Fact]
    public void A_standing_monster_sometimes_plays_another_motion_but_not_in_a_fight()
    {
        MonsterData ram = CreateMonster();
        // The chance is 100 %, so the monster always plays the other motion after 5 to 8 seconds.
        ram.config = new MonsterConfig { showProbability = 100 };
        var machine = new MonsterSM();
        StartMachine(machine, ram);
        machine.SetCurState(State.STAND);
        machine.Loop();

        ram.SetFightState(true);
        Assert.Equal(State.STAND, GetStateAfter(machine, seconds: 9));

        // During the fight, enough time has passed for the other motion.
        ram.SetFightState(false);
        Assert.Equal(State.SHOW, GetStateAfter(machine, seconds: 0));
    }

    /// <summary>In this motion, players swing their weapons. It starts after 6 to 12 seconds.</summary>
    [Fact]
    public void A_standing_player_sometimes_plays_another_motion_but_not_beside_a_trader()
    {
        const float SECONDS = 13;
        var player = (PlayerData)Scene.CreateEntityAndData(new PlayerCoreData { id = 5, etype = EntityType.Player })!;
        player.config = new PlayerConfig();
        long trader = Scene.CreateEntity(new BaseCoreData { id = 6, etype = EntityType.Npc, position = new(0, 0, 2) });
        Scene.RegEntityData(trader);
        var machine = new PlayerSM();
        StartMachine(machine, player);
        machine.SetCurState(State.STAND);
        machine.Loop();
        Assert.Equal(State.STAND, GetStateAfter(machine, SECONDS));

        Scene.UnregEntityData(trader);
        Assert.Equal(State.SHOW, GetStateAfter(machine, SECONDS));
    }

    [Fact]
    public void A_paused_state_machine_keeps_its_state()
    {
        var machine = new MonsterSM();
        StartMachine(machine, null);
        machine.SetCurState(State.STAND);
        machine.SetParamValue(B_MOVE, true);
        machine.Pause(true);
        // A paused machine doesn't start to run.
        machine.Loop();
        Assert.Equal(State.STAND, machine.GetCurState());

        machine.Pause(false);
        machine.Loop();
        Assert.Equal(State.RUN, machine.GetCurState());
    }

    [Fact]
    public void A_reused_state_machine_has_its_states_but_no_values_of_the_last_owner()
    {
        var machine = new MonsterSM();
        KxListener listener = StartMachine(machine, null);
        List<long> raisedStates = [];
        listener.AddEvent(ComEvent.STATE_CHANGE_EVENT, raisedStates.Add);
        machine.SetCurState(State.RUN);
        machine.SetParamValue(B_MOVE, true);

        machine.Destroy();
        machine.Create();
        Assert.Equal(-1, machine.GetCurState());
        Assert.False(machine.GetBoolValue(B_MOVE));

        // Without B_MOVE, the next owner stops running.
        machine.AddData(DataDefine.Root, null);
        raisedStates.Clear();
        machine.SetCurState(State.RUN);
        machine.Loop();
        Assert.Equal([State.RUN, State.STAND], raisedStates);
    }

    /// <summary>Runs one frame with this duration.</summary>
    private int GetStateAfter(KxState machine, float seconds)
    {
        Step(1, seconds);
        machine.Loop();
        return machine.GetCurState();
    }

    private static KxListener StartMachine(KxState machine, EntityData? data)
    {
        var listener = new KxListener();
        machine.AddEventListener(listener);
        machine.Create();
        machine.AddData(DataDefine.Root, data);
        return listener;
    }
}
