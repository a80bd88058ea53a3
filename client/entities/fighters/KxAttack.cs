using Engine;
using Kestrun.Config;

namespace Kestrun.Com;

/// <summary>Runs a fighter's skills, one at a time.</summary>
public sealed class KxAttack() : KxComponent(COM_ATTACK), IAttack
{
    public bool enabled => throw new NotImplementedException();
    public Bounds bound => throw new NotImplementedException();
    public int curSkill => throw new NotImplementedException();

    public void StopAttack() => throw new NotImplementedException();
    public void ActiveBox(CheckBoxStruct box, bool isCheckOneTime) => throw new NotImplementedException();
    public int TurnToSkill(int skillId, bool isRefresh) => throw new NotImplementedException();
    public bool IsHaveTarget() => throw new NotImplementedException();
    public bool IsWork(long targetId) => throw new NotImplementedException();
    public bool IsSkillAtCD(int skillId) => throw new NotImplementedException();
    public bool IsAllowAllAction() => throw new NotImplementedException();
    public void SetSkillStart(int skillId) => throw new NotImplementedException();
    public void SetSkillCD(int skillId, float seconds) => throw new NotImplementedException();
    public void ClearCD(int skillId) => throw new NotImplementedException();
    public void SetCDSpeed(float speed) => throw new NotImplementedException();
}
