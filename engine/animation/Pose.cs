namespace Engine;

/// <summary>
/// The blended result of several clips for a tree of nodes. Clips add their values layer by layer, from the highest
/// layer to the lowest. A lower layer only gets the weight that the layers above it leave.
/// </summary>
internal sealed class Pose
{
    private readonly Dictionary<(Transform Node, CurveKind Kind), int> mChannelIndices = [];
    private Channel[] mChannels = new Channel[64];
    private int mCount;

    /// <summary>Removes all nodes from the pose.</summary>
    public void Clear()
    {
        mChannelIndices.Clear();
        mChannels.AsSpan(0, mCount).Clear();
        mCount = 0;
    }

    /// <summary>
    /// Returns the index of the channel for one property of a node. Adds the channel if there is none yet.
    /// </summary>
    public int GetOrAddChannel(Transform node, CurveKind kind)
    {
        if (mChannelIndices.TryGetValue((node, kind), out int index))
            return index;
        if (mCount == mChannels.Length)
            Array.Resize(ref mChannels, mCount * 2);
        mChannels[mCount] = new Channel { Node = node, Kind = kind, RemainingWeight = 1, StoredValue = ReadValue(node, kind) };
        mChannelIndices.Add((node, kind), mCount);
        return mCount++;
    }

    /// <summary>Stores the current values of all nodes, so that the next clips can fade from them.</summary>
    public void StoreCurrentValues()
    {
        foreach (ref Channel channel in Channels)
            channel.StoredValue = ReadValue(channel.Node, channel.Kind);
    }

    public void AddValue(int index, Vector4 value, float weight)
    {
        ref Channel channel = ref mChannels[index];
        float share = weight * channel.RemainingWeight;
        // The quaternions q and -q are the same rotation, but only values with matching signs can be added.
        if (channel.Kind == CurveKind.Rotation && Vector4.Dot(channel.Sum, value) < 0)
            share = -share;
        channel.Sum += value * share;
        channel.LayerWeight += weight;
        channel.Weight += weight * channel.RemainingWeight;
    }

    public void EndLayer()
    {
        foreach (ref Channel channel in Channels)
        {
            channel.RemainingWeight *= 1 - Math.Min(channel.LayerWeight, 1);
            channel.LayerWeight = 0;
        }
    }

    /// <summary>Sets the nodes to the blended values, then clears these values for the next frame.</summary>
    /// <param name="withStoredPose">
    /// What happens if the clips' weights add up to less than 1: if true, the stored pose gets the remaining weight; if
    /// false, the clips' values are scaled up.
    /// </param>
    public void Apply(bool withStoredPose)
    {
        foreach (ref Channel channel in Channels)
        {
            if (channel.Weight > 0 && AnimationClip.SetNodeValue(channel.Node, channel.Kind, channel.GetResult(withStoredPose)))
                channel.Node.MarkMoved();
            channel.Sum = default;
            channel.Weight = 0;
            channel.RemainingWeight = 1;
        }
    }

    private Span<Channel> Channels => mChannels.AsSpan(0, mCount);

    private static Vector4 ReadValue(Transform node, CurveKind kind) => kind switch
    {
        CurveKind.Position => new(node.LocalPosition, 0),
        CurveKind.Rotation => node.LocalRotation is var q ? new(q.X, q.Y, q.Z, q.W) : default,
        _ => new(node.LocalScale, 0),
    };

    private struct Channel
    {
        public Transform Node;
        public CurveKind Kind;
        public Vector4 Sum, StoredValue;
        public float Weight, LayerWeight, RemainingWeight;

        public readonly Vector4 GetResult(bool withStoredPose)
        {
            if (!withStoredPose || Weight >= 1)
                return Sum / Weight;
            bool isTurned = Kind == CurveKind.Rotation && Vector4.Dot(Sum, StoredValue) < 0;
            return Sum + StoredValue * (isTurned ? Weight - 1 : 1 - Weight);
        }
    }
}
