using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun.Data;

/// <summary>
/// Creates bullets at random positions around the skill's user while the skill lasts. The seed of the skill decides the
/// positions and times, so all players see the same bullets.
/// </summary>
public sealed class AreaRandomBulletsData : SpecialSkillData
{
    /// <summary>Converts degrees to radians.</summary>
    private const float TO_RADIANS = 0.017453292f;

    private readonly int mBulletId;
    private readonly float mFirstDalayTime;
    private readonly float mRandomMinTime;
    private readonly float mRandomMaxTime;
    private readonly float mInnerRadius;
    private readonly float mOuterRadius;
    /// <summary>The next bullet doesn't appear within this angle around the last one, in degrees.</summary>
    private readonly float mIgnoreAngle;
    private readonly double mSkillStartTime = Time.ExactNow;

    private float mLastCreateAngle;
    /// <summary>The time at which the last bullet appeared, or -1 before the first one.</summary>
    private double mLastCreateTime = -1;
    /// <summary>The seconds between the last bullet and the next one.</summary>
    private float mNextDelayTime = -1;
    /// <summary>The seed for the next bullet, or 0 before the first one. It grows by 1 with each bullet.</summary>
    private int mSeed;

    /// <param name="configData">
    /// A list: the bullet's ID, the seconds before the first bullet, [the minimum and maximum seconds between two
    /// bullets], [the inner radius, the outer radius, the angle around the last bullet that the next one avoids].
    /// </param>
    public AreaRandomBulletsData(BaseCoreData coreData, JToken configData) : base(coreData, configData)
    {
        mBulletId = (int)GetConfigNumber(0);
        mFirstDalayTime = GetConfigNumber(1);
        mRandomMinTime = JsonHelper.ConvertToFloat(configData[2]![0]);
        mRandomMaxTime = JsonHelper.ConvertToFloat(configData[2]![1]);
        mInnerRadius = JsonHelper.ConvertToFloat(configData[3]![0]);
        mOuterRadius = JsonHelper.ConvertToFloat(configData[3]![1]);
        mIgnoreAngle = JsonHelper.ConvertToFloat(configData[3]![2]);
    }

    /// <summary>True if it is time for the next bullet.</summary>
    private bool IsDue => mLastCreateTime < 0
        ? Time.ExactNow - mSkillStartTime > mFirstDalayTime
        : Time.ExactNow - mLastCreateTime > mNextDelayTime;

    public override void Loop()
    {
        base.Loop();
        if (IsDue && parent is FightData { skillHandler.skillData: { } skill } fighter)
            CreateBullet(fighter, skill);
    }

    private void CreateBullet(FightData fighter, AoiSkillData skill)
    {
        if (mSeed == 0)
            mSeed = skill.seed;
        float random = RandomHelper.RandomFloatA(mSeed, max: 1);
        mSeed++;
        Vector3 position = ChooseNextPosition(random);
        var bullet = new BulletCoreData
        {
            etype = fighter is HeroData ? EntityType.HeroBullet : EntityType.Bullet,
            configID = mBulletId,
            belongID = fighter.id,
            skillID = skill.skillID,
            skillLvl = skill.skillLvl,
            skillData = new AoiSkillData(),
            position = position,
            rotation = Angles.LookRotation(mCoreData.position - position, Vector3.UnitY),
        };
        skill.Copy(bullet.skillData);
        fighter.createHandler.AddCreateData(bullet);
        // Creating an entity without an ID sets its mode to SINGLE, which is wrong if the server controls the skill's
        // user.
        bullet.mode = mCoreData.mode;

        mLastCreateTime = Time.ExactNow;
        // The random number for the position also decides when the next bullet appears.
        mNextDelayTime = mRandomMinTime + random * (mRandomMaxTime - mRandomMinTime);
    }

    /// <summary>Chooses a position between the two radii, and not in the direction of the last bullet.</summary>
    /// <param name="random">A random number from 0 to 1. It decides both the angle and the radius.</param>
    private Vector3 ChooseNextPosition(float random)
    {
        mLastCreateAngle = (mLastCreateAngle + mIgnoreAngle * 0.5f + (360 - mIgnoreAngle) * random) % 360;
        float radius = mInnerRadius + (mOuterRadius - mInnerRadius) * random;
        float angle = mLastCreateAngle * TO_RADIANS;
        return mCoreData.position + radius * new Vector3(MathF.Cos(angle), 0, MathF.Sin(angle));
    }
}
