using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <summary>A state that lasts as long as a buff has a certain effect, such as stunning.</summary>
/// <param name="param">The parameter that is true during this state.</param>
/// <param name="effect">One of <see cref="BuffEffectType"/>.</param>
public abstract class BuffState(int name, int param, int effect, StateActions onLeave)
    : EntityState(name, onEnter: StateActions.StopActions | StateActions.BlockWalking, onLeave)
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
