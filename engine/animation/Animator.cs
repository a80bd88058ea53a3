namespace Engine;

/// <summary>
/// A small machine for effects and scenery. Its clips are its states: the first begins when the object is switched on,
/// one that runs once hands over to the next, one that loops stays, and the last one holds its end.
/// </summary>
public sealed class Animator : Behaviour
{
    private static readonly List<Animator> mActive = [];

    private readonly Pose mPose = new();
    private AnimationState? mState;
    private int mTreeVersion = -1;

    public AnimationClip?[] Clips { get; set; } = [];
    public float Speed { get; set; } = 1;

    /// <summary>What it plays now, by whose name its state is known; none without clips.</summary>
    public AnimationClip? Clip => State?.Clip;

    private AnimationState? State
    {
        get
        {
            if (mState is null or { Clip.IsDestroyed: true })
                mState = StateOf(Array.Find(Clips, clip => clip != null));
            return mState;
        }
    }

    /// <summary>Goes over to a state at once; false when it has none of that name.</summary>
    /// <param name="normalizedTime">Where in its clip to begin, 1 for the end.</param>
    public bool Play(string state, float normalizedTime = 0)
    {
        if (StateOf(Array.Find(Clips, clip => clip != null && clip.Name == state)) is not { } next)
            return false;
        next.NormalizedTime = normalizedTime;
        mState = next;
        return true;
    }

    internal override void Activated()
    {
        mState = null;
        mActive.Add(this);
    }

    internal override void Deactivated() => mActive.Remove(this);

    internal static void AdvanceAll() => Guard.Each(mActive, static animator => animator.Advance(Time.Delta));

    private void Advance(float seconds)
    {
        if (!Enabled || State is not { } state)
            return;
        state.Advance(seconds * Speed);
        if (state.HasEnded && After(state) is { } next)
        {
            next.Time = state.Time - state.Length;
            mState = state = next;
        }

        if (mTreeVersion != Transform.TreeVersion)
        {
            mTreeVersion = Transform.TreeVersion;
            mPose.Clear();
            state.Unbind();
        }
        state.Contribute(mPose, Transform);
        mPose.EndLayer();
        mPose.Apply(withHeld: false);
    }

    private AnimationState? After(AnimationState state)
    {
        int next = Array.IndexOf(Clips, state.Clip) + 1;
        return next < Clips.Length ? StateOf(Clips[next]) : null;
    }

    private static AnimationState? StateOf(AnimationClip? clip) => clip == null ? null : new(clip!, clip!.Name);
}
