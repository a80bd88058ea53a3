using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>Skills, from the request to their end and the one that follows.</content>
public abstract partial class FightEntity
{
    /// <param name="targetId">-1 for none.</param>
    /// <param name="isAutoNext">The next one of its chain follows by itself.</param>
    public bool UseSkill(int skillId, int level, long targetId, bool isAutoNext) => throw new NotImplementedException();
    /// <param name="isRefresh">Whatever stands against it.</param>
    public virtual bool UseSkill(int skillId, bool isRefresh) => throw new NotImplementedException();
    public virtual void StopSkill() => throw new NotImplementedException();
    public void StopAttack() => throw new NotImplementedException();
    public virtual bool CanAttack() => throw new NotImplementedException();
    /// <summary>That of whoever strikes; bullets strike for their owner.</summary>
    public virtual FightData? GetFightData() => mFightData;

    protected virtual void OnUseSkill() => throw new NotImplementedException();
    protected virtual void OnAttackReady(long skillId) => throw new NotImplementedException();
    protected virtual void OnAttackOver(long value) => throw new NotImplementedException();
    protected virtual void OnAttackHitBack(long skillId) => throw new NotImplementedException();
    protected virtual void OnUseNextPart(long skillId) => throw new NotImplementedException();
    protected virtual void OnReleaseSkill(KxData data) => throw new NotImplementedException();
    protected void CreatGestSkill(InitiativeSkillLevelConfig? skill) => throw new NotImplementedException();
}
