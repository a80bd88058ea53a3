using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Test;

/// <summary>
/// Waves of players with their pets around the hero. Its values: how many, 1 for clothes and weapons at random, for how many
/// seconds, and what they do: 0 to stand, 1 to run about and strike, 2 to use all their skills too.
/// </summary>
public sealed class TestAddPlayerCase : WaveCase
{
    private const int PET = 401;
    private const int ONLY_STRIKE = 1;
    private const int PERCENT = 100, REVIVED_FROM = 71;

    private bool isFashion, isUseNormalSkill, isActive;

    public override void Enter(string[] param)
    {
        isFashion = ToInt(param, 1) == 1;
        int action = ToInt(param, 3);
        isActive = action > 0;
        isUseNormalSkill = action == ONLY_STRIKE;
        base.Enter(param);
    }

    protected override void Prepare(HeroData hero)
    {
        JoinGang(hero, 1);
        Strengthen(hero, 100_000_000);
    }

    protected override void StepCreateEntity()
    {
        for (int i = 0; i < ENTITY_COUNT; i++)
        {
            int profession = RandomHelper.RandomInt(5, 1);
            int[]? looks = isFashion ? EntityUtil.GetPlayerRandomMagicList(profession) : null;
            if (SimulatedPlayers.CreatePlayer(
                profession, Near(mHeroData.coreData.position, 10), Quaternion.Identity, looks) is not { } player)
                continue;
            int gang = RandomHelper.RandomInt(3, 1);
            JoinGang(player, gang);
            player.coreProp.SetProp(PropDefine.rideId, 1);
            SimulatedPlayers.GiveTitles(player);
            entityList.Add(player.id);

            if (SimulatedPlayers.CreatePet(PET, player) is not { } pet)
                continue;
            pet.coreData.nickName = SimulatedPlayers.GenName();
            JoinGang(pet, gang);
            entityList.Add(pet.id);
        }
    }

    protected override void Act()
    {
        if (!isActive)
            return;
        RandomMove(ChooseOne());
        RandomSkill(ChooseOne());
    }

    private void RandomMove(long id)
    {
        if (Scene.GetEntityData(id) is { stateData.state: not (State.RUN or State.SKILL) })
            Scene.GetObjectById<ISceneEntity>(id)?.MoveToPoint(Near(mHeroData.coreData.position, 8), false, false);
    }

    private void RandomSkill(long id)
    {
        if (Scene.GetEntityData(id) is not FightData fighter)
            return;
        if (fighter.stateData.state == State.DIE)
        {
            if (RandomHelper.RandomInt(PERCENT) >= REVIVED_FROM)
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
