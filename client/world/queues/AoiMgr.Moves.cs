using System.Numerics;
using Engine;

namespace Kestrun.Data;

/// <content>
/// Moves entities as the server says. An entity walks to its target by itself. If it is too far from its position on
/// the server, it is moved there at once.
/// </content>
public sealed partial class AoiMgr
{
    /// <summary>
    /// An entity with this speed in metres per second may be <see cref="MAX_ALLOW_POSI_DIVIATION"/> metres away from
    /// its position on the server. For other speeds, the allowed distance is in proportion to the speed.
    /// </summary>
    private const float STANDARD_SPEED = 5;
    private const float MAX_ALLOW_POSI_DIVIATION = 4;

    /// <summary>
    /// While a skill moves an entity, it may be this many metres away from its position on the server. If every small
    /// difference were corrected, the entity would stutter.
    /// </summary>
    private const float MAX_SKILL_DEVIATION = 0.8f;

    /// <summary>
    /// Entities walk this many seconds past the server's target, so that they don't stop before the next event comes.
    /// </summary>
    private const float LOOKAHEAD_TIME = 0.1f;
    /// <summary>
    /// A running entity may receive its stop up to this many seconds too late. Players send their movement 0.2 seconds
    /// in advance, and entities also walk past their target.
    /// </summary>
    private const float OVERSHOOT_TIME = 0.2f + LOOKAHEAD_TIME;

    /// <summary>An entity that is more than this many metres behind its server position speeds up.</summary>
    private const float MAX_LAG = 0.2f;
    /// <summary>The speed factor of an entity that is behind its position on the server.</summary>
    private const float CATCH_UP_FACTOR = 1.15f;

    /// <summary>
    /// The last speed as a boxed number. Most entities have the same speed, and this avoids a new object for each of
    /// them.
    /// </summary>
    private object mSpeed = 0f;

    private void MoveEntity(SpObject record, EntityData data)
    {
        Vector3 serverPosition = ProtoHelper.ToVector3(record, "curx", "cury", "curz");
        Vector3 target = ProtoHelper.ToVector3(record, "tarx", "tary", "tarz");
        float speed = ProtoHelper.ToFloat(record.GetRequired(PropDefine.speed));
        bool isSkilling = record["isSkilling"]?.AsInt() == 1;
        Vector3? forward = ReadForward(record);

        if (mScene.GetObjectById<ISceneEntity>(data.id) is not { } entity)
        {
            SetStartPosition(data.coreData, forward is null ? serverPosition : target, forward);
            return;
        }
        PropData props = data.propertyData;
        if (MathHelper.Vector3EqualNoY(entity.position, target))
        {
            if (!mScene.IsHero(data.id))
                props.SetProp(PropDefine.speed, 0);
            // The entity is at its target, but may be about to walk on. Its goal brings it back.
            entity.SetGoal(target, forward ?? data.coreData.forward);
            return;
        }
        if (entity.TryMoveUnseen(serverPosition, target, speed, forward))
        {
            SetSpeed(data, speed);
            return;
        }
        float speedFactor = IsBehind(entity.position, serverPosition, target) ? CATCH_UP_FACTOR : 1;
        entity.SetSpeedFactor(speedFactor);
        // The server sends a speed of 0 for an entity that was stunned while walking. Here the entity may still have to
        // walk a short distance, so it keeps its own speed.
        if (forward is not null && speed == 0)
            speed = props.GetFloatProp(PropDefine.speed, true);
        // Some servers don't send the direction that an entity faces when it stops.
        if (forward is null && !isSkilling && MathHelper.Vector3EqualNoY(serverPosition, target))
        {
            if (entity.HasPassed(target) &&
                Vector3.Distance(entity.position with { Y = target.Y }, target) <= speed * OVERSHOOT_TIME)
            {
                // The entity has run slightly too far, because the stop came late. It stays here, because turning
                // around for such a short distance would look odd.
                entity.Stay();
                return;
            }
            forward = target - entity.position;
        }
        if (forward is { } direction)
        {
            SetSpeed(data, speed);
            if (IsTooFar(entity.position, serverPosition, speed))
                entity.position = serverPosition;
            entity.SetGoal(target, direction);
            return;
        }
        if (!MathHelper.Vector3EqualNoY(serverPosition, target))
            target += Vector3.Normalize(target - serverPosition) * speed * LOOKAHEAD_TIME;
        SetSpeed(data, speed);
        if (isSkilling)
        {
            if (Vector3.Distance(entity.position with { Y = serverPosition.Y }, serverPosition) > MAX_SKILL_DEVIATION)
                entity.position = serverPosition;
            data.moveHandler.SetTaget(target, speed * speedFactor);
            return;
        }
        if (IsTooFar(entity.position, serverPosition, speed))
            entity.position = serverPosition;
        entity.MoveToPoint(target, true, false);
    }

    /// <summary>Returns whether the entity is behind its position on the server, on its way to the target.</summary>
    private static bool IsBehind(Vector3 position, Vector3 serverPosition, Vector3 target) =>
        Vector3.Dot(serverPosition - position, Vectors.NormalizeOrZero((target - position) with { Y = 0 })) > MAX_LAG;

    /// <summary>
    /// Sets the position and direction with which an entity will appear. The entity itself doesn't exist yet.
    /// </summary>
    private static void SetStartPosition(BaseCoreData core, Vector3 place, Vector3? forward)
    {
        core.position = place;
        if (forward is { } direction)
            core.FaceDirection(direction);
    }

    /// <summary>
    /// Sets an entity's speed. The hero keeps its speed when it stops, because the player moves it and may walk on.
    /// </summary>
    private void SetSpeed(EntityData data, float speed)
    {
        if (speed <= 0 && mScene.IsHero(data.id))
            return;
        PropData props = data.propertyData;
        props.ClearVar(PropDefine.speed);
        if ((float)mSpeed != speed)
            mSpeed = speed;
        props.SetProp(PropDefine.speed, mSpeed);
    }

    /// <summary>
    /// Returns whether an entity is too far from its position on the server. Ignores the height, which depends on the
    /// ground.
    /// </summary>
    private static bool IsTooFar(Vector3 position, Vector3 serverPosition, float speed)
    {
        float allowed = speed < 0 ? MAX_ALLOW_POSI_DIVIATION : MAX_ALLOW_POSI_DIVIATION * speed / STANDARD_SPEED;
        return Vector3.Distance(position with { Y = serverPosition.Y }, serverPosition) > allowed;
    }

    private void TransmitPosition(SpObject record, EntityData data)
    {
        Vector3 place = ReadPosition(record);
        if (mScene.GetObjectById<ISceneEntity>(data.id) is not { } entity)
            return;
        entity.position = place;
        if (!mScene.IsHero(data.id))
            return;
        mScene.GetHeroData()?.UnlockMovement();
        place = entity.position;
        mScene.SendEvent(MgrEvent.OnHeroTransmited, place.X, place.Y, place.Z);
    }
}
