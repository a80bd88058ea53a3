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
        // The type of the buffs to remove, or the ID of one buff. The buff of this effect (buffId) stays in any case.
        int value = ToInt(effectValue);
        if (effectType == BuffEffectType.RemoveBuff)
            mSelfData.buffData.RemoveBuffByType(value, cause: buffId);
        else if (effectType == BuffEffectType.RemoveBuffID && value != buffId)
            mSelfData.buffData.RemoveBuff(value);
    }
}
