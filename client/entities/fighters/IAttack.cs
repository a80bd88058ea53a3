using Engine;
using Kestrun.Config;

namespace Kestrun.Com;

/// <summary>How a fighter uses his skills: which may begin now, which follows, and whom the one that runs has hit.</summary>
public interface IAttack : IComponent
{
    /// <summary>The box in which it strikes is on.</summary>
    bool enabled { get; }
    Bounds bound { get; }
    /// <summary>0 without one.</summary>
    int curSkill { get; }

    /// <summary>Ends the skill, and nobody hears of it.</summary>
    void StopAttack();
    /// <summary>What was asked for already doesn't follow the skill that runs.</summary>
    void StopChain();
    /// <param name="isCheckOneTime">Whom this skill has hit already, it doesn't hit again.</param>
    void ActiveBox(CheckBoxStruct box, bool isCheckOneTime);
    /// <param name="isRefresh">Whatever stands against it.</param>
    /// <returns>The skill that begins, which may be the next of a chain; 0 for none, -1 when it may not begin now.</returns>
    int TurnToSkill(int skillId, bool isRefresh);
    bool IsHaveTarget();
    /// <returns>Whether it was hit already. From now on it was.</returns>
    bool IsWork(long targetId);
    bool IsSkillAtCD(int skillId);
    bool IsAllowAllAction();
    void SetSkillStart(int skillId);
    /// <param name="seconds">0 for what its row says.</param>
    void SetSkillCD(int skillId, float seconds);
    void ClearCD(int skillId);
    void SetCDSpeed(float speed);
}
