using System.Globalization;
using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>An effect of a feature: it adds or removes buffs.</summary>
public sealed class FeatureEffect(FightData selfData, FeatureEffectConfig config)
{
    private readonly int mValue = int.TryParse(config.value, CultureInfo.InvariantCulture, out int value) ? value : 0;

    /// <summary>Applies the effect to all its targets.</summary>
    /// <returns>False if there was no target.</returns>
    public bool Trigger(FightData? target, List<FightData>? targets)
    {
        // The client doesn't apply effects of this type. They count as applied, so the feature's cooldown starts.
        if (config.type == FeaEffectType.ADD_PROP)
            return true;
        List<FightData> found = FeatureData.GetTargets(config.effectTarget, selfData, target, config.area, targets);
        for (int i = 0; i < found.Count; i++)
            Apply(found[i]);
        return found.Count > 0;
    }

    private void Apply(FightData target)
    {
        BuffData buffs = target.buffData;
        switch (config.type)
        {
            case FeaEffectType.ADD_BUFF or FeaEffectType.ADD_BUFF_CHECK:
                // Damage that the buff does to an enemy counts as damage by this fighter.
                if (selfData.IsEnemy(target))
                    buffs.SetEnemy(selfData.id);
                buffs.AddBuff(mValue);
                break;
            case FeaEffectType.REMOVE_BUFF:
                buffs.RemoveBuff(mValue);
                break;
            case FeaEffectType.REMOVE_BUFFS:
                buffs.RemoveBuffByType(mValue);
                break;
        }
    }
}
