using Engine;

namespace Kestrun.Effect;

/// <summary>Holds an effect still, so that those who make it can look at any moment of it.</summary>
public sealed class EditorEffect : Behaviour
{
    private readonly List<Behaviour> mPlayers = [];
    private readonly List<ParticleSystem> mParticles = [];
    private readonly List<TrailRenderer> mTrails = [];
    /// <summary>Parts that come later than the rest.</summary>
    private readonly List<SfxDelay> mLate = [];
    private bool mIsHeld;

    /// <param name="animOnly">Leaves particles as they are.</param>
    public void Sample(float time, bool animOnly = false)
    {
        Hold();
        foreach (SfxDelay part in mLate)
            part.SceneObject.SetActive(time >= StartOf(part.Transform));
        foreach (Behaviour player in mPlayers)
            foreach (AnimationClip clip in CommonHelper.GetAnimationClips(player.SceneObject))
                clip.Sample(player.SceneObject, time - StartOf(player.Transform));
        if (!animOnly)
            mParticles.ForEach(system => system.Simulate(time - StartOf(system.Transform), withChildren: false));
    }

    /// <summary>Seconds that its longest part takes.</summary>
    [Given]
    public float GetDuration()
    {
        Hold();
        IEnumerable<float> clips = mPlayers
            .SelectMany(player => CommonHelper.GetAnimationClips(player.SceneObject))
            .Select(clip => clip.Length);
        return clips.Concat(mParticles.Select(system => system.Duration)).DefaultIfEmpty().Max();
    }

    public void Scale(float factor) => Transform.LocalScale *= factor;

    [Given]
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
        SceneObject.GetInChildren(mLate, inactive: true);
        foreach (SfxDelay part in mLate)
        {
            part.Enabled = false;
            part.StopRoutines();
        }
    }

    /// <summary>When a part begins, in seconds after the effect itself.</summary>
    private float StartOf(Transform part)
    {
        float start = 0;
        foreach (SfxDelay late in mLate)
            if (part.IsChildOf(late.Transform))
                start += Math.Max(late.delayTime, 0);
        return start;
    }
}
