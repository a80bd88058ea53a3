using Kestrun.Config;
using Kestrun.Data;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Server;

/// <summary>
/// A fighter's buffs. What they do say his data, which are those by which a client simulates who plays alone; here stands what all
/// who see him hear of it.
/// </summary>
internal sealed class BuffBook
{
    private const int MILLISECONDS = 1000;

    private readonly Fighter mOwner;
    private readonly FightData mData;
    private double mGained;
    /// <summary>How fast his cooldowns run, and since when.</summary>
    private float mHaste = 1;
    private double mSince;

    public BuffBook(Fighter owner)
    {
        mOwner = owner;
        mData = owner.Data;
        mData.buffData.notify.Bind(_ => Tell(mData.buffData.notify));
        mData.skillCDData.Bind(_ => Hasten(mData.skillCDData));
        mData.coreData.behitBox.Bind(_ => Wound(mData.coreData.behitBox));
        mData.damage.Bind(_ => Cure(mData.damage));
    }

    /// <summary>Whose shape he has; null in his own.</summary>
    public MonsterConfig? Shape => Tables.Find<MonsterConfig>(ResourceDefine.MonsterCfg, mData.cosPlayData.monsterID);

    /// <summary>Seconds by which his cooldowns have run faster than time, since the beginning.</summary>
    public double Gained => mGained + (mOwner.World.Schedule.Now - mSince) * (mHaste - 1);

    /// <returns>The skill that comes in the place of one of his; -1 for none.</returns>
    public int FindStandIn(Skill skill) => mData.gestData.GetSkill(skill.Gesture);

    public bool Has(int id) => mData.buffData.IsHaveBuff(id, 0);

    /// <summary>Gives him a buff, unless another one keeps it away.</summary>
    public void Give(int id, Fighter giver)
    {
        if (!mOwner.IsTarget)
            return;
        if (giver.IsFoe(mOwner))
            mData.buffData.SetEnemy(giver.Id);
        mData.buffData.AddBuff(id);
    }

    public void Take(int id) => mData.buffData.RemoveBuff(id);

    public void TakeAll()
    {
        while (mData.buffData.buffs is [var first, ..])
            Take(first.buffId);
    }

    /// <summary>Those who come to see him hear of all.</summary>
    public SpObject Describe()
    {
        SpObject list = ProtoHelper.GetObj();
        foreach (BuffInfo buff in mData.buffData.buffs)
            list.Append(Describe(buff));
        return list;
    }

    private void Tell(BuffNotifyData what)
    {
        if (what.buffEvent == BuffEvent.ADD)
        {
            BuffInfo buff = mData.buffData.buffs.First(buff => buff.buffId == what.buffID);
            mOwner.Place?.Tell(mOwner, AOIType.BuffAdd, record => record.Insert("info", Describe(buff)));
        }
        else if (what.buffEvent == BuffEvent.DEL)
        {
            // One that he has already begins anew. It keeps its place among the others, and which is the newest counts.
            if (!mData.buffData.buffs.Any(buff => buff.buffId == what.buffID && !buff.removeState))
                mOwner.Place?.Tell(mOwner, AOIType.BuffRemove, record => record.Insert("id", what.buffID));
        }
        else
            mOwner.OnGiven();
    }

    private SpObject Describe(BuffInfo buff)
    {
        SpObject record = ProtoHelper.GetObj();
        record.Insert("id", buff.buffId);
        record.Insert("curLayer", buff.layer);
        record.Insert("totalTick", (int)(buff.passTime * MILLISECONDS));
        record.Insert("duration", (int)(buff.duration * MILLISECONDS));
        record.Insert("creator", mData.buffData.GetLastEnemy());
        return record;
    }

    private void Hasten(SkillCDData cooldown)
    {
        if (cooldown.cdType == CDHandleType.CLEAR)
            (mOwner as Hero)?.Skills.Refresh(cooldown.skillId);
        if (cooldown.cdType != CDHandleType.SPEED)
            return;
        mGained = Gained;
        mSince = mOwner.World.Schedule.Now;
        mHaste = Math.Max(1, cooldown.speed);
    }

    /// <summary>It costs him some of his life, as a blow of whoever struck him last.</summary>
    private void Wound(BeHitBoxData wound)
    {
        Fighter hitter = mOwner.Place?.Find(wound.hitId) as Fighter ?? mOwner;
        Blows.Wound(hitter, mOwner, (int)(wound.hurt * (hitter == mOwner ? 1 : hitter.Strength)));
    }

    private void Cure(DamageData cure)
    {
        if (cure.type == DamageType.CURE && mOwner.IsTarget)
            Blows.ShowChange(mOwner, mOwner, cure.value);
    }
}
