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
        mCount++;
        return mCount - 1;
    }

    /// <summary>Stores the current values of all nodes, so that the next clips can fade from them.</summary>
    public void StoreCurrentValues()
    {
        foreach (ref Channel channel in Channels)
            channel.StoredValue = ReadValue(channel.Node, channel.Kind);
    }

    /// <summary>Adds the value of a clip to a channel.</summary>
    public void AddValue(int index, Vector4 value, float weight)
    {
        // The clips on higher layers come first, and leave only a part of the weight for this one.
        ref Channel channel = ref mChannels[index];
        float share = weight * channel.RemainingWeight;
        // The quaternions q and -q are the same rotation, but only values with matching signs can be added.
        if (channel.Kind == CurveKind.Rotation && Vector4.Dot(channel.Sum, value) < 0)
            share = -share;
        channel.Sum += value * share;
        channel.LayerWeight += weight;
        channel.Weight += weight * channel.RemainingWeight;
    }

    /// <summary>
    /// Must be called when all clips of a layer have added their values. What remains of the weight is for the lower
    /// layers.
    /// </summary>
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
            if (channel.Weight > 0)
            {
                Vector4 result = channel.GetResult(withStoredPose);
                bool hasChanged = AnimationClip.SetNodeValue(channel.Node, channel.Kind, result);
                if (hasChanged)
                    channel.Node.MarkMoved();
            }
            channel.Sum = default;
            channel.Weight = 0;
            channel.RemainingWeight = 1;
        }
    }

    private Span<Channel> Channels => mChannels.AsSpan(0, mCount);

    private static Vector4 ReadValue(Transform node, CurveKind kind) => kind switch
    {
        CurveKind.Position => new(node.LocalPosition, 0),
        CurveKind.Rotation => ToVector(node.LocalRotation),
        _ => new(node.LocalScale, 0),
    };

    private static Vector4 ToVector(Quaternion rotation) => new(rotation.X, rotation.Y, rotation.Z, rotation.W);

    /// <summary>The position, rotation or scale of one node, while the clips are blended.</summary>
    private struct Channel
    {
        public Transform Node;
        public CurveKind Kind;
        /// <summary>The sum of the clips' values, each multiplied with its weight.</summary>
        public Vector4 Sum;
        /// <summary>The value from which clips can fade; see <see cref="StoreCurrentValues"/>.</summary>
        public Vector4 StoredValue;
        /// <summary>The weight of all values in the sum.</summary>
        public float Weight;
        /// <summary>The weight of the clips on the current layer.</summary>
        public float LayerWeight;
        /// <summary>The weight that higher layers have left for this one, from 0 to 1.</summary>
        public float RemainingWeight;

        public readonly Vector4 GetResult(bool withStoredPose)
        {
            if (!withStoredPose || Weight >= 1)
                return Sum / Weight;
            // As in AddValue, only rotations with matching signs can be added.
            bool hasOppositeSign = Kind == CurveKind.Rotation && Vector4.Dot(Sum, StoredValue) < 0;
            float storedWeight = hasOppositeSign ? Weight - 1 : 1 - Weight;
            return Sum + StoredValue * storedWeight;
        }
    }
}
