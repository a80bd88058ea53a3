using System.Collections;

namespace Engine;

/// <summary>
/// Plays and blends clips on the tree below its object. Clips find their nodes by path, also those that come later.
/// </summary>
public sealed class AnimationPlayer : Behaviour, IEnumerable<AnimationState>
{
    private static readonly List<AnimationPlayer> mActive = [];

    private readonly List<AnimationState> mStates = [];
    /// <summary>The few of them that are enabled, in the same order. Each frame goes through these.</summary>
    private readonly List<AnimationState> mPlaying = [];
    private readonly List<Renderer> mRenderers = [];
    private readonly Pose mPose = new();
    private int mTreeVersion = -1;
    private bool mHasPosed, mHoldsPose;

    /// <summary>Played when the object is switched on, if <see cref="PlayAutomatically"/> says so.</summary>
    public AnimationClip? Clip
    {
        get => field == null ? null : field;
        set
        {
            field = value;
            if (value != null)
                AddClip(value, value.Name);
        }
    }

    public bool PlayAutomatically { get; set; } = true;
    public AnimationCulling Culling { get; set; }
    public bool IsPlaying => mPlaying.Count > 0;

    public void AddClip(AnimationClip clip, string name)
    {
        int index = mStates.FindIndex(state => state.Name == name);
        if (index >= 0 && ReferenceEquals(mStates[index].Clip, clip))
            return;
        var state = new AnimationState(clip, name) { Player = this };
        if (index < 0)
        {
            mStates.Add(state);
            return;
        }
        Release(mStates[index]);
        mStates[index] = state;
    }

    public void RemoveClip(string name)
    {
        if (this[name] is not { } state)
            return;
        Release(state);
        mStates.Remove(state);
    }

    public AnimationState? this[string name]
    {
        get
        {
            foreach (AnimationState state in mStates)
                if (state.Name == name)
                    return state;
            return null;
        }
    }

    /// <summary>The player's own clip; false when it has none.</summary>
    public bool PlayClip() => Clip is { } clip && PlayClip(clip.Name);

    /// <summary>Stops the others of its layer; a clip that plays already goes on. False when there is none.</summary>
    public bool PlayClip(string name)
    {
        if (this[name] is not { } played)
            return false;
        foreach (AnimationState state in mStates)
            if (state != played && state.Layer == played.Layer)
                state.Stop();
        played.Start();
        return true;
    }

    /// <summary>
    /// Goes over to a clip smoothly, from the others of its layer or from whatever pose is there. False when there is
    /// no such clip.
    /// </summary>
    public bool CrossFade(string name, float seconds = 0.3f)
    {
        if (seconds <= 0 || this[name] is not { } next)
            return PlayClip(name);
        if (!next.Enabled)
        {
            next.Start();
            next.Weight = 0;
        }
        foreach (AnimationState state in mStates)
            if (state.Enabled && state.Layer == next.Layer)
                state.Fade(state == next ? 1 : 0, seconds);
        mPose.Hold();
        mHoldsPose = mHasPosed;
        return true;
    }

    public void StopClips()
    {
        foreach (AnimationState state in mStates)
            state.Stop();
    }

    public void StopClip(string name) => this[name]?.Stop();

    /// <summary>Poses the tree now, with every state's time as it is.</summary>
    public void SampleNow()
    {
        FindNodes();
        mHasPosed = true;
        if (FindOnlyOne() is { } only)
        {
            only.Apply(mPose, Transform);
            return;
        }
        long below = long.MaxValue;
        while (HighestLayer(below) is { } layer)
        {
            foreach (AnimationState state in mPlaying)
                if (state.Layer == layer)
                    state.Contribute(mPose, Transform);
            mPose.EndLayer();
            below = layer;
        }
        mPose.Apply(mHoldsPose);
    }

    public List<AnimationState>.Enumerator GetEnumerator() => mStates.GetEnumerator();
    IEnumerator<AnimationState> IEnumerable<AnimationState>.GetEnumerator() => GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    protected internal override void OnEnabled()
    {
        if (PlayAutomatically && !IsPlaying)
            PlayClip();
    }

    internal override void Activated() => mActive.Add(this);

    internal override void Deactivated()
    {
        mActive.Remove(this);
        // Whoever comes back, perhaps as somebody else, doesn't fade from the pose in which he went.
        mHasPosed = mHoldsPose = false;
    }

    internal override void CopyFrom(Component source, Copier copier)
    {
        mStates.ForEach(Release);
        mStates.Clear();
        foreach (AnimationState state in ((AnimationPlayer)source).mStates)
        {
            AnimationState copy = state.Copy();
            copy.Player = this;
            mStates.Add(copy);
        }
    }

    /// <summary>One of its states begins to play, or has stopped.</summary>
    internal void NoteChange(AnimationState state)
    {
        mPlaying.Remove(state);
        if (!state.Enabled)
            return;
        int place = mStates.IndexOf(state), at = mPlaying.Count;
        while (at > 0 && mStates.IndexOf(mPlaying[at - 1]) > place)
            at--;
        mPlaying.Insert(at, state);
    }

    internal static void AdvanceAll() => Guard.Each(mActive, static player => player.Advance(Time.Delta));

    private void Advance(float seconds)
    {
        if (!Enabled || mPlaying.Count == 0)
            return;
        bool isFading = false, hasEnded = false;
        foreach (AnimationState state in mPlaying)
        {
            state.Advance(seconds);
            hasEnded |= state.HasEnded;
            isFading |= state.IsFading;
        }
        // The last pose of a clip is the one that stays, so it is never left out.
        if (hasEnded || Culling == AnimationCulling.Always || !mHasPosed || IsVisible())
        {
            SampleNow();
            foreach (Renderer renderer in mRenderers)
                renderer.Posed();
        }
        mHoldsPose &= isFading;
        if (!hasEnded)
            return;
        for (int i = mPlaying.Count - 1; i >= 0; i--)
            if (mPlaying[i].HasEnded)
                mPlaying[i].Stop();
    }

    private void Release(AnimationState state)
    {
        state.Player = null;
        mPlaying.Remove(state);
    }

    private bool IsVisible()
    {
        FindNodes();
        foreach (Renderer renderer in mRenderers)
            if (renderer.IsVisible)
                return true;
        return false;
    }

    /// <summary>Whenever the tree changed, all clips look for their nodes anew.</summary>
    private void FindNodes()
    {
        if (mTreeVersion == Transform.TreeVersion)
            return;
        mTreeVersion = Transform.TreeVersion;
        mPose.Clear();
        foreach (AnimationState state in mStates)
            state.Unbind();
        SceneObject.GetInChildren(mRenderers, inactive: true);
    }

    /// <summary>Most of the time a single clip plays, with nothing to blend it with.</summary>
    private AnimationState? FindOnlyOne() => mPlaying is [{ Weight: >= 1 } only] ? only : null;

    private int? HighestLayer(long below)
    {
        int? highest = null;
        foreach (AnimationState state in mPlaying)
            if (state.Layer < below && !(state.Layer <= highest))
                highest = state.Layer;
        return highest;
    }
}
