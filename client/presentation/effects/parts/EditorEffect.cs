using Engine;

namespace Kestrun.Effect;

/// <summary>Holds an effect still, so that those who make it can look at any moment of it.</summary>
public sealed class EditorEffect : Behaviour
{
    private readonly List<Behaviour> mPlayers = [];
    private readonly List<ParticleSystem> mParticles = [];
    private readonly List<TrailRenderer> mTrails = [];
    private bool mIsHeld;

    /// <param name="animOnly">Leaves particles as they are.</param>
    public void Sample(float time, bool animOnly = false)
    {
        Hold();
        foreach (Behaviour player in mPlayers)
            foreach (AnimationClip clip in CommonHelper.GetAnimationClips(player.SceneObject))
                clip.Sample(player.SceneObject, time);
        if (!animOnly)
            mParticles.ForEach(system => system.Simulate(time, withChildren: false));
    }

    /// <summary>Seconds until the last of it has run once.</summary>
    public float GetDuration()
    {
        Hold();
        IEnumerable<float> clips = mPlayers
            .SelectMany(player => CommonHelper.GetAnimationClips(player.SceneObject))
            .Select(clip => clip.Length);
        return clips.Concat(mParticles.Select(system => system.Duration)).DefaultIfEmpty().Max();
    }

    public void Scale(float factor) => Transform.LocalScale *= factor;

    public void ScaleTrailRenderer(float factor)
    {
        Hold();
        foreach (TrailRenderer trail in mTrails)
            (trail.StartWidth, trail.EndWidth) = (trail.StartWidth * factor, trail.EndWidth * factor);
    }

    protected override void OnStart() => Hold();

    private void Hold()
    {
        if (mIsHeld)
            return;
        mIsHeld = true;
        SceneObject.GetInChildren(mPlayers, inactive: true);
        mPlayers.RemoveAll(player => player is not AnimationPlayer and not Animator);
        mPlayers.ForEach(player => player.Enabled = false);
        SceneObject.GetInChildren(mParticles, inactive: true);
        mParticles.ForEach(system => system.Pause(withChildren: false));
        SceneObject.GetInChildren(mTrails, inactive: true);
    }
}
