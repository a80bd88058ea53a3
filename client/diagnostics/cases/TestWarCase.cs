using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Test;

/// <summary>
/// Rings of players around the hero. Its values: how many, 1 for a pet for each, their calling or 0 for any (6 for any, without
/// titles), and what they do: 1 to fight with the strength of level 60, 2 to dance, 3 to fight, 0 to stand.
/// </summary>
public sealed class TestWarCase : CrowdCase
{
    private const int ANY_WITHOUT_TITLES = 6;
    private const int LEVEL = 60;
    private const int IN_RING = 10;
    /// <summary>Metres between two rings.</summary>
    private const float RING = 2;
    private const int DANCE = 5;
    /// <summary>Frames from one pass of blows to the next, and from one of skills.</summary>
    private const int BLOWS = 5, SKILLS = 15;
    /// <summary>After so many blows all go over to their skills.</summary>
    private const int ENOUGH_BLOWS = 2;

    private bool isCreatePet, isAttack, isDance, isShowTitle, isDisableFeature;
    private int PROF;
    private PetConfig[] mPetConfigs = [];
    private bool isUseSkill, addHp;
    private int normalCount;
    private int SKILL_INTERVAL = BLOWS;

    public override void Enter(string[] param)
    {
        ENTITY_COUNT = ToInt(param, 0);
        isCreatePet = ToInt(param, 1) == 1;
        PROF = ToInt(param, 2);
        int mode = ToInt(param, 3);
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

    protected override void Prepare(HeroData hero)
    {
        JoinGang(hero, 1);
        Strengthen(hero, 1_000_000);
        hero.coreProp.SetProp(PropDefine.reversion, 20_000);
    }

    protected override void StepCreateEntity()
    {
        Vector3 middle = mHeroData.coreData.position;
        Quaternion facing = Angles.Look(mHeroData.coreData.forward, Vector3.UnitY);
        for (int i = 0; i < ENTITY_COUNT; i++)
        {
            Quaternion turn = facing * Angles.ToRotation(new Vector3(0, 360f / IN_RING * (i % IN_RING), 0));
            CreateOnePlayer(middle + Vector3.Transform(new Vector3(RING * (i / IN_RING + 1), 0, 0), turn));
        }
    }

    private void CreateOnePlayer(Vector3 position)
    {
        int profession = PROF == 0 ? RandomHelper.RandomInt(6, 1) : PROF;
        Quaternion toHero = Angles.Look(mHeroData.coreData.position - position, Vector3.UnitY);
        if (SimulatedPlayers.CreatePlayer(
            profession, position, toHero, EntityUtil.GetPlayerRandomMagicList(profession)) is not { } player)
            return;
        int gang = RandomHelper.RandomInt(3, 1);
        JoinGang(player, gang);
        if (isShowTitle)
            SimulatedPlayers.GiveTitles(player);
        if (isDisableFeature)
            TakeLevel(player);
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

    /// <summary>Who comes as if the server led him doesn't take on the level of this client's hero.</summary>
    private static void TakeLevel(PlayerData player)
    {
        player.SetMode(EntityMode.MULT);
        if (ConfigHelper.GetConfig<PlayerLvConfig>(ResourceDefine.PlayerLvCfg, LEVEL) is not { } row)
            return;
        PropData props = player.coreProp;
        props.SetProp(PropDefine.level, row.level);
        Strengthen(player, row.base_hpMax);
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
                Harden();
            RandomMove();
            if (waitCount % SKILL_INTERVAL == 0)
                RandomSkill();
        }
        else if (isDance)
            Dance();
    }

    /// <summary>From now on the client simulates them all, and they last.</summary>
    private void Harden()
    {
        addHp = true;
        foreach (long id in entityList)
        {
            if (Scene.GetEntityData(id) is not FightData fighter)
                continue;
            if (fighter is PetData)
            {
                Strengthen(fighter, 100_000_000);
                fighter.coreProp.SetProp(PropDefine.def, 1_000_000);
            }
            fighter.coreProp.SetProp(PropDefine.reversion, 2000);
            fighter.SetMode(EntityMode.SINGLE);
        }
    }

    /// <summary>One of them goes back to his place.</summary>
    private void RandomMove()
    {
        if (entityList.Count == 0)
            return;
        long id = ChooseOne();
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
                Strike(fighter, player);
        }
    }

    /// <summary>All go over from blows to skills, and back, together.</summary>
    private void Strike(FightData fighter, PlayerConfig row)
    {
        int[] skills = row.keyboardSkillIds ?? [];
        bool hasBegun = isUseSkill
            ? Array.Exists(skills, skill => SimulatedPlayers.UseSkill(fighter, skill, false))
            : SimulatedPlayers.UseSkill(fighter, row.normalSkillId, true);
        if (!hasBegun || ++normalCount < (isUseSkill ? skills.Length : ENOUGH_BLOWS))
            return;
        normalCount = 0;
        isUseSkill = !isUseSkill;
        SKILL_INTERVAL = isUseSkill ? SKILLS : BLOWS;
        if (!isUseSkill)
            return;
        foreach (int skill in skills)
            fighter.skillCDData.Change(skill, CDHandleType.CLEAR);
    }

    private void Dance()
    {
        foreach (long id in entityList)
        {
            if (Scene.GetEntityData(id) is not FightData fighter)
                return;
            // Whom the client simulates comes on his mount.
            fighter.coreProp.SetProp(PropDefine.rideId, 0);
            fighter.propertyData.SetProp(PropDefine.emoji, DANCE);
        }
    }
}
