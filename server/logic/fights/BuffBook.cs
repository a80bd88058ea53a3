using Kestrun.Config;
using Kestrun.Data;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Server;

/// <summary>
/// The buffs of a fighter. What a buff does is decided by the same data classes that the client uses for players who
/// play alone. This class sends the results to all players who see the fighter.
/// </summary>
internal sealed class BuffBook
{
    private const int MILLISECONDS = 1000;

    private readonly Fighter mOwner;
    private readonly FightData mData;
    /// <summary>The value of <see cref="CooldownLead"/> when the cooldowns got their current speed.</summary>
    private double mLeadAtSpeedChange;
    /// <summary>The factor by which buffs make the fighter's cooldowns faster now.</summary>
    private float mCooldownSpeed = 1;
    /// <summary>The time at which the cooldowns got their current speed.</summary>
    private double mSpeedSince;

    public BuffBook(Fighter owner)
    {
        mOwner = owner;
        mData = owner.Data;
        mData.buffData.notify.Bind(_ => OnBuffChanged(mData.buffData.notify));
        mData.skillCDData.Bind(_ => OnCooldownChanged(mData.skillCDData));
        mData.coreData.behitBox.Bind(_ => OnHurtByBuff(mData.coreData.behitBox));
        mData.damage.Bind(_ => OnHealedByBuff(mData.damage));
    }

    /// <summary>
    /// The monster into which a buff has transformed the fighter; null if the fighter isn't transformed.
    /// </summary>
    public MonsterConfig? Transformation => Tables.Find<MonsterConfig>(ResourceDefine.MonsterCfg, mData.cosPlayData.monsterID);

    /// <summary>
    /// How many seconds the fighter's cooldowns are ahead of the world's time, because buffs have made them faster.
    /// </summary>
    public double CooldownLead => mLeadAtSpeedChange + (mOwner.World.Schedule.Now - mSpeedSince) * (mCooldownSpeed - 1);

    /// <summary>Returns the skill that replaces another one because of a buff; -1 if there is none.</summary>
    public int FindReplacement(Skill skill) => mData.gestData.GetSkill(skill.InitiativeSkillId);

    public bool Has(int id) => mData.buffData.IsHaveBuff(id, layer: 0);

    /// <summary>Gives the fighter a buff, unless another buff prevents that.</summary>
    public void Add(int id, Fighter giver)
    {
        if (!mOwner.CanBeHit)
            return;
        if (giver.IsEnemy(mOwner))
            mData.buffData.SetEnemy(giver.Id);
        mData.buffData.AddBuff(id);
    }

    public void Remove(int id) => mData.buffData.RemoveBuff(id);

    public void RemoveAll()
    {
        while (mData.buffData.buffs is [var first, ..])
            Remove(first.buffId);
    }

    /// <summary>
    /// Returns all buffs in the form that messages use, for players who have just come into view of the fighter.
    /// </summary>
    public SpObject Describe()
    {
        SpObject list = ProtoHelper.GetObj();
        foreach (BuffInfo buff in mData.buffData.buffs)
            list.Append(Describe(buff));
        return list;
    }

    private void OnBuffChanged(BuffNotifyData change)
    {
        if (change.buffEvent == BuffEvent.ADD)
        {
            BuffInfo buff = mData.buffData.buffs.First(buff => buff.buffId == change.buffID);
            mOwner.Place?.SendToViewers(mOwner, AOIType.BuffAdd, record => record.Insert("info", Describe(buff)));
        }
        else if (change.buffEvent == BuffEvent.DEL)
        {
            // A buff that is still in the list was only restarted. Clients must not remove it, because the buff keeps
            // its position in the list, and the newest buff can take precedence.
            bool wasRestarted = mData.buffData.buffs.Any(buff => buff.buffId == change.buffID && !buff.removeState);
            if (!wasRestarted)
                mOwner.Place?.SendToViewers(mOwner, AOIType.BuffRemove, record => record.Insert("id", change.buffID));
        }
        else
        {
            // The buff begins to take effect, at once or after its waiting time.
            mOwner.OnBuffActivated();
        }
    }

    private SpObject Describe(BuffInfo buff)
    {
        SpObject record = ProtoHelper.GetObj();
        record.Insert("id", buff.buffId);
        record.Insert("curLayer", buff.layer);
        record.Insert("totalTick", (int)(buff.passTime * MILLISECONDS));
        record.Insert("duration", (int)(buff.duration * MILLISECONDS));
        // The server's buffs don't store which entity has caused them. So their damage counts as that of the last attacker,
        // also on clients.
        record.Insert("creator", mData.buffData.GetLastEnemy());
        return record;
    }

    private void OnCooldownChanged(SkillCDData cooldown)
    {
        if (cooldown.cdType == CDHandleType.CLEAR)
            (mOwner as Hero)?.Skills.ResetCooldown(cooldown.skillId);
        if (cooldown.cdType != CDHandleType.SPEED)
            return;
        // The lead is how many seconds the cooldowns are ahead of the world's time. Store its current value first, because
        // it is calculated from the old speed and the time since when that was valid.
        mLeadAtSpeedChange = CooldownLead;
        mSpeedSince = mOwner.World.Schedule.Now;
        mCooldownSpeed = Math.Max(1, cooldown.speed);
    }

    /// <summary>
    /// Takes health from the fighter because of a buff. This counts as a hit by the fighter's last attacker.
    /// </summary>
    private void OnHurtByBuff(BeHitBoxData hit)
    {
        Fighter attacker = mOwner.Place?.Find(hit.hitId) as Fighter ?? mOwner;
        float factor = attacker == mOwner ? 1 : attacker.DamageFactor;
        Attacks.HurtByEffect(attacker, mOwner, (int)(hit.hurt * factor));
    }

    private void OnHealedByBuff(DamageData healing)
    {
        if (healing.type == DamageType.CURE && mOwner.CanBeHit)
            Attacks.SendHealthChange(mOwner, mOwner, healing.value);
    }
}
