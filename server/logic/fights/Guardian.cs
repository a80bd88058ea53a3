using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Server;

/// <summary>
/// The boss of a place where each hero is alone. The client controls the fight, and reports each skill that has hit.
/// The server counts the damage here, so that nobody can win without having fought for long enough.
/// </summary>
internal sealed class Guardian
{
    /// <summary>
    /// Metres between the item that the guardian drops and the position where the client puts the hero after a victory.
    /// </summary>
    private const float VICTOR_DISTANCE = 3;
    /// <summary>The shortest time in seconds between two reports that the guardian has defeated the hero.</summary>
    private const double MIN_TIME_BETWEEN_VICTORIES = 5;

    /// <summary>Metres between the centre of the guardian and the item that it drops.</summary>
    private static readonly float mItemDistance = Tables.Parameters.GetFloat("guardianLeaves");

    private readonly MonsterConfig mRow;
    private readonly Vector3 mHome;
    private readonly int mMaxHealth;
    /// <summary>The skills of the companions that help the hero, by their kind of entity.</summary>
    private readonly Dictionary<int, SkillBook> mCompanionSkills = new()
    {
        [EntityType.Deputy] = Deputies.CreateSkillBook(),
        [EntityType.Pet] = Kestrel.CreateSkillBook(),
    };
    private float mDamageTaken;
    private bool mIsDefeated;
    private double mLastVictory = double.NegativeInfinity;
    /// <summary>
    /// The item that the guardian still has to drop for the hero, as a row of "goods_type"; null if there is none.
    /// </summary>
    private int? mItem;

    private Guardian(World world, MonsterDistributeConfig spawn, MonsterConfig row)
    {
        mRow = row;
        mHome = MathHelper.ToVector3(spawn.spawnPos);
        mMaxHealth = new Monster(world, spawn).MaxHealth;
    }

    /// <summary>Returns the guardian of a place; null if there is none.</summary>
    public static Guardian? CreateFor(Place place) => Tables.GetSpawns<MonsterDistributeConfig>(place.Id, "monster")
        .Select(spawn => (Spawn: spawn, Row: Tables.Find<MonsterConfig>(ResourceDefine.MonsterCfg, spawn.configId)!))
        .Where(found => found.Row.monsterType == MonsterType.BOSS)
        .Select(found => new Guardian(place.World, found.Spawn, found.Row)).FirstOrDefault();

    /// <summary>
    /// Counts the damage of a skill that has hit the guardian. Skills that can't have been used yet are ignored.
    /// </summary>
    /// <param name="attackerKind">The kind of entity that has used the skill: the hero itself, or one of its companions.</param>
    public void AddHit(Hero hero, int skill, int attackerKind)
    {
        bool isHero = attackerKind == EntityType.Hero;
        SkillBook? skills = isHero ? hero.Skills : mCompanionSkills.GetValueOrDefault(attackerKind);
        Skill? usedSkill = skills?.BeginIfReady(skill, hero.World.Schedule.Now, hero.Buffs);
        if (usedSkill is null)
            return;
        // Each hit takes a part of the guardian's full health. The client has chosen the exact damage at random, so assume
        // the highest possible one. Unlike its companions, a hero does more damage on higher levels.
        int maxDamage = DamageHelper.CalcDamage(mMaxHealth, mRow.clientConsumeHp, DamageHelper.MAX_RANDOM_DAMAGE);
        mDamageTaken += maxDamage * (isHero ? hero.DamageFactor : 1);
    }

    /// <summary>
    /// Handles the client's report that the hero has defeated the guardian. The reward is reserved for the hero at
    /// once, so the hero gets it even if it leaves before the item lies on the ground.
    /// </summary>
    /// <returns>False if the hero hasn't fought for long enough, or has already won.</returns>
    public bool TryBeDefeatedBy(Hero hero)
    {
        if (mIsDefeated || mDamageTaken < mMaxHealth)
            return false;
        mIsDefeated = true;
        mItem = DroppedItem.ChooseItem(mRow, hero.Place!, hero);
        if (mItem is { } item)
            Items.TryReserve(hero, item);
        // The client has put the hero here to show the victory.
        hero.Position = GetPositionTowardsEntrance(hero.Place!, mItemDistance + VICTOR_DISTANCE);
        hero.AddExperience(Levels.GetExperienceToNext(hero.Level));
        hero.SendFightResult(ScriptEvent.Won);
        return true;
    }

    /// <summary>
    /// Handles the client's report that the guardian has defeated the hero. Friends are informed once for each defeat.
    /// </summary>
    /// <returns>False if the report can't be true.</returns>
    public bool TryDefeatHero(Hero hero)
    {
        if (mIsDefeated || hero.World.Schedule.Now < mLastVictory + MIN_TIME_BETWEEN_VICTORIES)
            return false;
        mLastVictory = hero.World.Schedule.Now;
        hero.SendFightResult(ScriptEvent.Fell);
        return true;
    }

    /// <summary>
    /// Drops the guardian's item. Clients request this when they have shown how the guardian falls. The item lies
    /// between the guardian's stones and the entrance.
    /// </summary>
    /// <returns>False if there is no item to drop.</returns>
    public bool TryDropItem(Hero hero)
    {
        if (mItem is not { } item)
            return false;
        mItem = null;
        DroppedItem.PutOnGround(hero.Place!, GetPositionTowardsEntrance(hero.Place!, mItemDistance), item, hero);
        return true;
    }

    /// <summary>Returns the position at a distance from the guardian's centre, in the direction of the entrance.</summary>
    private Vector3 GetPositionTowardsEntrance(Place place, float distance)
    {
        Vector3 direction = place.ArrivalPosition - mHome;
        return mHome + direction * (distance / direction.Length());
    }
}
