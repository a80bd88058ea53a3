using System.Globalization;
using Kestrun.Config;
using Kestrun.Data;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Server;

/// <summary>
/// A fighter's buffs, by the rows of the tables. All who see him hear which he has and until when, and their clients show
/// them by themselves; here stands what they change in the world.
/// </summary>
internal sealed class BuffBook(Fighter owner)
{
    private const int MILLISECONDS = 1000;

    private readonly List<Held> mHeld = [];
    private readonly Figures mFigures = new(owner);
    private double mGained;

    /// <summary>Stunned or frozen: he can do nothing.</summary>
    public bool IsStill => HasEffect(BuffEffectType.Stun) || HasEffect(BuffEffectType.Frozen);

    /// <summary>Nobody finds him.</summary>
    public bool IsHidden => HasEffect(BuffEffectType.Hide);

    public bool CanRoll => !HasEffect(BuffEffectType.ForbidSprint);

    /// <summary>Whose shape he has; null in his own.</summary>
    public MonsterConfig? Shape => mHeld.SelectMany(buff => buff.Effects)
        .FirstOrDefault(effect => effect.effectType == BuffEffectType.CosPlay) is { } change
            ? Tables.Find<MonsterConfig>(ResourceDefine.MonsterCfg, int.Parse(change.effectValue1!, CultureInfo.InvariantCulture))
            : null;

    /// <summary>Seconds by which his cooldowns have run faster than time, since the beginning.</summary>
    public double Gained => mGained + mHeld.Sum(GainOf);

    public bool Has(int id) => mHeld.Exists(buff => buff.Row.id == id);

    /// <summary>What his buffs add to a property.</summary>
    public float SumOf(string property) => mHeld.Sum(buff => buff.Changes.GetValueOrDefault(property));

    /// <summary>Gives him a buff, or lets it begin anew. A weightier one of its group keeps it away.</summary>
    public void Give(int id, Fighter giver)
    {
        BuffConfig row = Tables.Find<BuffConfig>(ResourceDefine.BuffCfg, id)!;
        if (!owner.IsTarget || mHeld.Exists(other => IsRival(row, other.Row) && other.Row.weight > row.weight))
            return;
        TakeAll(other => other == row || IsRival(row, other));
        var buff = new Held(row, giver, owner.World.Schedule.Now);
        mHeld.Add(buff);
        owner.OnGiven();
        owner.Place!.Tell(owner, AOIType.BuffAdd, record => record.Insert("info", Describe(buff)));
        owner.World.Schedule.After(row.waitTime, () => Begin(buff));
        owner.World.Schedule.After(row.waitTime + row.duration, () => End(buff));
    }

    public void Take(int id) => TakeAll(row => row.id == id);

    public void TakeAll(Predicate<BuffConfig> isMeant)
    {
        for (int i = mHeld.Count - 1; i >= 0; i--)
        {
            if (isMeant(mHeld[i].Row))
                End(mHeld[i]);
        }
    }

    /// <summary>Those who come to see him hear of all.</summary>
    public SpObject Describe()
    {
        SpObject list = ProtoHelper.GetObj();
        foreach (Held buff in mHeld)
            list.Append(Describe(buff));
        return list;
    }

    /// <param name="effect">One of <see cref="BuffEffectType"/>.</param>
    private bool HasEffect(int effect) =>
        mHeld.Exists(buff => Array.Exists(buff.Effects, entry => entry.effectType == effect));

    /// <summary>It has waited, and changes his properties. What it costs him of his life he loses at once.</summary>
    private void Begin(Held buff)
    {
        foreach (BuffLayerEffectConfig effect in mHeld.Contains(buff) ? buff.Effects : [])
        {
            if (effect.effectType is not (BuffEffectType.PropChange or BuffEffectType.PropChangeRevert))
                continue;
            int change = (int)MathF.Ceiling(mFigures.Parse(effect.effectValue1));
            if (mFigures.resultKey == PropDefine.hp)
                Blows.Wound(buff.Giver, owner, (int)(-change * (buff.Giver == owner ? 1 : buff.Giver.Strength)));
            else
                buff.Changes[mFigures.resultKey] = change;
        }
    }

    private void End(Held buff)
    {
        if (!mHeld.Remove(buff))
            return;
        mGained += GainOf(buff);
        owner.Place?.Tell(owner, AOIType.BuffRemove, record => record.Insert("id", buff.Row.id));
    }

    private double GainOf(Held buff) => (owner.World.Schedule.Now - buff.Since) * buff.Effects
        .Where(effect => effect.effectType == BuffEffectType.SpeedUpCD)
        .Sum(effect => effect.heartbeat / float.Parse(effect.effectValue1!, CultureInfo.InvariantCulture) - 1);

    /// <summary>A fighter has one buff of a group.</summary>
    private static bool IsRival(BuffConfig row, BuffConfig other) => row.mutexId != 0 && row.mutexId == other.mutexId;

    private SpObject Describe(Held buff)
    {
        SpObject record = ProtoHelper.GetObj();
        record.Insert("id", buff.Row.id);
        record.Insert("curLayer", 1);
        record.Insert("totalTick", (int)((owner.World.Schedule.Now - buff.Since) * MILLISECONDS));
        record.Insert("duration", (int)(buff.Row.duration * MILLISECONDS));
        record.Insert("creator", buff.Giver.Id);
        return record;
    }

    private sealed class Held(BuffConfig row, Fighter giver, double since)
    {
        public readonly BuffConfig Row = row;
        public readonly Fighter Giver = giver;
        public readonly double Since = since;
        /// <summary>By the names of the properties.</summary>
        public readonly Dictionary<string, float> Changes = [];
        public readonly BuffLayerEffectConfig[] Effects =
            [.. Tables.Find<BuffEffectConfig>(ResourceDefine.BuffEffectCfg, row.buffEffectId)?.GetLayerConfig(1) ?? []];
    }
}
