using System.Numerics;
using Engine;

namespace Kestrun;

/// <summary>
/// Finds the walls, hills and trees that hide a position from the camera. Obstacles that are transparent at the moment
/// hide nothing.
/// </summary>
internal static class LineOfSight
{
    private static readonly List<RayHit> mHits = [];

    private static int WallLayers => Layers.Mask("Default", "ModelNormal", "GroundNormal");

    public static bool IsBlocked(Vector3 eye, Vector3 position) => GetVisibleFraction(eye, position) < 1;

    /// <summary>
    /// Returns the first point on the line to a position that is on something solid. If nothing hides the position,
    /// this is the position itself.
    /// </summary>
    public static Vector3 FindVisiblePoint(Vector3 eye, Vector3 position) =>
        Vector3.Lerp(eye, position, GetVisibleFraction(eye, position));

    /// <summary>Returns which fraction of the line from the eye to a position nothing blocks, from 0 to 1.</summary>
    private static float GetVisibleFraction(Vector3 eye, Vector3 position)
    {
        float distance = Vector3.Distance(eye, position);
        if (distance == 0)
            return 1;
        Physics.RaycastAll(new Ray(eye, (position - eye) / distance), mHits, distance, WallLayers);
        float visibleFraction = 1;
        foreach (RayHit hit in mHits)
            if (!SceneMgr.IsTransparent(hit.Collider))
                visibleFraction = Math.Min(visibleFraction, GetFractionBeforeHit(hit, eye, position, distance));
        mHits.Clear();
        return visibleFraction;
    }

    /// <summary>
    /// Returns which fraction of the line is in front of the mesh of a hit object; 1 if the line misses the mesh. The
    /// collider itself may be a simple box. The box of a tree, for example, is as wide as the branches, but an entity
    /// below them is visible next to the trunk.
    /// </summary>
    private static float GetFractionBeforeHit(in RayHit hit, Vector3 eye, Vector3 position, float distance)
    {
        Collider wall = hit.Collider;
        MeshRenderer? renderer = wall.SceneObject.GetComponent<MeshRenderer>();
        if (wall is MeshCollider || renderer == null || renderer.Mesh == null)
            return hit.Distance / distance;
        Matrix4x4 inverse = wall.Transform.WorldToLocal;
        return renderer.Mesh.GetVisibleShareOfLine(Vector3.Transform(eye, inverse), Vector3.Transform(position, inverse));
    }
}
