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
    private const int PROFESSIONS = 5;
    private const int ANY_WITHOUT_TITLES = 6;
    /// <summary>Values of the parameter for the players' behaviour.</summary>
    private const int FIGHT_AT_FIXED_LEVEL = 1, DANCE = 2, FIGHT = 3;
    private const int FIGHTER_LEVEL = 60;
    private const int PLAYERS_PER_RING = 10;
    /// <summary>Metres between two rings.</summary>
    private const float RING_DISTANCE = 2;
    private const int DANCE_EMOJI = 5;
    /// <summary>The number of frames between two normal attacks, and between two skills.</summary>
    private const int ATTACK_FRAMES = 5, SKILL_FRAMES = 15;
    /// <summary>The number of normal attacks after which all players change to skills.</summary>
    private const int ATTACKS_BEFORE_SKILLS = 2;
    private const long HERO_HEALTH = 1_000_000, PET_HEALTH = 100_000_000;
    private const int HERO_HEALTH_REGENERATION = 20_000, HEALTH_REGENERATION = 2000;
    private const int PET_DEFENCE = 1_000_000;

    private bool isCreatePet, isAttack, isDance, isShowTitle;
    /// <summary>True if the players get the properties of a fixed level.</summary>
    private bool isDisableFeature;
    private int PROF;
    private PetConfig[] mPetConfigs = [];
    /// <summary>True while the players use skills, false while they use normal attacks.</summary>
    private bool isUseSkill;
    /// <summary>True if the players and pets have been made strong enough to survive.</summary>
    private bool addHp;
    /// <summary>The number of attacks since the last change between normal attacks and skills.</summary>
    private int normalCount;
    /// <summary>The number of frames between two attacks at the moment.</summary>
    private int SKILL_INTERVAL = ATTACK_FRAMES;

    public override void Enter(string[] param)
    {
        ENTITY_COUNT = ParseInt(param, 0);
        isCreatePet = ParseInt(param, 1) == 1;
        PROF = ParseInt(param, 2);
        int behaviour = ParseInt(param, 3);
        isAttack = behaviour is FIGHT_AT_FIXED_LEVEL or FIGHT;
        isDance = behaviour == DANCE;
        isDisableFeature = behaviour == FIGHT_AT_FIXED_LEVEL;
        isShowTitle = PROF != ANY_WITHOUT_TITLES;
        if (PROF >= ANY_WITHOUT_TITLES)
            PROF = 0;
        mPetConfigs = [.. ConfigHelper.GetConfigs(ResourceDefine.PetAttrCfg).OfType<PetConfig>()];
        base.Enter(param);
        mCount = isCreatePet ? 2 * ENTITY_COUNT : ENTITY_COUNT;
    }

    protected override void PrepareHero(HeroData hero)
    {
        JoinGang(hero, HERO_GANG);
        SetHealth(hero, HERO_HEALTH);
        hero.coreProp.SetProp(PropDefine.reversion, HERO_HEALTH_REGENERATION);
    }

    protected override void StepCreateEntity()
    {
        Vector3 middle = mHeroData.coreData.position;
        Quaternion facing = Angles.LookRotation(mHeroData.coreData.forward, Vector3.UnitY);
        for (int i = 0; i < ENTITY_COUNT; i++)
        {
            float degrees = 360f / PLAYERS_PER_RING * (i % PLAYERS_PER_RING);
            float radius = RING_DISTANCE * (i / PLAYERS_PER_RING + 1);
            Quaternion rotation = facing * Angles.ToRotation(new Vector3(0, degrees, 0));
            CreateOnePlayer(middle + Vector3.Transform(new Vector3(radius, 0, 0), rotation));
        }
    }

    private void CreateOnePlayer(Vector3 position)
    {
        int profession = PROF == 0 ? RandomHelper.RandomInt(max: PROFESSIONS + 1, min: 1) : PROF;
        Quaternion toHero = Angles.LookRotation(mHeroData.coreData.position - position, Vector3.UnitY);
        int[]? clothes = EntityUtil.GetPlayerRandomMagicList(profession);
        PlayerData? player = SimulatedPlayers.CreatePlayer(profession, position, toHero, clothes);
        if (player is null)
            return;

        int gang = GetRandomGang();
        JoinGang(player, gang);
        if (isShowTitle)
            SimulatedPlayers.SetRandomTitles(player);
        // This flag is true if all players fight at the same level.
        if (isDisableFeature)
            SetFixedLevel(player);
        entityList.Add(player.id);
        if (isCreatePet)
            CreatePet(player, gang);
    }

    private void CreatePet(PlayerData player, int gang)
    {
        if (mPetConfigs.Length == 0)
            return;
        PetConfig row = mPetConfigs[RandomHelper.RandomInt(mPetConfigs.Length)];
        PetData? pet = SimulatedPlayers.CreatePet(row.id, player);
        if (pet is null)
            return;

        JoinGang(pet, gang);
        // A pet has a quality in place of a title.
        if (isShowTitle)
            pet.coreProp.SetProp(PropDefine.quality, RandomHelper.RandomInt(max: 5, min: 1));
        // This flag is true if the player has a fixed level. SetFixedLevel has set the same mode for the player.
        if (isDisableFeature)
            pet.SetMode(EntityMode.MULT);
        entityList.Add(pet.id);
    }

    /// <summary>
    /// Gives a player the properties of a fixed level. The mode must be MULT (controlled by the server), because a
    /// simulated player would get the hero's level instead.
    /// </summary>
    private static void SetFixedLevel(PlayerData player)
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
            // MakeFightersDurable sets addHp, so it runs only once.
            if (!addHp)
                MakeFightersDurable();
            RandomMove();
            if (waitCount % SKILL_INTERVAL == 0)
                RandomSkill();
        }
        else if (isDance)
        {
            StartDancing();
        }
    }

    /// <summary>
    /// Makes the client simulate all players and pets, and makes them strong enough to survive for a long time.
    /// </summary>
    private void MakeFightersDurable()
    {
        addHp = true;
        foreach (long id in entityList)
        {
            if (Scene.GetEntityData(id) is not FightData fighter)
                continue;
            if (fighter is PetData)
            {
                SetHealth(fighter, PET_HEALTH);
                fighter.coreProp.SetProp(PropDefine.def, PET_DEFENCE);
            }
            fighter.coreProp.SetProp(PropDefine.reversion, HEALTH_REGENERATION);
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
            MoveEntity(id, member.coreData.distData.bornPos);
    }

    private void RandomSkill()
    {
        // Nothing is random here: defeated fighters get up again, and all others use their next attack.
        foreach (long id in entityList)
        {
            if (Scene.GetEntityData(id) is not FightData fighter || fighter.stateData.state == State.RUN)
                continue;
            if (fighter.stateData.state == State.DIE)
                SimulatedPlayers.Revive(fighter);
            else if (fighter is PetData { config: PetConfig pet })
                UsePetSkill(fighter, pet);
            else if (fighter is PlayerData { config: PlayerConfig player })
                UseNextAttack(fighter, player);
        }
    }

    /// <summary>Uses the special skill of a pet, or its normal skill if the special one isn't ready.</summary>
    private static void UsePetSkill(FightData pet, PetConfig row)
    {
        bool hasBegun = SimulatedPlayers.UseSkill(pet, row.skillId, isAutoNext: false);
        if (!hasBegun)
            SimulatedPlayers.UseSkill(pet, row.normalSkill, isAutoNext: false);
    }

    /// <summary>Uses a normal attack or a skill. All players change between attacks and skills at the same time.</summary>
    private void UseNextAttack(FightData fighter, PlayerConfig row)
    {
        int[] skills = row.keyboardSkillIds ?? [];
        bool hasBegun = isUseSkill
            ? TryUseAnySkill(fighter, skills)
            : SimulatedPlayers.UseSkill(fighter, row.normalSkillId, isAutoNext: true);
        if (!hasBegun)
            return;
        // This counts the attacks of all players, normal ones or skills, since the last change between the two.
        normalCount++;
        int maxCount = isUseSkill ? skills.Length : ATTACKS_BEFORE_SKILLS;
        if (normalCount < maxCount)
            return;

        // All players change between normal attacks and skills. SKILL_INTERVAL, the frames until the next attack,
        // changes with them.
        normalCount = 0;
        isUseSkill = !isUseSkill;
        SKILL_INTERVAL = isUseSkill ? SKILL_FRAMES : ATTACK_FRAMES;
        if (!isUseSkill)
            return;
        // The skills can be used again at once.
        foreach (int skill in skills)
            fighter.skillCDData.Change(skill, CDHandleType.CLEAR);
    }

    /// <summary>Uses the first skill that is ready. Returns false if there is none.</summary>
    private static bool TryUseAnySkill(FightData fighter, int[] skills)
    {
        foreach (int skill in skills)
        {
            bool hasBegun = SimulatedPlayers.UseSkill(fighter, skill, isAutoNext: false);
            if (hasBegun)
                return true;
        }
        return false;
    }

    private void StartDancing()
    {
        foreach (long id in entityList)
        {
            // A missing player ends this loop, so the players after it don't dance.
            if (Scene.GetEntityData(id) is not FightData fighter)
                return;
            // The players are created on their mounts, and have to get off before they can dance.
            fighter.coreProp.SetProp(PropDefine.rideId, 0);
            fighter.propertyData.SetProp(PropDefine.emoji, DANCE_EMOJI);
        }
    }
}
