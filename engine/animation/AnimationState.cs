namespace Engine;

/// <summary>
/// One clip of a player, with its own time, speed and weight. When a clip with <see cref="WrapMode.Once"/> ends, its
/// time returns to exactly 0. With <see cref="WrapMode.ClampForever"/>, the time counts on beyond the clip's length.
/// </summary>
public sealed class AnimationState
{
    private readonly List<Transform> mMixingNodes = [];
    /// <summary>
    /// The time in seconds. It is a double because a clip may loop for days, after which a float would be too inexact.
    /// </summary>
    private double mTime;
    /// <summary>The weight to which the clip fades, and the change per second; 0 if it doesn't fade.</summary>
    private float mTargetWeight, mFadeSpeed;

    /// <summary>
    /// For each track of the clip: its channel in the player's pose (-1 if it moves nothing), and the key that was used
    /// last.
    /// </summary>
    private int[] mChannels = [], mLastKeys = [];
    /// <summary>
    /// For each track: the node that it moves; null if there is no such node, or if <see cref="AddMixing"/> excludes
    /// it.
    /// </summary>
    private Transform?[] mNodes = [];
    /// <summary>For each track: true if <see cref="ApplyWithoutBlending"/> has just changed its node.</summary>
    private bool[] mHasMoved = [];
    /// <summary>True if the arrays above are up to date.</summary>
    private bool mIsBound;

    internal AnimationState(AnimationClip clip, string name)
    {
        Clip = clip;
        Name = name;
        Wrap = clip.Wrap;
    }

    public string Name { get; }
    public AnimationClip Clip { get; }
    public bool Enabled
    {
        get;
        set
        {
            if (field == value)
                return;
            field = value;
            Player?.AddOrRemovePlayingState(this);
        }
    }

    /// <summary>The clip's share when it is blended with others on the same layer.</summary>
    public float Weight { get; set; } = 1;
    /// <summary>Seconds since the clip started. The time doesn't return to 0 when the clip loops.</summary>
    public float Time { get => (float)mTime; set => mTime = value; }
    /// <summary>The time divided by the clip's length. It is greater than 1 after the clip has looped.</summary>
    public float NormalizedTime
    {
        get => (float)(mTime / Math.Max(Length, 1e-6));
        set => mTime = (double)value * Length;
    }

    public float Speed { get; set; } = 1;
    /// <summary>Clips on a higher layer override those on lower layers, for the nodes that they move.</summary>
    public int Layer { get; set; }
    public WrapMode Wrap { get; set; }
    public float Length => Clip.Length;

    /// <summary>
    /// Limits the clip to a node and everything below it. If this is called for several nodes, the clip moves all of
    /// them.
    /// </summary>
    public void AddMixing(Transform node)
    {
        mMixingNodes.Add(node);
        Unbind();
    }

    public void ClearMixing()
    {
        mMixingNodes.Clear();
        Unbind();
    }

    /// <summary>The player to which the state belongs; null after the state was removed.</summary>
    internal AnimationPlayer? Player { get; set; }

    internal bool IsFading => mFadeSpeed > 0;
    /// <summary>
    /// True if the last step reached the clip's end, or has faded the clip out completely. The player applies the final
    /// pose once more, then stops the state.
    /// </summary>
    internal bool HasEnded { get; private set; }

    internal void Start()
    {
        Enabled = true;
        HasEnded = false;
        Weight = 1;
        mFadeSpeed = 0;
    }

    internal void Stop()
    {
        Enabled = false;
        HasEnded = false;
        mTime = 0;
        mFadeSpeed = 0;
    }

    /// <summary>Changes the weight to a new value within some seconds. A state whose weight reaches 0 stops.</summary>
    internal void FadeTo(float targetWeight, float seconds)
    {
        // The state was started in this very frame, so there is nothing to fade out.
        if (targetWeight == 0 && Weight <= 0)
        {
            Stop();
            return;
        }
        mTargetWeight = targetWeight;
        mFadeSpeed = Math.Abs(targetWeight - Weight) / seconds;
    }

