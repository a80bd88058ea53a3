using Engine;
using Kestrun.Config;

namespace Kestrun.Com;

/// <summary>
/// The skills of a fighter: which one may start now, which one follows, and which targets the current one has hit.
/// </summary>
public interface IAttack : IComponent
{
    /// <summary>True if the box in which targets are found is active.</summary>
    bool enabled { get; }
    Bounds bound { get; }
    /// <summary>The ID of the current skill, or 0.</summary>
    int curSkill { get; }

    /// <summary>Ends the skill without raising an event.</summary>
    void StopAttack();
    /// <summary>Cancels the next skill of the chain if it has already been requested.</summary>
    void CancelNextSkill();
    /// <summary>Activates the box in which targets are found.</summary>
    /// <param name="isCheckOneTime">True if the skill can't hit a target twice.</param>
    void ActiveBox(CheckBoxStruct box, bool isCheckOneTime);
    /// <summary>Starts a skill, or the next skill of its chain.</summary>
    /// <param name="isRefresh">True to start it even if the current skill or a cooldown forbids it.</param>
    /// <returns>
    /// The ID of the skill that starts. 0 if there is no skill to start, -1 if the skill may not start now.
    /// </returns>
    int TurnToSkill(int skillId, bool isRefresh);
    bool IsHaveTarget();
    /// <summary>Marks a target as hit.</summary>
    /// <returns>True if it was already marked.</returns>
    bool IsWork(long targetId);
    bool IsSkillAtCD(int skillId);
    bool IsAllowAllAction();
    void SetSkillStart(int skillId);
    /// <param name="seconds">0 for the duration in the skill's row.</param>
    void SetSkillCD(int skillId, float seconds);
    void ClearCD(int skillId);
    void SetCDSpeed(float speed);
}
