using System.Numerics;
using Engine;

namespace Kestrun;

/// <content>Ground and other bodies.</content>
public static partial class CommonHelper
{
    /// <summary>The nearest point to walk on; the position itself when there is none near.</summary>
    public static Vector3 GetGroundPosition(Vector3 sourcePos, float maxDistance = 10) =>
        NavMesh.Sample(sourcePos, maxDistance, NavMesh.ALL_AREAS, out NavHit hit) ? hit.Position : sourcePos;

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
