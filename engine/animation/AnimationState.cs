namespace Engine;

/// <summary>
/// One clip in a player. A clip that ran once stops with its time at exactly 0; a clamped one counts on beyond its
/// length.
/// </summary>
public sealed class AnimationState
{
    private readonly List<Transform> mMixing = [];
    /// <summary>Counted finely: a clip may loop for days.</summary>
    private double mTime;
    private float mFadeTo, mFadeSpeed;

    /// <summary>For each of the clip's tracks: its place in the player's pose, or -1, and the key it is at.</summary>
    private int[] mChannels = [], mKeys = [];
    /// <summary>The node that each track moves.</summary>
    private Transform?[] mNodes = [];
    private bool[] mMoved = [];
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
            Player?.NoteChange(this);
        }
    }

    /// <summary>The share among clips of the same layer.</summary>
    public float Weight { get; set; } = 1;
    /// <summary>Since its start, not wrapped.</summary>
    public float Time { get => (float)mTime; set => mTime = value; }
    /// <summary>Time by length, not wrapped.</summary>
    public float NormalizedTime
    {
        get => (float)(mTime / Math.Max(Length, 1e-6));
        set => mTime = (double)value * Length;
    }

    public float Speed { get; set; } = 1;
    /// <summary>The clip of a higher layer wins on the nodes that it moves.</summary>
    public int Layer { get; set; }
    public WrapMode Wrap { get; set; }
    public float Length => Clip.Length;

    /// <summary>Limits the clip to this node and what is below it; several such limits add up.</summary>
    public void AddMixing(Transform node)
    {
        mMixing.Add(node);
        Unbind();
    }

    public void ClearMixing()
    {
        mMixing.Clear();
        Unbind();
    }

    /// <summary>None when it was taken out.</summary>
    internal AnimationPlayer? Player { get; set; }

    internal bool IsFading => mFadeSpeed > 0;
    /// <summary>Its last step is done: it is posed once more, and then it stops.</summary>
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

    /// <summary>Moves the weight there within some seconds; one that comes to nothing stops.</summary>
    internal void Fade(float to, float seconds)
    {
        // It was begun in this very frame.
        if (to == 0 && Weight <= 0)
        {
            Stop();
            return;
        }
        mFadeTo = to;
        mFadeSpeed = Math.Abs(to - Weight) / seconds;
    }

    internal void Advance(float seconds)
    {
        mTime += seconds * Speed;
        // One that is being replaced holds its last pose until it is gone.
        bool isLeaving = IsFading && mFadeTo == 0;
        HasEnded = isLeaving
            ? Weight <= mFadeSpeed * seconds
            : Wrap == WrapMode.Once && (Speed < 0 ? mTime <= 0 : mTime >= Length);
        if (!IsFading)
            return;
        float left = mFadeTo - Weight, step = mFadeSpeed * seconds;
        if (Math.Abs(left) > step)
            Weight += MathF.CopySign(step, left);
        else
            (Weight, mFadeSpeed) = (mFadeTo, 0);
    }

    /// <summary>Has to find its nodes anew.</summary>
    internal void Unbind() => mIsBound = false;

    /// <summary>Adds its share to the pose.</summary>
    internal void Contribute(Pose pose, Transform root)
    {
        if (Weight <= 0)
            return;
        if (!mIsBound)
            Bind(pose, root);
        AnimationClip.Track[] tracks = Clip.Tracks;
        float time = ClipTime();
        for (int i = 0; i < tracks.Length; i++)
            if (mChannels[i] >= 0)
                pose.Add(mChannels[i], Clip.Evaluate(tracks[i], time, ref mKeys[i]), Weight);
    }

    /// <summary>Poses the tree by itself, where no other clip has a share.</summary>
    internal void Apply(Pose pose, Transform root)
    {
        if (!mIsBound)
            Bind(pose, root);
        AnimationClip.Track[] tracks = Clip.Tracks;
        float time = ClipTime();
        for (int i = 0; i < tracks.Length; i++)
            mMoved[i] = mNodes[i] is { } node &&
                AnimationClip.Apply(node, tracks[i].Kind, Clip.Evaluate(tracks[i], time, ref mKeys[i]));
        // Only now, when they are all at hand: from node to node the processor would wait for each.
        for (int i = 0; i < tracks.Length; i++)
            if (mMoved[i])
                mNodes[i]!.MarkMoved();
    }

    private float ClipTime()
    {
        if (Wrap != WrapMode.Loop || Length <= 0)
            return (float)Math.Clamp(mTime, 0, Length);
        double time = mTime % Length;
        return (float)(time < 0 ? time + Length : time);
    }

    private void Bind(Pose pose, Transform root)
    {
        AnimationClip.Track[] tracks = Clip.Tracks;
        if (mChannels.Length != tracks.Length)
        {
            (mChannels, mKeys, mNodes) = (new int[tracks.Length], new int[tracks.Length], new Transform?[tracks.Length]);
            mMoved = new bool[tracks.Length];
        }
        string path = "";
        Transform? node = root;
        for (int i = 0; i < tracks.Length; i++)
        {
            if (tracks[i].Path != path)
                node = root.Find(path = tracks[i].Path);
            mNodes[i] = node is not null && MayMove(node) ? node : null;
            mChannels[i] = mNodes[i] is { } moved ? pose.ChannelOf(moved, tracks[i].Kind) : -1;
        }
        mIsBound = true;
    }

    private bool MayMove(Transform node)
    {
        foreach (Transform limit in mMixing)
            if (node.IsChildOf(limit))
                return true;
        return mMixing.Count == 0;
    }

    /// <summary>The same clip with the same settings, for a copied player.</summary>
    internal AnimationState Copy() => new(Clip, Name) { Speed = Speed, Layer = Layer, Wrap = Wrap };
}
