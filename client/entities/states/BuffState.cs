using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <summary>A state that lasts as long as a buff has its effect.</summary>
/// <param name="param">True meanwhile.</param>
/// <param name="effect">One of <see cref="BuffEffectType"/>.</param>
public abstract class BuffState(int name, int param, int effect, StateActs leaving)
    : EntityState(name, StateActs.Halt | StateActs.Hold, leaving)
{
    public override void EnterState(StateMachine fsm)
    {
        base.EnterState(fsm);
        fsm.SetParamValue(param, true);
    }

    public override void Excute(StateMachine fsm)
    {
        if (GetData(fsm) is FightData fighter && !fighter.buffData.IsHaveEffect(effect))
            fsm.SetParamValue(param, false);
    }
}
