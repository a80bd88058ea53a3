using Engine;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>Whom a skill aims at, whom it finds, and what each of them gets.</content>
public abstract partial class FightEntity
{
    protected virtual PosData? GetNeerTarget(float searchRadius, float searchAngle, bool isCheckHide) =>
        throw new NotImplementedException();
    /// <summary>The member of his team who needs help most.</summary>
    protected virtual Transform? GetWeekBuddyTransform() => null;
    protected virtual void GenTargetList(AoiSkillData skill, CheckBoxStruct box) => throw new NotImplementedException();
    protected virtual void OnCheckBox(CheckBoxStruct box, int step) => throw new NotImplementedException();
    protected virtual void OnAttack(HitBoxStruct hitBox) { }
    protected virtual void OnAttackTarget(FightData target) { }
    protected void ActiveCheckBox(CheckBoxStruct? box, int step, bool isCheckOneTime) =>
        throw new NotImplementedException();
    protected void ActiveAttackBox(HitBoxStruct hitBox) => throw new NotImplementedException();
}
