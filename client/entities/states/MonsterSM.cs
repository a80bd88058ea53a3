using Kestrun.Data;

namespace Kestrun.Entity;

/// <summary>
/// The states of a monster. It has the states of all fighters. In addition, it can appear at the start, and it
/// disappears after its death.
/// </summary>
public sealed class MonsterSM : FightSM
{
    private static readonly StateTransitions[] mTransitions =
    [
        new(State.APPEAR, Stand, Walk, new(State.SKILL, COND_ATTACK)),
        new(State.DIE, new TransitionRule(State.DISAPPEAR, COND_MOTION_DONE)),
        new(State.FLOORDOWN, new TransitionRule(State.DISAPPEAR, COND_MOTION_DONE, COND_DIE, COND_CHECKDIE_FUNC)),
    ];

    protected override void InitState()
    {
        base.InitState();
        AddStates(new AppearState(), new DisappearState());
    }

    protected override void InitTransition()
    {
        AddTransitions(mTransitions);
        base.InitTransition();
    }
}
