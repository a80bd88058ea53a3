using System.Collections;

namespace Engine;

/// <summary>
/// Plays and blends clips on the objects below its own. Clips find the objects by their path, even objects that are
/// added later.
/// </summary>
public sealed class AnimationPlayer : Behaviour, IEnumerable<AnimationState>
{
    private static readonly List<AnimationPlayer> mActive = [];

    private readonly List<AnimationState> mStates = [];
    /// <summary>
    /// The enabled states, in the same order as in <see cref="mStates"/>. Thanks to this list, a frame doesn't have to
    /// check all states.
    /// </summary>
    private readonly List<AnimationState> mPlaying = [];
    private readonly List<Renderer> mRenderers = [];
    private readonly Pose mPose = new();
    private int mTreeVersion = -1;
    /// <summary>True if a clip has moved the objects since the player was activated.</summary>
    private bool mHasPose;
    /// <summary>True while clips fade in from the pose that the objects had before.</summary>
    private bool mFadesFromStoredPose;

    /// <summary>The clip that plays when the object is activated, if <see cref="PlayAutomatically"/> is set.</summary>
    public AnimationClip? Clip
    {
        get => field.OrNull();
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

    /// <summary>Adds a clip. It replaces another clip of the same name.</summary>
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
        Detach(mStates[index]);
        mStates[index] = state;
    }

    public void RemoveClip(string name)
    {
        if (this[name] is not { } state)
            return;
        Detach(state);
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

    /// <summary>Plays the player's own <see cref="Clip"/>. Returns false if it has none.</summary>
    public bool PlayClip()
    {
        AnimationClip? clip = Clip;
        return clip is not null && PlayClip(clip.Name);
    }

    /// <summary>
    /// Plays a clip and stops the others on its layer. A clip that is already playing continues. Returns false if the
    /// player has no clip of this name.
    /// </summary>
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
    /// Fades to a clip, from the other clips on its layer or from the current pose. Returns false if the player has no
    /// clip of this name.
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
                state.FadeTo(state == next ? 1 : 0, seconds);
        // The new clip fades in from the pose that is visible now. An object that no clip has moved yet has none.
        mPose.StoreCurrentValues();
        mFadesFromStoredPose = mHasPose;
        return true;
    }

    public void StopClips()
    {
        foreach (AnimationState state in mStates)
            state.Stop();
    }

    public void StopClip(string name) => this[name]?.Stop();

    /// <summary>Moves the objects to the pose that the playing clips have at their current times.</summary>
    public void SampleNow()
    {
        RebindAfterTreeChange();
        mHasPose = true;
        if (FindUnblendedState() is { } single)
        {
            single.ApplyWithoutBlending(mPose, Transform);
            return;
        }
        // Begin with the highest layer, because each layer only gets the weight that those above it leave.
        int? layer = FindHighestLayer(below: long.MaxValue);
        while (layer is not null)
        {
            foreach (AnimationState state in mPlaying)
                if (state.Layer == layer)
                    state.AddToPose(mPose, Transform);
            mPose.EndLayer();
            layer = FindHighestLayer(below: layer.Value);
        }
        mPose.Apply(mFadesFromStoredPose);
    }

    public List<AnimationState>.Enumerator GetEnumerator() => mStates.GetEnumerator();
    IEnumerator<AnimationState> IEnumerable<AnimationState>.GetEnumerator() => GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    protected internal override void OnEnabled()
    {
        if (PlayAutomatically && !IsPlaying)
            PlayClip();
    }

    internal override void OnActivated() => mActive.Add(this);

    internal override void OnDeactivated()
    {
        mActive.Remove(this);
        // When the object is activated again, perhaps for another use, new clips mustn't fade from its old pose.
        mHasPose = mFadesFromStoredPose = false;
    }

    internal override void CopyFrom(Component source, Copier copier)
    {
        // The copied setting "Clip" has already added a state. Replace it by a copy of the original one.
        mStates.ForEach(Detach);
        mStates.Clear();
        foreach (AnimationState state in ((AnimationPlayer)source).mStates)
        {
            AnimationState copy = state.Copy();
            copy.Player = this;
            mStates.Add(copy);
        }
    }

    /// <summary>Updates the list of playing states after a state was enabled or disabled.</summary>
    internal void AddOrRemovePlayingState(AnimationState state)
    {
        mPlaying.Remove(state);
        if (!state.Enabled)
            return;
        // Insert the state so that both lists have the same order.
        int stateIndex = mStates.IndexOf(state);
        int playingIndex = mPlaying.Count;
        while (playingIndex > 0 && mStates.IndexOf(mPlaying[playingIndex - 1]) > stateIndex)
            playingIndex--;
        mPlaying.Insert(playingIndex, state);
    }

    internal static void AdvanceAll() => Guard.RunEach(mActive, static player => player.Advance(Time.Delta));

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
        // The first pose after the activation replaces that of the template, and the final pose of a clip stays. So apply
        // these two even if no camera sees the object now.
        bool mustApplyPose = hasEnded || !mHasPose;
        if (mustApplyPose || Culling == AnimationCulling.Always || IsAnyRendererVisible())
        {
            SampleNow();
            foreach (Renderer renderer in mRenderers)
                renderer.OnPoseUpdated();
        }
        if (!isFading)
            mFadesFromStoredPose = false;
        if (!hasEnded)
            return;
        // Stopping a state removes it from the list, so begin at the end.
        for (int i = mPlaying.Count - 1; i >= 0; i--)
            if (mPlaying[i].HasEnded)
                mPlaying[i].Stop();
    }

    /// <summary>Separates a removed state from the player, so that it isn't played any more.</summary>
    private void Detach(AnimationState state)
    {
        state.Player = null;
        mPlaying.Remove(state);
    }

    private bool IsAnyRendererVisible()
    {
        RebindAfterTreeChange();
        foreach (Renderer renderer in mRenderers)
            if (renderer.IsVisible)
                return true;
        return false;
    }

    /// <summary>
    /// After a change in the tree of objects, makes all clips find their nodes again and collects the renderers.
    /// </summary>
    private void RebindAfterTreeChange()
    {
        if (mTreeVersion == Transform.TreeVersion)
            return;
        mTreeVersion = Transform.TreeVersion;
        mPose.Clear();
        foreach (AnimationState state in mStates)
            state.Unbind();
        SceneObject.GetInChildren(mRenderers, inactive: true);
    }

    /// <summary>
    /// Returns the state that plays alone and at full weight, so that it needs no blending; null if there is none.
    /// </summary>
    private AnimationState? FindUnblendedState()
    {
        bool isSingleAtFullWeight = mPlaying.Count == 1 && mPlaying[0].Weight >= 1;
        return isSingleAtFullWeight ? mPlaying[0] : null;
    }

    /// <summary>
    /// Returns the highest layer with a playing state that is lower than a given layer; null if there is none.
    /// </summary>
    private int? FindHighestLayer(long below)
    {
        int? highest = null;
        foreach (AnimationState state in mPlaying)
        {
            bool isHigher = highest is null || state.Layer > highest;
            if (state.Layer < below && isHigher)
                highest = state.Layer;
        }
        return highest;
    }
}
