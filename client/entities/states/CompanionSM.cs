using Kestrun.Data;

namespace Kestrun.Entity;

/// <summary>
/// The states of pets and deputies. They appear and disappear like monsters, with two differences: they react to hits
/// while they appear, and one that is revived at the end of its death motion stands up instead of disappearing.
/// </summary>
public abstract class CompanionSM : FightSM
{
    private static readonly StateTransitions[] mTransitions =
    [
        new(State.APPEAR,
        [
            Stand,
            new(State.RIGIDITY, COND_RIGIDITY),
            new(State.RigiditySlight, COND_RIGIDITY_SLIGHT),
            .. LoseControl,
        ]),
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
        base.InitTransition();
        AddTransitions(mTransitions);
    }
}

public sealed class PetSM : CompanionSM;

public sealed class DeputySM : CompanionSM;
