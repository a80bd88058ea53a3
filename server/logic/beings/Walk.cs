using System.Numerics;
using Engine;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Server;

/// <summary>
/// The way of somebody whom the server leads. Clients let him walk by themselves, so they only hear of each turn.
/// </summary>
internal sealed class Walk(Being walker)
{
    /// <summary>Whoever is followed may move by so much before it is another way.</summary>
    private const float SAME_WAY = 0.7f;

    private readonly NavPath mPath = new();
    /// <summary>The corner that he goes to; behind the last one he has arrived.</summary>
    private int mNext;
    private Vector3 mTarget;
    private float mSpeed;

    public bool IsGoing => mNext < mPath.Corners.Count;

    /// <summary>Goes there, or as near as one can.</summary>
    public void To(Vector3 target, float speed)
    {
        if (walker.Place is not { } place || IsGoing && speed == mSpeed && Vector3.Distance(target, mTarget) < SAME_WAY)
            return;
        mTarget = target;
        mSpeed = speed;
        place.Ground.FindPath(walker.Position, target, mPath);
        mNext = 1;
        walker.Aim = IsGoing ? mPath.Corners[^1] : null;
        if (IsGoing)
            Tell(mPath.Corners[mNext]);
    }

    public void Stop()
    {
        if (!IsGoing)
            return;
        mPath.Corners.Clear();
        walker.Aim = null;
        Tell(walker.Position);
    }

    public void Step(float seconds)
    {
        for (float left = mSpeed * seconds; left > 0 && IsGoing;)
        {
            Vector3 corner = mPath.Corners[mNext];
            float distance = walker.DistanceTo(corner);
            walker.Face(corner);
            if (distance > left)
            {
                walker.Position = walker.Place!.Ground.FindNearest(Vector3.Lerp(walker.Position, corner, left / distance));
                return;
            }
            left -= distance;
            walker.Position = corner;
            if (++mNext < mPath.Corners.Count)
                Tell(mPath.Corners[mNext]);
            else
            {
                walker.Aim = null;
                Tell(corner);
            }
        }
    }

    private void Tell(Vector3 target) => walker.Place?.Tell(walker, AOIType.EntityMove, record =>
    {
        record.InsertVector("cur", walker.Position);
        record.InsertVector("tar", target);
        record.Insert("speed", Hundredths.From(mSpeed));
        record.Insert("isSkilling", 0);
    });
}
