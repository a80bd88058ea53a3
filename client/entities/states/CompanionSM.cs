using Kestrun.Data;

namespace Kestrun.Entity;

/// <summary>
/// Pets and deputies come and go as monsters do, but blows reach them while they appear, and who can be revived doesn't
/// disappear.
/// </summary>
public abstract class CompanionSM : FightSM
{
    private static readonly Exits[] mExits =
    [
        new(State.APPEAR,
        [
            Stand,
            new(State.RIGIDITY, COND_RIGIDITY),
            new(State.RigiditySlight, COND_RIGIDITY_SLIGHT),
            .. Fall,
        ]),
        new(State.DIE, new Way(State.DISAPPEAR, COND_MOTION_DONE)),
        new(State.FLOORDOWN, new Way(State.DISAPPEAR, COND_MOTION_DONE, COND_DIE, COND_CHECKDIE_FUNC)),
    ];

    protected override void InitState()
    {
        base.InitState();
        AddStates(new AppearState(), new DisappearState());
    }

    protected override void InitTransition()
    {
        base.InitTransition();
        AddExits(mExits);
    }
}

public sealed class PetSM : CompanionSM;

public sealed class DeputySM : CompanionSM;
