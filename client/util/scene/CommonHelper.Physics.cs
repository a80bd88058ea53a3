using System.Numerics;
using Engine;

namespace Kestrun;

/// <content>Ground and other bodies.</content>
public static partial class CommonHelper
{
    private static readonly NavPath mWay = new();

    /// <summary>The nearest point to walk on; the position itself when there is none near.</summary>
    public static Vector3 GetGroundPosition(Vector3 sourcePos, float maxDistance = 10) =>
        NavMesh.Sample(sourcePos, maxDistance, NavMesh.ALL_AREAS, out NavHit hit) ? hit.Position : sourcePos;

    /// <summary>Whether the way to a point is free. Heights don't count.</summary>
    /// <param name="checkDis">
    /// Without any path the ground is looked for nearer and nearer to the source, by this much each time; 0 for not at all.
    /// </param>
    /// <param name="lastPosition">How far one gets.</param>
    public static bool CanReach(Vector3 sourcePosition, Vector3 targetPosition, float checkDis, out Vector3 lastPosition)
    {
        const int MAX_STEPS = 11;
        bool isComplete = NavMesh.CalculatePath(sourcePosition, targetPosition, NavMesh.ALL_AREAS, mWay) &&
            mWay.Status == NavPathStatus.Complete;
        if (mWay.Corners.Count > 0)
            lastPosition = mWay.Corners[^1];
        else
        {
            bool isFound = NavMesh.ClosestEdge(targetPosition, NavMesh.ALL_AREAS, out NavHit edge);
            Vector3 step = Vectors.Unit(sourcePosition - targetPosition) * checkDis;
            for (int i = 0; !isFound && checkDis > 0 && i < MAX_STEPS; i++)
            {
                targetPosition += step;
                isFound = NavMesh.ClosestEdge(targetPosition, NavMesh.ALL_AREAS, out edge);
            }
            lastPosition = isFound ? edge.Position : sourcePosition;
        }
        return isComplete && Vectors.AreSame(targetPosition with { Y = lastPosition.Y }, lastPosition);
    }

    /// <summary>
    /// Whether a body that moves so far would run into another one. If so, it gets the place where it comes to stand,
    /// or to which it slides along the other.
    /// </summary>
    /// <param name="centerCollider">The moving body. Only capsules are in its way.</param>
    public static bool IsRaycastOtherCollider(Collider centerCollider, Vector3 direction, float distance,
        ref Vector3 fixPos, bool isSlide = false)
    {
        Bounds bounds = centerCollider.Bounds;
        Vector3 center = bounds.Center;
        Vector3 height = Vector3.UnitY * bounds.Size.Y;
        float radius = centerCollider is CapsuleCollider capsule ? capsule.Radius : 1;
        Vector3 way = Vectors.Unit(direction);

        RayHit[] hits = Physics.CapsuleSweepAll(center - height, center + height, radius, way, distance);
        int index = Array.FindIndex(hits, h => h.Collider is CapsuleCollider && h.Collider != centerCollider);
        if (index < 0)
            return false;

        Vector3 result = isSlide
            ? SlideAlong((CapsuleCollider)hits[index].Collider, center + way * distance, radius)
            : StopBefore(hits[index].Point, center, radius, distance);
        fixPos = centerCollider.Transform.Position + (result - center);
        return true;
    }

    /// <summary>The end of the move, pushed out of the other body.</summary>
    private static Vector3 SlideAlong(CapsuleCollider other, Vector3 target, float radius)
    {
        Vector3 apart = target - other.Bounds.Center;
        float overlap = radius + other.Radius - apart.Length();
        return overlap > 0 ? target + Vectors.Unit(apart) * overlap : target;
    }

    /// <summary>
    /// The place at the body's radius before the contact; where it is when the contact is out of reach.
    /// </summary>
    private static Vector3 StopBefore(Vector3 contact, Vector3 center, float radius, float distance)
    {
        // Bodies that overlap from the start have no point of contact, which reads as zero.
        if (contact == Vector3.Zero)
            return center;
        Vector3 apart = center - contact with { Y = center.Y };
        float reach = apart.Length();
        return reach < radius + distance ? center + Vectors.Unit(apart) * (radius - reach) : center;
    }
}
