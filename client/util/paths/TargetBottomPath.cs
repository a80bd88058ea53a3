using System.Numerics;
using Engine;
using Newtonsoft.Json.Linq;

namespace Kestrun;

/// <summary>A path that places the object on the ground under its target and ends immediately.</summary>
public sealed class TargetBottomPath(Transform transform, JToken? data, Vector3 target)
    : TargetPath(PathType.TargetBottom, transform, data, target)
{
    public override void Start()
    {
        base.Start();
        transform.Position = CommonHelper.GetGroundPosition(Target);
        Stop();
    }
}