    internal void Advance(float seconds)
    {
        mTime += seconds * Speed;
        float weightStep = mFadeSpeed * seconds;
        // A clip that is fading out holds its last pose until its weight is 0.
        bool isFadingOut = IsFading && mTargetWeight == 0;
        bool hasReachedEnd = Speed < 0 ? mTime <= 0 : mTime >= Length;
        HasEnded = isFadingOut ? Weight <= weightStep : Wrap == WrapMode.Once && hasReachedEnd;

        if (!IsFading)
            return;
        float remaining = mTargetWeight - Weight;
        if (Math.Abs(remaining) > weightStep)
        {
            Weight += MathF.CopySign(weightStep, remaining);
        }
        else
        {
            Weight = mTargetWeight;
            mFadeSpeed = 0;
        }
    }

    /// <summary>Makes the state find its nodes again before the next pose.</summary>
    internal void Unbind() => mIsBound = false;

    /// <summary>Adds the clip's values to a pose, multiplied by the state's weight.</summary>
    internal void AddToPose(Pose pose, Transform root)
    {
        if (Weight <= 0)
            return;
        if (!mIsBound)
            Bind(pose, root);
        AnimationClip.Track[] tracks = Clip.Tracks;
        float time = GetTimeInClip();
        for (int i = 0; i < tracks.Length; i++)
        {
            if (mChannels[i] < 0)
                continue;
            Vector4 value = Clip.Evaluate(tracks[i], time, ref mLastKeys[i]);
            pose.AddValue(mChannels[i], value, Weight);
        }
    }

    /// <summary>Sets the nodes directly, without blending. Only correct if no other clip plays.</summary>
    internal void ApplyWithoutBlending(Pose pose, Transform root)
    {
        if (!mIsBound)
            Bind(pose, root);
        AnimationClip.Track[] tracks = Clip.Tracks;
        float time = GetTimeInClip();
        for (int i = 0; i < tracks.Length; i++)
        {
            mHasMoved[i] = false;
            Transform? node = mNodes[i];
            if (node is null)
                continue;
            Vector4 value = Clip.Evaluate(tracks[i], time, ref mLastKeys[i]);
            mHasMoved[i] = AnimationClip.SetNodeValue(node, tracks[i].Kind, value);
        }
        // Mark the nodes in a second loop, when all of them are in the CPU's cache. A single loop would wait for the
        // memory of each node.
        for (int i = 0; i < tracks.Length; i++)
            if (mHasMoved[i])
                mNodes[i]!.MarkMoved();
    }

    private float GetTimeInClip()
    {
        if (Wrap != WrapMode.Loop || Length <= 0)
            return (float)Math.Clamp(mTime, 0, Length);
        double time = mTime % Length;
        return (float)(time < 0 ? time + Length : time);
    }

    /// <summary>Finds the node of each track, and its channel in the pose.</summary>
    private void Bind(Pose pose, Transform root)
    {
        AnimationClip.Track[] tracks = Clip.Tracks;
        if (mChannels.Length != tracks.Length)
        {
            mChannels = new int[tracks.Length];
            mLastKeys = new int[tracks.Length];
            mNodes = new Transform?[tracks.Length];
            mHasMoved = new bool[tracks.Length];
        }
        // Consecutive tracks often belong to the same node, so only search for it when the path changes.
        string path = "";
        Transform? node = root;
        for (int i = 0; i < tracks.Length; i++)
        {
            if (tracks[i].Path != path)
            {
                path = tracks[i].Path;
                node = root.Find(path);
            }
            if (node is not null && CanMove(node))
            {
                mNodes[i] = node;
                mChannels[i] = pose.GetOrAddChannel(node, tracks[i].Kind);
            }
            else
            {
                mNodes[i] = null;
                mChannels[i] = -1;
            }
        }
        mIsBound = true;
    }

    /// <summary>Returns true if the clip may move a node; see <see cref="AddMixing"/>.</summary>
    private bool CanMove(Transform node)
    {
        foreach (Transform mixingNode in mMixingNodes)
            if (node.IsChildOf(mixingNode))
                return true;
        return mMixingNodes.Count == 0;
    }

    /// <summary>Creates a state with the same clip, speed, layer and wrap mode, for a copied player.</summary>
    internal AnimationState Copy() => new(Clip, Name) { Speed = Speed, Layer = Layer, Wrap = Wrap };
}
