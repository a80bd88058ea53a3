using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>What happens to him: blows, buffs, rolls, death.</content>
public abstract partial class FightEntity
{
    protected virtual void OnBehitStateHandler(BeHitBoxData hit) => throw new NotImplementedException();
    protected virtual void OnGotDamage(long hitId, int hurt, HitBoxStruct? hitBox) => throw new NotImplementedException();
    protected virtual void OnFlyHandler() => throw new NotImplementedException();
    protected virtual void OnRoll(KxData data) => throw new NotImplementedException();
    protected virtual bool OnDeadCheck() => throw new NotImplementedException();
    protected virtual bool OnStunCheck() => throw new NotImplementedException();
    protected virtual bool OnFrozenCheck() => throw new NotImplementedException();
    protected virtual void OnFashionChange(KxData data) => throw new NotImplementedException();
}
