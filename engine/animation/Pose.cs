namespace Engine;

/// <summary>
/// Where several clips together put a tree of nodes. They add their shares layer by layer, from the highest down: what
/// a layer leaves of a value is for those below.
/// </summary>
internal sealed class Pose
{
    private readonly Dictionary<(Transform Node, CurveKind Kind), int> mIndices = [];
    private Channel[] mChannels = new Channel[64];
    private int mCount;

    /// <summary>Forgets all nodes.</summary>
    public void Clear()
    {
        mIndices.Clear();
        mChannels.AsSpan(0, mCount).Clear();
        mCount = 0;
    }

    /// <summary>The number of one of a node's values.</summary>
    public int ChannelOf(Transform node, CurveKind kind)
    {
        if (mIndices.TryGetValue((node, kind), out int index))
            return index;
        if (mCount == mChannels.Length)
            Array.Resize(ref mChannels, mCount * 2);
        mChannels[mCount] = new Channel { Node = node, Kind = kind, Left = 1, Held = Read(node, kind) };
        mIndices.Add((node, kind), mCount);
        return mCount++;
    }

    /// <summary>Remembers how the nodes stand now, for what comes to be blended with that.</summary>
    public void Hold()
    {
        foreach (ref Channel channel in Channels)
            channel.Held = Read(channel.Node, channel.Kind);
    }

    public void Add(int index, Vector4 value, float weight)
    {
        ref Channel channel = ref mChannels[index];
        float share = weight * channel.Left;
        // Both signs mean the same rotation; those that are added have to agree.
        if (channel.Kind == CurveKind.Rotation && Vector4.Dot(channel.Sum, value) < 0)
            share = -share;
        channel.Sum += value * share;
        channel.InLayer += weight;
        channel.Weight += weight * channel.Left;
    }

    public void EndLayer()
    {
        foreach (ref Channel channel in Channels)
        {
            channel.Left *= 1 - Math.Min(channel.InLayer, 1);
            channel.InLayer = 0;
        }
    }

    /// <summary>Moves the nodes, and begins anew.</summary>
    /// <param name="withHeld">Whether the held pose gets what the clips leave; otherwise they share all of it.</param>
    public void Apply(bool withHeld)
    {
        foreach (ref Channel channel in Channels)
        {
            if (channel.Weight > 0 && AnimationClip.Apply(channel.Node, channel.Kind, channel.Result(withHeld)))
                channel.Node.MarkMoved();
            channel.Sum = default;
            channel.Weight = 0;
            channel.Left = 1;
        }
    }

    private Span<Channel> Channels => mChannels.AsSpan(0, mCount);

    private static Vector4 Read(Transform node, CurveKind kind) => kind switch
    {
        CurveKind.Position => new(node.LocalPosition, 0),
        CurveKind.Rotation => node.LocalRotation is var q ? new(q.X, q.Y, q.Z, q.W) : default,
        _ => new(node.LocalScale, 0),
    };

    private struct Channel
    {
        public Transform Node;
        public CurveKind Kind;
        public Vector4 Sum, Held;
        public float Weight, InLayer, Left;

        public readonly Vector4 Result(bool withHeld)
        {
            if (!withHeld || Weight >= 1)
                return Sum / Weight;
            bool isTurned = Kind == CurveKind.Rotation && Vector4.Dot(Sum, Held) < 0;
            return Sum + Held * (isTurned ? Weight - 1 : 1 - Weight);
        }
    }
}
