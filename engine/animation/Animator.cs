namespace Engine;

/// <summary>
/// Plays clips one after another, for effects and scenery. Each clip is a state. The first one starts when the object
/// is activated. When a clip with <see cref="WrapMode.Once"/> ends, the next one starts. The last clip keeps its final
/// pose.
/// </summary>
public sealed class Animator : Behaviour
{
    private static readonly List<Animator> mActive = [];

    private readonly Pose mPose = new();
    private AnimationState? mState;
    private int mTreeVersion = -1;

    public AnimationClip?[] Clips { get; set; } = [];
    public float Speed { get; set; } = 1;

    /// <summary>The current clip, whose name is also the name of the state. Null if the animator has no clips.</summary>
    public AnimationClip? Clip => State?.Clip;

    private AnimationState? State
    {
        get
        {
            if (mState is null or { Clip.IsDestroyed: true })
                mState = CreateState(Array.Find(Clips, clip => clip != null));
            return mState;
        }
    }

    /// <summary>Switches to a state at once. Returns false if there is no state of this name.</summary>
    /// <param name="normalizedTime">The position in the clip at which to start, from 0 (its start) to 1 (its end).</param>
    public bool Play(string state, float normalizedTime = 0)
    {
        AnimationClip? clip = Array.Find(Clips, other => other != null && other.Name == state);
        AnimationState? next = CreateState(clip);
        if (next is null)
            return false;
        next.NormalizedTime = normalizedTime;
        mState = next;
        return true;
    }

    internal override void OnActivated()
    {
        mState = null;
        mActive.Add(this);
    }

    internal override void OnDeactivated() => mActive.Remove(this);

    internal static void AdvanceAll() => Guard.RunEach(mActive, static animator => animator.Advance(Time.Delta));

    private void Advance(float seconds)
    {
        if (!Enabled || State is not { } state)
            return;
        state.Advance(seconds * Speed);
        AnimationState? next = state.HasEnded ? CreateNextState(state) : null;
        if (next is not null)
        {
            // The next clip continues with the time by which this frame has exceeded the last one.
            next.Time = state.Time - state.Length;
            state = next;
            mState = next;
        }

        // After a change in the tree of objects, the clips must find their nodes again.
        if (mTreeVersion != Transform.TreeVersion)
        {
            mTreeVersion = Transform.TreeVersion;
            mPose.Clear();
            state.Unbind();
        }
        state.AddToPose(mPose, Transform);
        mPose.EndLayer();
        mPose.Apply(withStoredPose: false);
    }

    /// <summary>Returns a state for the clip after the current one, or null if that was the last one.</summary>
    private AnimationState? CreateNextState(AnimationState state)
    {
        int nextIndex = Array.IndexOf(Clips, state.Clip) + 1;
        return nextIndex < Clips.Length ? CreateState(Clips[nextIndex]) : null;
    }

    private static AnimationState? CreateState(AnimationClip? clip) => clip == null ? null : new(clip, clip.Name);
}
