using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Server;

/// <summary>
/// Whoever guards a place that a hero enters alone. His client leads that fight, and tells which skills of the two who fight
/// there have met. By these it loses its life here, so that nobody has won who hasn't struck for long enough.
/// </summary>
internal sealed class Guardian
{
    /// <summary>Metres from what it leaves behind to about where his client lets the victor stand, who looks at it.</summary>
    private const float VICTOR = 3;

    /// <summary>Metres from its middle to that.</summary>
    private static readonly float mBefore = Tables.Parameters.GetFloat("guardianLeaves");

    private readonly MonsterConfig mRow;
    private readonly Vector3 mHome;
    private readonly int mMostLife;
    private readonly SkillBook mSquire;
    private float mLost;

    private Guardian(MonsterDistributeConfig home, MonsterConfig row)
    {
        mRow = row;
        mHome = MathHelper.ToVector3(home.spawnPos);
        mMostLife = Beast.ComputeLife(row);
        mSquire = Deputies.LearnSkills();
    }

    /// <returns>Null where nobody guards a place.</returns>
    public static Guardian? Of(Place place) => Tables.Inhabitants<MonsterDistributeConfig>(place.Id, "monster")
        .Select(home => (Home: home, Row: Tables.Find<MonsterConfig>(ResourceDefine.MonsterCfg, home.configId)!))
        .Where(found => found.Row.monsterType == MonsterType.BOSS)
        .Select(found => new Guardian(found.Home, found.Row)).FirstOrDefault();

    /// <summary>A skill has met it. One that can't have been used yet does nothing.</summary>
    /// <param name="isSquires">Otherwise the hero's own.</param>
    public void Suffer(Hero hero, int skill, bool isSquires)
    {
        if ((isSquires ? mSquire : hero.Skills).Begin(skill, hero.World.Schedule.Now, hero.Buffs.Gained) is null)
            return;
        // His client has drawn the damage. With the best of luck it was so much.
        int most = DamageHelper.CalcDamage(mMostLife, mRow.clientConsumeHp, DamageHelper.MAX_CHANCE);
        mLost += most * (isSquires ? 1 : hero.Strength);
    }

    /// <summary>The hero says that it has fallen. What it leaves lies between its stones and the way in.</summary>
    /// <returns>False if that can't be.</returns>
    public bool TryFall(Hero hero)
    {
        if (mLost < mMostLife)
            return false;
        Place place = hero.Place!;
        place.Guardian = null;
        Vector3 way = place.Arrival - mHome;
        if (Drop.Choose(mRow, place, hero) is { } thing)
            Drop.Leave(place, mHome + way * (mBefore / way.Length()), thing, hero);
        hero.Position = mHome + way * ((mBefore + VICTOR) / way.Length());
        hero.Gain(mRow.monsterLevel);
        return true;
    }
}
