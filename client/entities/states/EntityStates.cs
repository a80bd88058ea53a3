using Kestrun.Config;
using Kestrun.Data;
using static Kestrun.Entity.StateActions;

namespace Kestrun.Entity;

// The states, with the actions that each state runs at its start and at its end. If a state blocks walking and doesn't
// allow it again, the entity can walk as soon as it stands (see IdleState).

public sealed class RunState() : EntityState(State.RUN, onEnter: CancelAttack);
public sealed class AttackState() : EntityState(State.SKILL, onEnter: CancelMove | BlockWalking, onLeave: AllowWalking);
public sealed class SprintState()
    : EntityState(State.SPRINT, onEnter: CancelAttack | BlockWalking, onLeave: AllowWalking | CancelReactions);

public sealed class RigidityState() : EntityState(State.RIGIDITY, onLeave: CancelReactions);
public sealed class RigiditySlightState() : EntityState(State.RigiditySlight, onLeave: CancelReactions);
public sealed class FloatState()
    : EntityState(State.FLOAT, onEnter: StopActions | BlockWalking, onLeave: AllowWalking | CancelReactions);
public sealed class FlyState()
    : EntityState(State.FLY, onEnter: StopActions | BlockWalking, onLeave: AllowWalking | CancelReactions);
public sealed class FloorDownState() : EntityState(State.FLOORDOWN, onEnter: CancelReactions);
public sealed class ClimbupState()
    : EntityState(State.CLIMBUP, onEnter: BlockWalking | CancelReactions, onLeave: AllowWalking);
public sealed class DieState() : EntityState(State.DIE, onEnter: StopActions);

public sealed class StunState()
    : BuffState(State.STUN, ParamConst.B_STUN, BuffEffectType.Stun, onLeave: CancelReactions);
/// <summary>The entity is frozen. Walking stays blocked until the entity stands again.</summary>
public sealed class FrozenState()
    : BuffState(State.FROZEN, ParamConst.B_FROZEN, BuffEffectType.Frozen, onLeave: None);

public sealed class AppearState() : EntityState(State.APPEAR);
public sealed class DisappearState() : EntityState(State.DISAPPEAR);
public sealed class ShowState() : EntityState(State.SHOW, onLeave: CancelShow);

public sealed class CollectState() : EntityState(State.COLLECT);
public sealed class EmojiState() : EntityState(State.EMOJI, onLeave: CancelEmoji);
/// <summary>The player is jumping. Walking has been blocked since the jump was requested, before this state.</summary>
public sealed class JumpState() : EntityState(State.JUMP, onLeave: AllowWalking);
/// <summary>The player is sitting. Walking stays blocked until the player stands again.</summary>
public sealed class MeditationState() : EntityState(State.MEDITATION, onEnter: BlockWalking);
/// <summary>The player is dancing. Walking stays blocked until the player stands again.</summary>
public sealed class DanceState() : EntityState(State.DANCEID, onEnter: BlockWalking);
