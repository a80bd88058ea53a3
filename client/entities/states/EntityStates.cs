using Kestrun.Config;
using Kestrun.Data;
using static Kestrun.Entity.StateActs;

namespace Kestrun.Entity;

// Each state with what it does first, and what it does last.

public sealed class RunState() : EntityState(State.RUN, EndAttack);
public sealed class AttackState() : EntityState(State.SKILL, EndMove | Hold, Release);
public sealed class SprintState() : EntityState(State.SPRINT, EndAttack | Hold, Release | ForgetBlows);

public sealed class RigidityState() : EntityState(State.RIGIDITY, None, ForgetBlows);
public sealed class RigiditySlightState() : EntityState(State.RigiditySlight, None, ForgetBlows);
public sealed class FloatState() : EntityState(State.FLOAT, Halt | Hold, Release | ForgetBlows);
public sealed class FlyState() : EntityState(State.FLY, Halt | Hold, Release | ForgetBlows);
public sealed class FloorDownState() : EntityState(State.FLOORDOWN, ForgetBlows);
public sealed class ClimbupState() : EntityState(State.CLIMBUP, Hold | ForgetBlows, Release);
public sealed class DieState() : EntityState(State.DIE, Halt);

public sealed class StunState()
    : BuffState(State.STUN, ParamConst.B_STUN, BuffEffectType.Stun, ForgetBlows);
/// <summary>The lock stays until the entity stands.</summary>
public sealed class FrozenState()
    : BuffState(State.FROZEN, ParamConst.B_FROZEN, BuffEffectType.Frozen, None);

public sealed class AppearState() : EntityState(State.APPEAR);
public sealed class DisappearState() : EntityState(State.DISAPPEAR);
public sealed class ShowState() : EntityState(State.SHOW, None, EndShow);

public sealed class CollectState() : EntityState(State.COLLECT);
public sealed class MeditationState() : EntityState(State.MEDITATION, Hold);
public sealed class EmojiState() : EntityState(State.EMOJI, None, EndEmoji);
public sealed class JumpState() : EntityState(State.JUMP, None, Release);
public sealed class DanceState() : EntityState(State.DANCEID, Hold);
