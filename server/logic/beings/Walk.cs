using System.Numerics;
using Engine;

namespace Kestrun.Server;

/// <summary>
/// The way of somebody whom the server leads. Clients let him walk by themselves, and find the same way on the same ground. They
/// hear of it in pieces, so that nobody who looks only now sees him far away from where he is.
/// </summary>
internal sealed class Walk(Being walker)
{
    /// <summary>Whoever is followed may move by so much before it is another way.</summary>
    private const float SAME_WAY = 0.7f;
    /// <summary>Seconds that a piece takes, and how many of them are left when the next one is told.</summary>
    private const float PIECE = 1;
    private const float AHEAD = 0.4f;
    /// <summary>Metres that nobody sees, and by which nobody sets out.</summary>
    private const float HERE = 0.01f;

    private readonly NavPath mPath = new();
    /// <summary>The corner that he goes to; behind the last one he has arrived.</summary>
    private int mNext;
    private Vector3 mTarget;
    /// <summary>Metres of the way before him that have been told.</summary>
    private float mTold;

    public bool IsGoing => mNext < mPath.Corners.Count;

    /// <summary>Metres a second at which he goes, or went last.</summary>
    public float Speed { get; private set; }

    /// <summary>Goes there, or as near as one can.</summary>
    public void To(Vector3 target, float speed)
    {
        if (walker.Place is not { } place)
            return;
        // Somebody may have stepped before him, or something holds him.
        if (walker.DistanceTo(target) < HERE || speed <= 0)
        {
            Stop();
            return;
        }
        if (IsGoing && speed == Speed && Vector3.Distance(target, mTarget) < SAME_WAY)
            return;
        bool wasGoing = IsGoing;
        mTarget = target;
        Speed = speed;
        place.Ground.FindPath(walker.Position, target, mPath);
        mNext = 1;
        if (mPath.Corners is [.., var end] && Vector3.Distance(end, walker.Position) < HERE)
            mPath.Corners.Clear();
        walker.Aim = IsGoing ? mPath.Corners[^1] : null;
        if (IsGoing)
            TellPiece();
        else if (wasGoing)
            walker.TellRest(speed);
    }

    public void Stop()
    {
        if (!IsGoing)
            return;
        mPath.Corners.Clear();
        walker.Aim = null;
        walker.TellRest(Speed);
    }

    public void Step(float seconds)
    {
        if (!IsGoing)
            return;
        float left = Speed * seconds;
        mTold -= left;
        while (left > 0 && IsGoing)
        {
            Vector3 corner = mPath.Corners[mNext];
            float distance = walker.DistanceTo(corner);
            walker.Face(corner);
            if (distance > left)
            {
                walker.Position = walker.Place!.Ground.FindNearest(Vector3.Lerp(walker.Position, corner, left / distance));
                break;
            }
            left -= distance;
            walker.Position = corner;
            mNext++;
        }
        if (!IsGoing)
            walker.Aim = null;
        else if (mTold < AHEAD * Speed)
            TellPiece();
    }

    private void TellPiece()
    {
        Vector3 end = walker.Position, way = walker.Forward;
        mTold = 0;
        for (int i = mNext; i < mPath.Corners.Count; i++)
        {
            Vector3 corner = mPath.Corners[i], step = (corner - end) with { Y = 0 };
            float length = step.Length(), rest = PIECE * Speed - mTold;
            way = length > 0 ? step : way;
            if (length > rest)
            {
                mTold += rest;
                walker.TellWay(Vector3.Lerp(end, corner, rest / length), Speed);
                return;
            }
            mTold += length;
            end = corner;
        }
        // He will stand there, which nobody has to hear then.
        mTold = float.PositiveInfinity;
        walker.TellWay(end, Speed, Vector3.Normalize(way));
    }
}
