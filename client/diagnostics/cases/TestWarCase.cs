using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Test;

/// <summary>
/// Creates players in rings around the hero. Parameters: the number of players, 1 to give each a pet, their profession
/// (0: random, 6: random and without titles), and their behaviour (1: fight with the properties of level 60, 2: dance, 3:
/// fight, 0: stand still).
/// </summary>
public sealed class TestWarCase : CrowdCase
{
    private const int ANY_WITHOUT_TITLES = 6;
    private const int FIGHTER_LEVEL = 60;
    private const int PLAYERS_PER_RING = 10;
    /// <summary>Metres between two rings.</summary>
    private const float RING_DISTANCE = 2;
    private const int DANCE_EMOJI = 5;
    /// <summary>The number of frames between two normal attacks, and between two skills.</summary>
    private const int ATTACK_FRAMES = 5, SKILL_FRAMES = 15;
    /// <summary>The number of normal attacks after which all players change to skills.</summary>
    private const int ATTACKS_BEFORE_SKILLS = 2;

    private bool isCreatePet, isAttack, isDance, isShowTitle, isDisableFeature;
    private int PROF;
    private PetConfig[] mPetConfigs = [];
    private bool isUseSkill, addHp;
    private int normalCount;
    private int SKILL_INTERVAL = ATTACK_FRAMES;

    public override void Enter(string[] param)
    {
        ENTITY_COUNT = ParseInt(param, 0);
        isCreatePet = ParseInt(param, 1) == 1;
        PROF = ParseInt(param, 2);
        int mode = ParseInt(param, 3);
        isAttack = mode is 1 or 3;
        isDance = mode == 2;
        isDisableFeature = mode == 1;
        isShowTitle = PROF != ANY_WITHOUT_TITLES;
        if (PROF >= ANY_WITHOUT_TITLES)
            PROF = 0;
        mPetConfigs = [.. ConfigHelper.GetConfigs(ResourceDefine.PetAttrCfg).OfType<PetConfig>()];
        base.Enter(param);
        mCount = isCreatePet ? 2 * ENTITY_COUNT : ENTITY_COUNT;
    }

    protected override void PrepareHero(HeroData hero)
    {
        JoinGang(hero, 1);
        SetHealth(hero, 1_000_000);
        hero.coreProp.SetProp(PropDefine.reversion, 20_000);
    }

    protected override void StepCreateEntity()
    {
        Vector3 middle = mHeroData.coreData.position;
        Quaternion facing = Angles.LookRotation(mHeroData.coreData.forward, Vector3.UnitY);
        for (int i = 0; i < ENTITY_COUNT; i++)
        {
            Quaternion rotation = facing * Angles.ToRotation(new Vector3(0, 360f / PLAYERS_PER_RING * (i % PLAYERS_PER_RING), 0));
            CreateOnePlayer(middle + Vector3.Transform(new Vector3(RING_DISTANCE * (i / PLAYERS_PER_RING + 1), 0, 0), rotation));
        }
    }

    private void CreateOnePlayer(Vector3 position)
    {
        int profession = PROF == 0 ? RandomHelper.RandomInt(6, 1) : PROF;
        Quaternion toHero = Angles.LookRotation(mHeroData.coreData.position - position, Vector3.UnitY);
        if (SimulatedPlayers.CreatePlayer(
            profession, position, toHero, EntityUtil.GetPlayerRandomMagicList(profession)) is not { } player)
            return;
        int gang = RandomHelper.RandomInt(3, 1);
        JoinGang(player, gang);
        if (isShowTitle)
            SimulatedPlayers.SetRandomTitles(player);
        if (isDisableFeature)
            ApplyLevel(player);
        entityList.Add(player.id);
        if (isCreatePet)
            CreatePet(player, gang);
    }

    private void CreatePet(PlayerData player, int gang)
    {
        if (mPetConfigs.Length == 0 ||
            SimulatedPlayers.CreatePet(mPetConfigs[RandomHelper.RandomInt(mPetConfigs.Length)].id, player) is not { } pet)
            return;
        JoinGang(pet, gang);
        if (isShowTitle)
            pet.coreProp.SetProp(PropDefine.quality, RandomHelper.RandomInt(5, 1));
        if (isDisableFeature)
            pet.SetMode(EntityMode.MULT);
        entityList.Add(pet.id);
    }

