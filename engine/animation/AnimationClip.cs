namespace Engine;

/// <summary>Curves over time, bound by path below the object that plays them.</summary>
public sealed class AnimationClip : EngineObject
{
    private readonly float[] mTimes;
    private readonly Vector4[] mValues;

    internal AnimationClip(string name, WrapMode wrap, IReadOnlyList<Curve> curves)
    {
        Name = name;
        Wrap = wrap;
        Tracks = new Track[curves.Count];
        mTimes = [.. curves.SelectMany(curve => curve.Times)];
        mValues = [.. curves.SelectMany(ValuesOf)];
        int first = 0;
        for (int i = 0; i < Tracks.Length; i++)
        {
            Tracks[i] = new(curves[i].Path, curves[i].Kind, first, first + curves[i].Times.Length - 1);
            first = Tracks[i].Last + 1;
        }
        Length = mTimes.Length == 0 ? 0 : mTimes.Max();
    }

    public float Length { get; }
    public WrapMode Wrap { get; set; }

    internal Track[] Tracks { get; }

    /// <summary>Poses the tree below an object as the clip has it at a time, as far as its nodes are there.</summary>
    public void Sample(SceneObject root, float time)
    {
        string path = "";
        Transform? node = root.Transform;
        foreach (ref readonly Track track in Tracks.AsSpan())
        {
            if (track.Path != path)
                node = root.Transform.Find(path = track.Path);
            int key = track.First;
            if (node is not null)
                if (Apply(node, track.Kind, Evaluate(track, time, ref key)))
                    node.MarkMoved();
        }
    }

    /// <summary>A track's value at a time, which isn't normalised where it is a rotation.</summary>
    /// <param name="key">Where to begin to look; becomes the key before that time, for the next call.</param>
    internal Vector4 Evaluate(in Track track, float time, ref int key)
    {
        float[] times = mTimes;
        if (key < track.First || key > track.Last || times[key] > time)
            key = track.First;
        while (key < track.Last && times[key + 1] <= time)
            key++;
        float start = times[key];
        if (key == track.Last || time <= start)
            return mValues[key];
        return Vector4.Lerp(mValues[key], mValues[key + 1], (time - start) / (times[key + 1] - start));
    }

    /// <returns>Whether the node has to be marked as moved.</returns>
    internal static bool Apply(Transform node, CurveKind kind, Vector4 value) => kind switch
    {
        CurveKind.Position => node.Put(new(value.X, value.Y, value.Z)),
        CurveKind.Rotation => node.Turn(new(value.X, value.Y, value.Z, value.W)),
        _ => node.Resize(new(value.X, value.Y, value.Z)),
    };

    /// <summary>
    /// The same rotation has two signs; neighbours get the same one, so that the way between them is short.
    /// </summary>
    private static Vector4[] ValuesOf(Curve curve)
    {
        if (curve.Kind != CurveKind.Rotation)
            return curve.Values;
        Vector4[] aligned = [.. curve.Values];
        for (int i = 1; i < aligned.Length; i++)
            if (Vector4.Dot(aligned[i - 1], aligned[i]) < 0)
                aligned[i] = -aligned[i];
        return aligned;
    }

    /// <summary>A curve whose keys lie among those of all others.</summary>
    internal readonly record struct Track(string Path, CurveKind Kind, int First, int Last);
}
