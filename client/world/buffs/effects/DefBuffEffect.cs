using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>
/// Removes other buffs when it starts, or prevents other buffs while it is active. This class only removes buffs.
/// <see cref="BuffData"/> checks whether an active effect prevents a new buff.
/// </summary>
public sealed class DefBuffEffect(FightData selfData, BuffLayerEffectConfig config) : BuffEffect(selfData, config)
{
    public override void Excute()
    {
        base.Excute();
        if (!mSelfData.IsSingleMode() || effectValue.Length == 0)
            return;
        if (effectType == BuffEffectType.RemoveBuff)
            mSelfData.buffData.RemoveBuffByType(ToInt(effectValue), buffId);
        else if (effectType == BuffEffectType.RemoveBuffID && ToInt(effectValue) != buffId)
            mSelfData.buffData.RemoveBuff(ToInt(effectValue));
    }
}