    /// <summary>
    /// Gives a player the properties of a fixed level. The mode must be MULT (controlled by the server), because a
    /// simulated player would get the hero's level instead.
    /// </summary>
    private static void ApplyLevel(PlayerData player)
    {
        player.SetMode(EntityMode.MULT);
        if (ConfigHelper.GetConfig<PlayerLvConfig>(ResourceDefine.PlayerLvCfg, FIGHTER_LEVEL) is not { } row)
            return;
        PropData props = player.coreProp;
        props.SetProp(PropDefine.level, row.level);
        SetHealth(player, row.base_hpMax);
        props.SetProp(PropDefine.atk, row.base_atk);
        props.SetProp(PropDefine.def, row.base_def);
        props.SetProp(PropDefine.sunder, row.base_sunder);
    }

    protected override void StepWaitSeconds()
    {
        waitCount++;
        if (isAttack)
        {
            if (!addHp)
                MakeDurable();
            RandomMove();
            if (waitCount % SKILL_INTERVAL == 0)
                RandomSkill();
        }
        else if (isDance)
            StartDance();
    }

    /// <summary>
    /// Makes the client simulate all players and pets, and makes them strong enough to survive for a long time.
    /// </summary>
    private void MakeDurable()
    {
        addHp = true;
        foreach (long id in entityList)
        {
            if (Scene.GetEntityData(id) is not FightData fighter)
                continue;
            if (fighter is PetData)
            {
                SetHealth(fighter, 100_000_000);
                fighter.coreProp.SetProp(PropDefine.def, 1_000_000);
            }
            fighter.coreProp.SetProp(PropDefine.reversion, 2000);
            fighter.SetMode(EntityMode.SINGLE);
        }
    }

    /// <summary>Sends one random player or pet back to its original position.</summary>
    private void RandomMove()
    {
        if (entityList.Count == 0)
            return;
        long id = GetRandomEntity();
        if (Scene.GetEntityData(id) is { stateData.state: not (State.RUN or State.SKILL) } member)
            Scene.GetObjectById<ISceneEntity>(id)?.MoveToPoint(member.coreData.distData.bornPos, false, false);
    }

    private void RandomSkill()
    {
        foreach (long id in entityList)
        {
            if (Scene.GetEntityData(id) is not FightData fighter)
                continue;
            if (fighter.stateData.state == State.DIE)
                SimulatedPlayers.Revive(fighter);
            else if (fighter.stateData.state == State.RUN)
                continue;
            else if (fighter is PetData { config: PetConfig pet })
                _ = SimulatedPlayers.UseSkill(fighter, pet.skillId, false) || SimulatedPlayers.UseSkill(fighter, pet.normalSkill, false);
            else if (fighter is PlayerData { config: PlayerConfig player })
                UseNextAttack(fighter, player);
        }
    }

    /// <summary>Uses a normal attack or a skill. All players change between attacks and skills at the same time.</summary>
    private void UseNextAttack(FightData fighter, PlayerConfig row)
    {
        int[] skills = row.keyboardSkillIds ?? [];
        bool hasBegun = isUseSkill
            ? Array.Exists(skills, skill => SimulatedPlayers.UseSkill(fighter, skill, false))
            : SimulatedPlayers.UseSkill(fighter, row.normalSkillId, true);
        if (!hasBegun || ++normalCount < (isUseSkill ? skills.Length : ATTACKS_BEFORE_SKILLS))
            return;
        normalCount = 0;
        isUseSkill = !isUseSkill;
        SKILL_INTERVAL = isUseSkill ? SKILL_FRAMES : ATTACK_FRAMES;
        if (!isUseSkill)
            return;
        foreach (int skill in skills)
            fighter.skillCDData.Change(skill, CDHandleType.CLEAR);
    }

    private void StartDance()
    {
        foreach (long id in entityList)
        {
            if (Scene.GetEntityData(id) is not FightData fighter)
                return;
            // The players are created on their mounts, and have to get off before they can dance.
            fighter.coreProp.SetProp(PropDefine.rideId, 0);
            fighter.propertyData.SetProp(PropDefine.emoji, DANCE_EMOJI);
        }
    }
}
