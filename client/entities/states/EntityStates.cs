using Kestrun.Config;
using Kestrun.Data;
using static Kestrun.Entity.StateActions;

namespace Kestrun.Entity;

// The states, with the actions that each state runs at its start and at its end.

public sealed class RunState() : EntityState(State.RUN, CancelAttack);
public sealed class AttackState() : EntityState(State.SKILL, CancelMove | BlockWalking, AllowWalking);
public sealed class SprintState() : EntityState(State.SPRINT, CancelAttack | BlockWalking, AllowWalking | CancelReactions);

public sealed class RigidityState() : EntityState(State.RIGIDITY, None, CancelReactions);
public sealed class RigiditySlightState() : EntityState(State.RigiditySlight, None, CancelReactions);
public sealed class FloatState() : EntityState(State.FLOAT, StopActions | BlockWalking, AllowWalking | CancelReactions);
public sealed class FlyState() : EntityState(State.FLY, StopActions | BlockWalking, AllowWalking | CancelReactions);
public sealed class FloorDownState() : EntityState(State.FLOORDOWN, CancelReactions);
public sealed class ClimbupState() : EntityState(State.CLIMBUP, BlockWalking | CancelReactions, AllowWalking);
public sealed class DieState() : EntityState(State.DIE, StopActions);

public sealed class StunState()
    : BuffState(State.STUN, ParamConst.B_STUN, BuffEffectType.Stun, CancelReactions);
/// <summary>The entity is frozen. Walking stays blocked until the entity stands again.</summary>
public sealed class FrozenState()
    : BuffState(State.FROZEN, ParamConst.B_FROZEN, BuffEffectType.Frozen, None);

public sealed class AppearState() : EntityState(State.APPEAR);
public sealed class DisappearState() : EntityState(State.DISAPPEAR);
public sealed class ShowState() : EntityState(State.SHOW, None, CancelShow);

public sealed class CollectState() : EntityState(State.COLLECT);
public sealed class MeditationState() : EntityState(State.MEDITATION, BlockWalking);
public sealed class EmojiState() : EntityState(State.EMOJI, None, CancelEmoji);
public sealed class JumpState() : EntityState(State.JUMP, None, AllowWalking);
public sealed class DanceState() : EntityState(State.DANCEID, BlockWalking);
