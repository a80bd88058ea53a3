using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>
/// Flies in an arc to where the target stood when the path was made. Parameters: the arc's height and gravity.
/// </summary>
public sealed class TargetParabolaPath(Transform transform, JToken? data, Vector3 target)
    : ParabolaPath(PathType.TargetParabola, transform, data, false)
{
    private float mHeight;

    protected override void ReadParameters(JArray parameters)
    {
        mHeight = GetFloat(parameters, 0);
        Gravity = GetFloat(parameters, 1);
    }

    public override void Start()
    {
        base.Start();
        Vector3 way = target - transform.Position;
        float distance = target == Vector3.Zero ? 0 : new Vector2(way.X, way.Z).Length();
        if (target != Vector3.Zero && way != Vector3.Zero)
            transform.Rotation = Angles.Look(way, Vector3.UnitY);
        MoveData = new(0, mHeight, distance);
        InitXYZV0();
    }
}
