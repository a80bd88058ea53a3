namespace Kestrun.Config;

/// <summary>
/// A camera flight along a curve. Each point of the curve has one element in each of the lists from pos to
/// controlPointType.
/// </summary>
public sealed class CameraPathData : BaseBlockData
{
    public int targetType;
    public int roleTargetIndex;
    [Numbers(3)]
    public float[]? targetPos;
    [Numbers(3)]
    public float[]? offsetPos;
    [Numbers(3)]
    public float[][]? pos;
    [Numbers(3)]
    public float[][]? rot;
    [Numbers(3)]
    public float[][]? controlPoint1;
    [Numbers(3)]
    public float[][]? controlPoint2;
    public int[]? controlPointType;

    /// <summary>
    /// Creates a straight flight of one second, with a point every three metres. It has at least two points.
    /// </summary>
    public static CameraPathData New(int pointCount)
    {
        // The points are in a straight line, 3 metres apart. Each has control points 1 metre before and behind it.
        const int SPACING = 3;
        int count = Math.Max(pointCount, 2);
        return new CameraPathData
        {
            duration = 1,
            targetPos = [0, 0, 0],
            offsetPos = [0, 0, 0],
            pos = CreatePoints(offset: 0),
            rot = [.. Enumerable.Range(0, count).Select(_ => new float[3])],
            controlPoint1 = CreatePoints(offset: -1),
            controlPoint2 = CreatePoints(offset: 1),
            controlPointType = new int[count],
        };

        float[][] CreatePoints(int offset) =>
            [.. Enumerable.Range(0, count).Select(k => new float[] { SPACING * k + offset, 0, 0 })];
    }
}
