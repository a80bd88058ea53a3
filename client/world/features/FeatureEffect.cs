using System.Globalization;
using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>What a feature does: it gives buffs, or takes them away.</summary>
public sealed class FeatureEffect(FightData selfData, FeatureEffectConfig config)
{
    private readonly int mValue = int.TryParse(config.value, CultureInfo.InvariantCulture, out int value) ? value : 0;

    /// <returns>False when there was nobody to do it to.</returns>
    public bool Trigger(FightData? target, List<FightData>? targets)
    {
        if (config.type == FeaEffectType.ADD_PROP)
            return true;
        List<FightData> meant = FeatureData.GetTargets(config.effectTarget, selfData, target, config.area, targets);
        for (int i = 0; i < meant.Count; i++)
            Apply(meant[i]);
        return meant.Count > 0;
    }

    private void Apply(FightData target)
    {
        BuffData buffs = target.buffData;
        switch (config.type)
        {
            case FeaEffectType.ADD_BUFF or FeaEffectType.ADD_BUFF_CHECK:
                // What the buff does to an enemy's life is this fighter's doing.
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
