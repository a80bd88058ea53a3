using System.Numerics;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Server;

/// <summary>
/// The way of somebody whom the server leads. Clients let him walk by themselves, so they only hear when it changes.
/// </summary>
internal sealed class Walk(Being walker)
{
    /// <summary>Whoever is followed may move by so much before it is another way.</summary>
    private const float SAME_WAY = 0.7f;

    private Vector3? mTarget;
    private Vector3 mTold;
    private float mSpeed;

    public bool IsGoing => mTarget is not null;

    public void To(Vector3 target, float speed)
    {
        bool isSame = IsGoing && speed == mSpeed && Vector3.Distance(target, mTold) < SAME_WAY;
        mTarget = target;
        mSpeed = speed;
        if (!isSame)
            Tell(target);
    }

    public void Stop()
    {
        if (!IsGoing)
            return;
        mTarget = null;
        Tell(walker.Position);
    }

    public void Step(float seconds)
    {
        if (mTarget is not { } target)
            return;
        walker.Face(target);
        Vector3 way = target - walker.Position;
        float left = way.Length(), step = mSpeed * seconds;
        if (left > step)
        {
            walker.Position += way * (step / left);
            return;
        }
        walker.Position = target;
        Stop();
    }

    private void Tell(Vector3 target)
    {
        mTold = target;
        walker.Place?.Tell(walker, AOIType.EntityMove, record =>
        {
            record.InsertVector("cur", walker.Position);
            record.InsertVector("tar", target);
            record.Insert("speed", Hundredths.From(mSpeed));
            record.Insert("isSkilling", 0);
        });
    }
}
