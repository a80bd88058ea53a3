using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Test;

/// <summary>
/// Creates groups of players with pets around the hero, one group after the other. Parameters: the number of players, 1
/// for random clothes and weapons, the seconds for which a group stays, and their behaviour (0: stand still, 1: run
/// around and use normal attacks, 2: run around and use all skills).
/// </summary>
public sealed class TestAddPlayerCase : WaveCase
{
    private const int PET_ID = 401;
    private const int NORMAL_ATTACKS = 1;
    /// <summary>A dead player is revived if a random number below 100 is at least this one.</summary>
    private const int MIN_REVIVE_ROLL = 71;
    private const int PERCENT = 100;
    private const long HERO_HEALTH = 100_000_000;
    /// <summary>The maximum distance between the hero and a new player along each axis, in metres.</summary>
    private const int CREATE_DISTANCE = 10;
    /// <summary>The maximum distance between the hero and the target of a moving player along each axis, in metres.</summary>
    private const int MOVE_DISTANCE = 8;

    private bool isFashion, isUseNormalSkill, isActive;

    public override void Enter(string[] param)
    {
        isFashion = ParseInt(param, 1) == 1;
        int action = ParseInt(param, 3);
        isActive = action > 0;
        isUseNormalSkill = action == NORMAL_ATTACKS;
        base.Enter(param);
    }

    protected override void PrepareHero(HeroData hero)
    {
        JoinGang(hero, HERO_GANG);
        SetHealth(hero, HERO_HEALTH);
    }

    protected override void StepCreateEntity()
    {
        for (int i = 0; i < ENTITY_COUNT; i++)
        {
            // The maximum isn't included, so the fifth profession never appears in this case.
            int profession = RandomHelper.RandomInt(max: 5, min: 1);
            int[]? clothes = isFashion ? EntityUtil.GetPlayerRandomMagicList(profession) : null;
            Vector3 position = GetRandomPosition(mHeroData.coreData.position, CREATE_DISTANCE);
            PlayerData? player = SimulatedPlayers.CreatePlayer(profession, position, Quaternion.Identity, clothes);
            if (player is null)
                continue;
            int gang = GetRandomGang();
            JoinGang(player, gang);
            // 1 means that the player is riding.
            player.coreProp.SetProp(PropDefine.rideId, 1);
            SimulatedPlayers.SetRandomTitles(player);
            entityList.Add(player.id);

            PetData? pet = SimulatedPlayers.CreatePet(PET_ID, player);
            if (pet is null)
                continue;
            pet.coreData.nickName = SimulatedPlayers.GenName();
            JoinGang(pet, gang);
            entityList.Add(pet.id);
        }
    }

    protected override void UpdateRandomEntities()
    {
        if (!isActive)
            return;
        RandomMove(GetRandomEntity());
        RandomSkill(GetRandomEntity());
    }

    private void RandomMove(long id)
    {
        if (Scene.GetEntityData(id) is { stateData.state: not (State.RUN or State.SKILL) })
            MoveEntity(id, GetRandomPosition(mHeroData.coreData.position, MOVE_DISTANCE));
    }

    private void RandomSkill(long id)
    {
        if (Scene.GetEntityData(id) is not FightData fighter)
            return;
        if (fighter.stateData.state == State.DIE)
        {
            if (RandomHelper.RandomInt(PERCENT) >= MIN_REVIVE_ROLL)
                SimulatedPlayers.Revive(fighter);
            return;
        }
        bool isBusy = fighter.stateData.state is State.RUN or State.SKILL;
        if (isBusy || fighter.config is not PlayerConfig row)
            return;
        int[] skills = row.keyboardSkillIds ?? [];
        // The index after the last skill stands for the normal attack.
        int choice = isUseNormalSkill ? skills.Length : RandomHelper.RandomInt(skills.Length + 1);
        bool isNormalAttack = choice == skills.Length;
        int skill = isNormalAttack ? row.normalSkillId : skills[choice];
        SimulatedPlayers.UseSkill(fighter, skill, isAutoNext: isNormalAttack);
    }
}
