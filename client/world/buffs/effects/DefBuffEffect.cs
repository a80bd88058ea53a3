using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>
/// Takes other buffs away when it begins, or keeps them away as long as it lasts. For the latter it does nothing itself:
/// whoever gives a buff looks for it.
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
