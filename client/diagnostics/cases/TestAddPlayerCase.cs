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
    private const int PERCENT = 100, MIN_REVIVE_ROLL = 71;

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
        JoinGang(hero, 1);
        SetHealth(hero, 100_000_000);
    }

    protected override void StepCreateEntity()
    {
        for (int i = 0; i < ENTITY_COUNT; i++)
        {
            int profession = RandomHelper.RandomInt(5, 1);
            int[]? clothes = isFashion ? EntityUtil.GetPlayerRandomMagicList(profession) : null;
            if (SimulatedPlayers.CreatePlayer(
                profession, GetRandomPosition(mHeroData.coreData.position, 10), Quaternion.Identity, clothes) is not { } player)
                continue;
            int gang = RandomHelper.RandomInt(3, 1);
            JoinGang(player, gang);
            player.coreProp.SetProp(PropDefine.rideId, 1);
            SimulatedPlayers.SetRandomTitles(player);
            entityList.Add(player.id);

            if (SimulatedPlayers.CreatePet(PET_ID, player) is not { } pet)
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
            Scene.GetObjectById<ISceneEntity>(id)?.MoveToPoint(GetRandomPosition(mHeroData.coreData.position, 8), false, false);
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
        if (fighter is not { stateData.state: not (State.RUN or State.SKILL), config: PlayerConfig row })
            return;
        int[] skills = row.keyboardSkillIds ?? [];
        int choice = isUseNormalSkill ? skills.Length : RandomHelper.RandomInt(skills.Length + 1);
        bool isNormal = choice == skills.Length;
        SimulatedPlayers.UseSkill(fighter, isNormal ? row.normalSkillId : skills[choice], isNormal);
    }
}
