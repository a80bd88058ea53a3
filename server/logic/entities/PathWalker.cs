using System.Numerics;
using Engine;

namespace Kestrun.Server;

/// <summary>
/// Moves an entity that the server controls along a path. The server sends the path in sections, and clients move the
/// entity along each section by themselves. If the server sent the whole path at once, clients that see the entity only
/// later would show it far from its real position.
/// </summary>
internal sealed class PathWalker(WorldEntity entity)
{
    /// <summary>The entity gets a new path when its target has moved by more than this many metres.</summary>
    private const float TARGET_TOLERANCE = 0.7f;
    /// <summary>The length of a section of the path in seconds.</summary>
    private const float SECTION_TIME = 1;
    /// <summary>The next section is sent when clients know less than this many seconds of the path ahead.</summary>
    private const float MIN_TIME_AHEAD = 0.4f;
    /// <summary>A shorter distance than this, in metres, doesn't count as movement.</summary>
    private const float MIN_DISTANCE = 0.01f;

    private readonly NavPath mPath = new();
    /// <summary>
    /// The index of the next corner of the path. If the path has no such corner, the entity has arrived.
    /// </summary>
    private int mNextCorner;
    private Vector3 mTarget;
    /// <summary>How many metres of the path ahead were already sent to clients.</summary>
    private float mSentDistance;

    public bool IsWalking => mNextCorner < mPath.Corners.Count;

    /// <summary>
    /// The entity's current speed in metres per second. After the entity has stopped, its last speed.
    /// </summary>
    public float Speed { get; private set; }

    /// <summary>Lets the entity walk to a position, or as near to the position as possible.</summary>
    public void WalkTo(Vector3 target, float speed)
    {
        if (entity.Place is not { } place)
            return;
        // The entity is already there, or it can't walk at the moment.
        if (entity.GetHorizontalDistance(target) < MIN_DISTANCE || speed <= 0)
        {
            Stop();
            return;
        }
        if (IsWalking && speed == Speed && Vector3.Distance(target, mTarget) < TARGET_TOLERANCE)
            return;

        bool wasWalking = IsWalking;
        mTarget = target;
        Speed = speed;
        place.Ground.FindPath(entity.Position, target, mPath);
        // Corner 0 is the entity's position.
        mNextCorner = 1;
        // The entity can't get any nearer to its target.
        if (mPath.Corners is [.., var end] && Vector3.Distance(end, entity.Position) < MIN_DISTANCE)
            mPath.Corners.Clear();

        // IsWalking now depends on the new path.
        bool hasNewPath = IsWalking;
        entity.PathEnd = hasNewPath ? mPath.Corners[^1] : null;
        if (hasNewPath)
            SendNextPathSection();
        else if (wasWalking)
            entity.SendPosition(speed);
    }

    public void Stop()
    {
        if (!IsWalking)
            return;
        mPath.Corners.Clear();
        entity.PathEnd = null;
        entity.SendPosition(Speed);
    }

    public void Step(float seconds)
    {
        if (!IsWalking)
            return;
        // The metres that the entity still has to walk in this step.
        float remaining = Speed * seconds;
        // Clients now know this much less of the path ahead.
        mSentDistance -= remaining;
        while (remaining > 0 && IsWalking)
        {
            Vector3 corner = mPath.Corners[mNextCorner];
            float distance = entity.GetHorizontalDistance(corner);
            entity.TurnTo(corner);
            if (distance > remaining)
            {
                Vector3 next = Vector3.Lerp(entity.Position, corner, remaining / distance);
                entity.Position = entity.Place!.Ground.FindNearest(next);
                break;
            }
            remaining -= distance;
            entity.Position = corner;
            mNextCorner++;
        }
        if (!IsWalking)
            entity.PathEnd = null;
        else if (mSentDistance < MIN_TIME_AHEAD * Speed)
            SendNextPathSection();
    }

    private void SendNextPathSection()
    {
        // Follow the path from corner to corner, until the section is long enough.
        Vector3 position = entity.Position;
        Vector3 direction = entity.Forward;
        mSentDistance = 0;
        for (int i = mNextCorner; i < mPath.Corners.Count; i++)
        {
            Vector3 corner = mPath.Corners[i];
            Vector3 offset = (corner - position) with { Y = 0 };
            float length = offset.Length();
            float remaining = SECTION_TIME * Speed - mSentDistance;
            if (length > 0)
                direction = offset;
            if (length > remaining)
            {
                mSentDistance += remaining;
                entity.SendMovement(Vector3.Lerp(position, corner, remaining / length), Speed);
                return;
            }
            mSentDistance += length;
            position = corner;
        }
        // This section ends at the target. Clients let the entity stop there, so nothing has to be sent when it
        // arrives.
        mSentDistance = float.PositiveInfinity;
        entity.SendMovement(position, Speed, Vector3.Normalize(direction));
    }
}
