using Engine;

namespace Kestrun.Effect;

/// <summary>Stops an effect from playing by itself, so that artists can look at any moment of the effect.</summary>
public sealed class EditorEffect : Behaviour
{
    private readonly List<Behaviour> mPlayers = [];
    private readonly List<ParticleSystem> mParticles = [];
    private readonly List<TrailRenderer> mTrails = [];
    /// <summary>The parts that start later than the effect.</summary>
    private readonly List<SfxDelay> mDelays = [];
    private bool mIsStopped;

    /// <summary>Shows the effect as it looks this many seconds after its start.</summary>
    /// <param name="animOnly">True to leave the particles unchanged.</param>
    public void Sample(float time, bool animOnly = false)
    {
        StopPlayback();
        foreach (SfxDelay part in mDelays)
            part.SceneObject.SetActive(time >= GetStartTime(part.Transform));
        foreach (Behaviour player in mPlayers)
            foreach (AnimationClip clip in CommonHelper.GetAnimationClips(player.SceneObject))
                clip.Sample(player.SceneObject, time - GetStartTime(player.Transform));
        if (!animOnly)
            mParticles.ForEach(system => system.Simulate(time - GetStartTime(system.Transform), withChildren: false));
    }

    /// <summary>Returns the length of the effect's longest animation or particle system, in seconds.</summary>
    [Given]
    public float GetDuration()
    {
        StopPlayback();
        IEnumerable<float> clips = mPlayers
            .SelectMany(player => CommonHelper.GetAnimationClips(player.SceneObject))
            .Select(clip => clip.Length);
        return clips.Concat(mParticles.Select(system => system.Duration)).DefaultIfEmpty().Max();
    }

    public void Scale(float factor) => Transform.LocalScale *= factor;

    [Given]
    public void ScaleTrailRenderer(float factor)
    {
        StopPlayback();
        foreach (TrailRenderer trail in mTrails)
        {
            trail.StartWidth *= factor;
            trail.EndWidth *= factor;
        }
    }

    protected override void OnStart() => StopPlayback();

    private void StopPlayback()
    {
        if (mIsStopped)
            return;
        mIsStopped = true;

        SceneObject.GetInChildren(mPlayers, inactive: true);
        mPlayers.RemoveAll(player => player is not AnimationPlayer and not Animator);
        mPlayers.ForEach(player => player.Enabled = false);

        SceneObject.GetInChildren(mParticles, inactive: true);
        mParticles.ForEach(system => system.Pause(withChildren: false));

        // Trails only follow the movement of their objects, so they needn't be stopped. ScaleTrailRenderer uses this
        // list.
        SceneObject.GetInChildren(mTrails, inactive: true);

        SceneObject.GetInChildren(mDelays, inactive: true);
        foreach (SfxDelay part in mDelays)
        {
            part.Enabled = false;
            part.StopRoutines();
        }
    }

    /// <summary>Returns the delay of a part in seconds, including the delays of its parents.</summary>
    private float GetStartTime(Transform part)
    {
        float start = 0;
        foreach (SfxDelay delay in mDelays)
            if (part.IsChildOf(delay.Transform))
                start += Math.Max(delay.delayTime, 0);
        return start;
    }
}
