using Kestrun.Data;

namespace Kestrun.Entity;

/// <summary>Appears before it fights, and disappears when it is dead.</summary>
public sealed class MonsterSM : FightSM
{
    private static readonly Exits[] mExits =
    [
        new(State.APPEAR, Stand, Walk, new(State.SKILL, COND_ATTACK)),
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
        AddExits(mExits);
        base.InitTransition();
    }
}
