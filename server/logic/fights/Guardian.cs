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
    /// <summary>Seconds from one of its victories to the next at least.</summary>
    private const double AGAIN = 5;

    /// <summary>Metres from its middle to that.</summary>
    private static readonly float mBefore = Tables.Parameters.GetFloat("guardianLeaves");

    private readonly MonsterConfig mRow;
    private readonly Vector3 mHome;
    private readonly int mMostLife;
    /// <summary>What those can do who help the hero, by their kinds.</summary>
    private readonly Dictionary<int, SkillBook> mHelpers = new()
    {
        [EntityType.Deputy] = Deputies.LearnSkills(),
        [EntityType.Pet] = Kestrel.LearnSkills(),
    };
    private float mLost;
    private bool mHasFallen;
    private double mWon = double.NegativeInfinity;
    /// <summary>What it has for the hero, until that lies there; a row of "goods_type".</summary>
    private int? mThing;

    private Guardian(World world, MonsterDistributeConfig home, MonsterConfig row)
    {
        mRow = row;
        mHome = MathHelper.ToVector3(home.spawnPos);
        mMostLife = new Beast(world, home).MostLife;
    }

    /// <returns>Null where nobody guards a place.</returns>
    public static Guardian? Of(Place place) => Tables.Inhabitants<MonsterDistributeConfig>(place.Id, "monster")
        .Select(home => (Home: home, Row: Tables.Find<MonsterConfig>(ResourceDefine.MonsterCfg, home.configId)!))
        .Where(found => found.Row.monsterType == MonsterType.BOSS)
        .Select(found => new Guardian(place.World, found.Home, found.Row)).FirstOrDefault();

    /// <summary>A skill has met it. One that can't have been used yet does nothing.</summary>
    /// <param name="striker">The kind of who has used it: the hero himself, or somebody who helps him.</param>
    public void Suffer(Hero hero, int skill, int striker)
    {
        bool isOwn = striker == EntityType.Hero;
        SkillBook? known = isOwn ? hero.Skills : mHelpers.GetValueOrDefault(striker);
        if (known?.Begin(skill, hero.World.Schedule.Now, hero.Buffs) is null)
            return;
        // His client has drawn the damage. With the best of luck it was so much.
        int most = DamageHelper.CalcDamage(mMostLife, mRow.clientConsumeHp, DamageHelper.MAX_CHANCE);
        mLost += most * (isOwn ? hero.Strength : 1);
    }

    /// <summary>The hero says that it has fallen. What he has won is his, whether he sees it lie there or not.</summary>
    /// <returns>False if that can't be.</returns>
    public bool TryFall(Hero hero)
    {
        if (mHasFallen || mLost < mMostLife)
            return false;
        mHasFallen = true;
        mThing = Drop.Choose(mRow, hero.Place!, hero);
        if (mThing is { } thing)
            Goods.Keep(hero, thing);
        hero.Position = StepAway(hero.Place!, mBefore + VICTOR);
        hero.Gain(Levels.LengthOf(hero.Level));
        hero.TellFriends(ScriptEvent.Won);
        return true;
    }

    /// <summary>The hero says that it has beaten him. His friends hear of each time once.</summary>
    /// <returns>False if that can't be.</returns>
    public bool TryWin(Hero hero)
    {
        if (mHasFallen || hero.World.Schedule.Now < mWon + AGAIN)
            return false;
        mWon = hero.World.Schedule.Now;
        hero.TellFriends(ScriptEvent.Fell);
        return true;
    }

    /// <summary>The hero has seen how it fell. What it leaves lies between its stones and the way in.</summary>
    /// <returns>False if nothing does.</returns>
    public bool TryLeave(Hero hero)
    {
        if (mThing is not { } thing)
            return false;
        mThing = null;
        Drop.Leave(hero.Place!, StepAway(hero.Place!, mBefore), thing, hero);
        return true;
    }

    /// <summary>So many metres from its middle, on the way in.</summary>
    private Vector3 StepAway(Place place, float distance)
    {
        Vector3 way = place.Arrival - mHome;
        return mHome + way * (distance / way.Length());
    }
}
