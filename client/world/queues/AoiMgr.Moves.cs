using System.Numerics;
using Engine;

namespace Kestrun.Data;

/// <content>Where the server has the entities. Each walks there by itself, and is put right when too far off.</content>
public sealed partial class AoiMgr
{
    /// <summary>Metres a second at which an entity may be <see cref="MAX_ALLOW_POSI_DIVIATION"/> off.</summary>
    private const float STANDARD_SPEED = 5;
    private const float MAX_ALLOW_POSI_DIVIATION = 4;

    /// <summary>Metres by which somebody whom a skill leads may be off. Put right in each piece of his way, he would stumble.</summary>
    private const float MAX_SKILL_DEVIATION = 0.8f;

    /// <summary>Seconds by which the target of a walk lies ahead, until the next event is here.</summary>
    private const float AHEAD = 0.1f;
    /// <summary>Seconds of its way by which an entity can come too far: players tell of theirs 0.2 seconds before.</summary>
    private const float LATE = 0.2f + AHEAD;

    /// <summary>Metres by which somebody may walk behind, and by how much he is faster until he has caught up.</summary>
    private const float BEHIND = 0.2f;
    private const float HASTE = 1.15f;

    /// <summary>The speed told last, as properties hold it: most walk equally fast.</summary>
    private object mSpeed = 0f;

    private void MoveEntity(SpObject record, EntityData data)
    {
        Vector3 current = ProtoHelper.ToVector3(record, "curx", "cury", "curz");
        Vector3 target = ProtoHelper.ToVector3(record, "tarx", "tary", "tarz");
        float speed = ProtoHelper.ToFloat(record.Need(PropDefine.speed));
        bool isSkilling = record["isSkilling"]?.AsInt() == 1;
        Vector3? forward = ReadForward(record);

        if (mScene.GetObjectById<ISceneEntity>(data.id) is not { } entity)
        {
            Await(data.coreData, forward is null ? current : target, forward);
            return;
        }
        PropData props = data.propertyData;
        if (MathHelper.Vector3EqualNoY(entity.position, target))
        {
            if (!mScene.IsHero(data.id))
                props.SetProp(PropDefine.speed, 0);
            // It may have begun to go on.
            entity.StandAt(target, forward ?? data.coreData.forward);
            return;
        }
        if (entity.TryPass(current, target, speed, forward))
        {
            SetSpeed(data, speed);
            return;
        }
        float haste = IsBehind(entity.position, current, target) ? HASTE : 1;
        entity.Hurry(haste);
        // Who is stunned on his way has no speed by now, and others still see him half a step behind.
        if (forward is not null && speed == 0)
            speed = props.GetFloatProp(PropDefine.speed, true);
        // Not every server tells where he looks then.
        if (forward is null && !isSkilling && MathHelper.Vector3EqualNoY(current, target))
        {
            if (entity.HasPassed(target) && Vector3.Distance(entity.position with { Y = target.Y }, target) <= speed * LATE)
            {
                // He has heard of it a moment too late, and nobody turns round for the last half step.
                entity.Stay();
                return;
            }
            forward = target - entity.position;
        }
        if (forward is { } direction)
        {
            SetSpeed(data, speed);
            if (IsTooFar(entity.position, current, speed))
                entity.position = current;
            entity.StandAt(target, direction);
            return;
        }
        if (!MathHelper.Vector3EqualNoY(current, target))
            target += Vector3.Normalize(target - current) * speed * AHEAD;
        SetSpeed(data, speed);
        if (isSkilling)
        {
            if (Vector3.Distance(entity.position with { Y = current.Y }, current) > MAX_SKILL_DEVIATION)
                entity.position = current;
            data.moveHandler.SetTaget(target, speed * haste);
            return;
        }
        if (IsTooFar(entity.position, current, speed))
            entity.position = current;
        entity.MoveToPoint(target, true, false);
    }

    /// <summary>It goes there, and isn't where the server has it yet.</summary>
    private static bool IsBehind(Vector3 position, Vector3 current, Vector3 target) =>
        Vector3.Dot(current - position, Vectors.Unit((target - position) with { Y = 0 })) > BEHIND;

    /// <summary>It doesn't stand yet.</summary>
    private static void Await(BaseCoreData core, Vector3 place, Vector3? forward)
    {
        core.position = place;
        if (forward is { } direction)
            core.Face(direction);
    }

    /// <summary>The hero goes by himself: where he was to stand still he can walk on.</summary>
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

    /// <summary>Height doesn't count: the ground decides it.</summary>
    private static bool IsTooFar(Vector3 position, Vector3 current, float speed)
    {
        float allowed = speed < 0 ? MAX_ALLOW_POSI_DIVIATION : MAX_ALLOW_POSI_DIVIATION * speed / STANDARD_SPEED;
        return Vector3.Distance(position with { Y = current.Y }, current) > allowed;
    }

    private void TransmitPosition(SpObject record, EntityData data)
    {
        Vector3 place = ToPosition(record);
        if (mScene.GetObjectById<ISceneEntity>(data.id) is not { } entity)
            return;
        entity.position = place;
        if (!mScene.IsHero(data.id))
            return;
        mScene.GetHeroData()?.Unlock();
        place = entity.position;
        mScene.SendEvent(MgrEvent.OnHeroTransmited, place.X, place.Y, place.Z);
    }
}
