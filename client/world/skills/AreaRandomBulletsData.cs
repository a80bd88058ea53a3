using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun.Data;

/// <summary>
/// As long as the skill lasts, bullets appear one after the other at random places around its user. The skill's seed
/// decides where and when, so everybody sees the same ones.
/// </summary>
public sealed class AreaRandomBulletsData : SpecialSkillData
{
    private const float TO_RADIANS = 0.017453292f;

    private readonly int mBulletId;
    private readonly float mFirstDalayTime;
    private readonly float mRandomMinTime;
    private readonly float mRandomMaxTime;
    private readonly float mInnerRadius;
    private readonly float mOuterRadius;
    /// <summary>Degrees around the last bullet in which the next one doesn't come.</summary>
    private readonly float mIgnoreAngle;
    private readonly double mSkillStartTime = Time.ExactNow;

    private float mLastCreateAngle;
    private double mLastCreateTime = -1;
    private float mNextDelayTime = -1;
    private int mSeed;

    /// <param name="configData">
    /// [bullet, seconds before the first one, [least, most seconds between two], [inner, outer radius, degrees left out]]
    /// </param>
    public AreaRandomBulletsData(BaseCoreData coreData, JToken configData) : base(coreData, configData)
    {
        mBulletId = (int)GetNumber(0);
        mFirstDalayTime = GetNumber(1);
        mRandomMinTime = JsonHelper.ConvertToFloat(configData[2]![0]);
        mRandomMaxTime = JsonHelper.ConvertToFloat(configData[2]![1]);
        mInnerRadius = JsonHelper.ConvertToFloat(configData[3]![0]);
        mOuterRadius = JsonHelper.ConvertToFloat(configData[3]![1]);
        mIgnoreAngle = JsonHelper.ConvertToFloat(configData[3]![2]);
    }

    private bool IsDue => mLastCreateTime < 0
        ? Time.ExactNow - mSkillStartTime > mFirstDalayTime
        : Time.ExactNow - mLastCreateTime > mNextDelayTime;

    public override void Loop()
    {
        base.Loop();
        if (IsDue && parent is FightData { skillHandler.skillData: { } skill } fighter)
            Shoot(fighter, skill);
    }

    private void Shoot(FightData fighter, AoiSkillData skill)
    {
        if (mSeed == 0)
            mSeed = skill.seed;
        float draw = RandomHelper.RandomFloatA(mSeed++, 1);
        Vector3 place = GetRandomPos(draw);
        var bullet = new BulletCoreData
        {
            etype = fighter is HeroData ? EntityType.HeroBullet : EntityType.Bullet,
            configID = mBulletId,
            belongID = fighter.id,
            skillID = skill.skillID,
            skillLvl = skill.skillLvl,
            skillData = new AoiSkillData(),
            position = place,
            rotation = Angles.Look(mCoreData.position - place, Vector3.UnitY),
        };
        skill.Copy(bullet.skillData);
        fighter.createHandler.AddCreateData(bullet);
        // Whoever made the bullet's data took it for one of the client's own.
        bullet.mode = mCoreData.mode;

        mLastCreateTime = Time.ExactNow;
        mNextDelayTime = mRandomMinTime + draw * (mRandomMaxTime - mRandomMinTime);
    }

    private Vector3 GetRandomPos(float draw)
    {
        mLastCreateAngle = (mLastCreateAngle + mIgnoreAngle * 0.5f + (360 - mIgnoreAngle) * draw) % 360;
        float radius = mInnerRadius + (mOuterRadius - mInnerRadius) * draw;
        float angle = mLastCreateAngle * TO_RADIANS;
        return mCoreData.position + radius * new Vector3(MathF.Cos(angle), 0, MathF.Sin(angle));
    }
}
