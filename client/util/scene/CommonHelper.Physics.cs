using System.Numerics;
using Engine;

namespace Kestrun;

/// <content>Methods that find the ground, and that check for collisions.</content>
public static partial class CommonHelper
{
    private static readonly NavPath mPath = new();

    /// <summary>
    /// Returns the nearest point on which entities can walk, or the position itself if there is none within the
    /// distance.
    /// </summary>
    public static Vector3 GetGroundPosition(Vector3 sourcePos, float maxDistance = 10) =>
        NavMesh.Sample(sourcePos, maxDistance, NavMesh.ALL_AREAS, out NavHit hit) ? hit.Position : sourcePos;

    /// <summary>True if an entity can walk from one position to another. Differences in height are ignored.</summary>
    /// <param name="checkDis">
    /// Used if there is no path at all. The method then looks for the edge of the navigation mesh, first at the target,
    /// and then at points on the line to the source that are this distance apart. 0 to look only at the target.
    /// </param>
    /// <param name="lastPosition">The position that is as close to the target as an entity can walk.</param>
    public static bool CanReach(Vector3 sourcePosition, Vector3 targetPosition, float checkDis, out Vector3 lastPosition)
    {
        bool isPathFound = NavMesh.CalculatePath(sourcePosition, targetPosition, NavMesh.ALL_AREAS, mPath);
        if (!isPathFound)
        {
            lastPosition = FindEdgeNearTarget(sourcePosition, targetPosition, checkDis) ?? sourcePosition;
            return false;
        }
        lastPosition = mPath.Corners[^1];
        bool isComplete = mPath.Status == NavPathStatus.Complete;
        return isComplete && Vectors.AreClose(targetPosition with { Y = lastPosition.Y }, lastPosition);
    }

    private static Vector3? FindEdgeNearTarget(Vector3 sourcePosition, Vector3 targetPosition, float checkDis)
    {
        const int MAX_STEPS = 11;

        if (NavMesh.FindClosestEdge(targetPosition, NavMesh.ALL_AREAS, out NavHit edge))
            return edge.Position;
        if (checkDis <= 0)
            return null;

        Vector3 step = Vectors.NormalizeOrZero(sourcePosition - targetPosition) * checkDis;
        Vector3 position = targetPosition;
        for (int i = 0; i < MAX_STEPS; i++)
        {
            position += step;
            if (NavMesh.FindClosestEdge(position, NavMesh.ALL_AREAS, out edge))
                return edge.Position;
        }
        return null;
    }

    /// <summary>
    /// True if a body that moves by this distance would hit another body. In this case <paramref name="fixPos"/>
    /// becomes the position where the moving body stops or, if <paramref name="isSlide"/> is true, to which it slides
    /// along the other body.
    /// </summary>
    /// <param name="centerCollider">
    /// The collider of the moving body. Only other bodies with a capsule collider can stop it.
    /// </param>
    public static bool IsRaycastOtherCollider(Collider centerCollider, Vector3 direction, float distance,
        ref Vector3 fixPos, bool isSlide = false)
    {
        Bounds bounds = centerCollider.Bounds;
        Vector3 center = bounds.Center;
        Vector3 height = Vector3.UnitY * bounds.Size.Y;
        float radius = centerCollider is CapsuleCollider capsule ? capsule.Radius : 1;
        Vector3 unitDirection = Vectors.NormalizeOrZero(direction);

        // The search area is higher than the body, so bodies that stand a little higher or lower also stop it.
        RayHit[] hits = Physics.CapsuleSweepAll(center - height, center + height, radius, unitDirection, distance);
        int index = Array.FindIndex(hits, h => h.Collider is CapsuleCollider && h.Collider != centerCollider);
        if (index < 0)
            return false;

        Vector3 result = isSlide
            ? GetSlidePosition((CapsuleCollider)hits[index].Collider, center + unitDirection * distance, radius)
            : GetStopPosition(hits[index].Point, center, radius, distance);
        fixPos = centerCollider.Transform.Position + (result - center);
        return true;
    }

    /// <summary>
    /// Returns the end of the movement. If it is inside the other body, it is moved to the edge of that body.
    /// </summary>
    private static Vector3 GetSlidePosition(CapsuleCollider other, Vector3 target, float radius)
    {
        Vector3 offset = target - other.Bounds.Center;
        float overlap = radius + other.Radius - offset.Length();
        return overlap > 0 ? target + Vectors.NormalizeOrZero(offset) * overlap : target;
    }

    /// <summary>
    /// Returns the position where the moving body touches the contact point. If the contact point is too far away, the
    /// result is the current position of the moving body.
    /// </summary>
    private static Vector3 GetStopPosition(Vector3 contact, Vector3 center, float radius, float moveDistance)
    {
        // If the bodies overlap from the beginning, there is no contact point, and its position is zero.
        if (contact == Vector3.Zero)
            return center;
        Vector3 fromContact = center - contact with { Y = center.Y };
        float contactDistance = fromContact.Length();
        // If the body would reach the contact point, place it so that it just touches this point.
        bool isReached = contactDistance < radius + moveDistance;
        return isReached ? center + Vectors.NormalizeOrZero(fromContact) * (radius - contactDistance) : center;
    }
}
