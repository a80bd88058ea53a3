namespace Engine;

/// <summary>
/// An animation: curves for the position, rotation and scale of objects. The clip finds these objects (nodes) by their
/// path below the object that plays it.
/// </summary>
public sealed class AnimationClip : EngineObject
{
    /// <summary>The times and values of the keys of all tracks, one track after the other.</summary>
    private readonly float[] mTimes;
    private readonly Vector4[] mValues;

    internal AnimationClip(string name, WrapMode wrap, IReadOnlyList<Curve> curves)
    {
        Name = name;
        Wrap = wrap;
        Tracks = new Track[curves.Count];
        mTimes = [.. curves.SelectMany(curve => curve.Times)];
        mValues = [.. curves.SelectMany(GetAlignedValues)];
        int first = 0;
        for (int i = 0; i < Tracks.Length; i++)
        {
            int last = first + curves[i].Times.Length - 1;
            Tracks[i] = new(curves[i].Path, curves[i].Kind, first, last);
            first = last + 1;
        }
        Length = mTimes.Length == 0 ? 0 : mTimes.Max();
    }

    public float Length { get; }
    public WrapMode Wrap { get; set; }

    internal Track[] Tracks { get; }

    /// <summary>
    /// Sets the nodes below an object to the clip's pose at a time. Tracks whose node doesn't exist are skipped.
    /// </summary>
    public void Sample(SceneObject root, float time)
    {
        // Consecutive tracks often belong to the same node, so only search for it when the path changes.
        string path = "";
        Transform? node = root.Transform;
        foreach (ref readonly Track track in Tracks.AsSpan())
        {
            if (track.Path != path)
            {
                path = track.Path;
                node = root.Transform.Find(path);
            }
            if (node is null)
                continue;
            int key = track.First;
            Vector4 value = Evaluate(track, time, ref key);
            bool hasChanged = SetNodeValue(node, track.Kind, value);
            if (hasChanged)
                node.MarkMoved();
        }
    }

    /// <summary>Returns a track's value at a time. Rotations aren't normalised.</summary>
    /// <param name="key">
    /// The key at which to start searching. Receives the key before the given time, which speeds up the next call.
    /// </param>
    internal Vector4 Evaluate(in Track track, float time, ref int key)
    {
        float[] times = mTimes;
        bool mustSearchFromStart = key < track.First || key > track.Last || times[key] > time;
        if (mustSearchFromStart)
            key = track.First;
        while (key < track.Last && times[key + 1] <= time)
            key++;
        float start = times[key];
        if (key == track.Last || time <= start)
            return mValues[key];
        return Vector4.Lerp(mValues[key], mValues[key + 1], (time - start) / (times[key + 1] - start));
    }

    /// <summary>Sets the position, rotation or scale of a node.</summary>
    /// <returns>True if the node's transform changed, so that the caller must mark it as moved.</returns>
    internal static bool SetNodeValue(Transform node, CurveKind kind, Vector4 value) => kind switch
    {
        CurveKind.Position => node.SetLocalPosition(new(value.X, value.Y, value.Z)),
        CurveKind.Rotation => node.SetLocalRotation(new(value.X, value.Y, value.Z, value.W)),
        _ => node.SetLocalScale(new(value.X, value.Y, value.Z)),
    };

    /// <summary>
    /// Returns the curve's values. The quaternions q and -q are the same rotation, so neighbouring keys get the signs
    /// that make the interpolation between them take the shorter path.
    /// </summary>
    private static Vector4[] GetAlignedValues(Curve curve)
    {
        if (curve.Kind != CurveKind.Rotation)
            return curve.Values;
        // Rotations are quaternions, and a quaternion's negative is the same rotation.
        Vector4[] aligned = [.. curve.Values];
        for (int i = 1; i < aligned.Length; i++)
            if (Vector4.Dot(aligned[i - 1], aligned[i]) < 0)
                aligned[i] = -aligned[i];
        return aligned;
    }

    /// <summary>
    /// One curve of the clip. <see cref="First"/> and <see cref="Last"/> are the indices of its keys in the lists that
    /// all curves share.
    /// </summary>
    internal readonly record struct Track(string Path, CurveKind Kind, int First, int Last);
}
