using Engine;

namespace Kestrun.Com;

/// <summary>What moves in an effect's object, played as one. Some of it may vanish before the rest.</summary>
internal sealed class EffectParts
{
    private readonly List<ParticleSystem> mParticles = [];
    private readonly List<AnimationPlayer> mPlayers = [];
    private readonly List<Animator> mAnimators = [];
    private readonly List<TrailRenderer> mTrails = [];
    /// <summary>Those that come later than the rest.</summary>
    private readonly List<SfxDelay> mLate = [];
    private readonly List<ParticleAmount> mAmounts = [];

    /// <summary>The effect's object may be another one than before.</summary>
    public void Take(SceneObject thing)
    {
        Leave();
        List<Component> all = Find(thing);
        mParticles.AddRange(all.OfType<ParticleSystem>());
        mPlayers.AddRange(all.OfType<AnimationPlayer>());
        mAnimators.AddRange(all.OfType<Animator>());
        mTrails.AddRange(all.OfType<TrailRenderer>());
        mLate.AddRange(all.OfType<SfxDelay>());
        mParticles.ForEach(system => mAmounts.Add(new(system)));
    }

    /// <summary>What comes later than the rest belongs to the effect, but nothing that its template has switched off.</summary>
    public static List<Component> Find(SceneObject thing)
    {
        List<Component> all = [], own = [];
        Visit(thing);
        return all;

        void Visit(SceneObject part)
        {
            part.GetComponents(own);
            if (!part.ActiveSelf && !own.Exists(component => component is SfxDelay { IsComing: true }))
                return;
            all.AddRange(own);
            for (int i = 0; i < part.Transform.ChildCount; i++)
                Visit(part.Transform.GetChild(i).SceneObject);
        }
    }

    /// <summary>Whoever gets the object next finds it as it came.</summary>
    public void Leave()
    {
        SetAmount(100);
        Each(mLate, static part => part.IsPaused = false);
        mParticles.Clear();
        mPlayers.Clear();
        mAnimators.Clear();
        mTrails.Clear();
        mLate.Clear();
        mAmounts.Clear();
    }

    /// <summary>How many of its particles an effect has, in percent.</summary>
    public void SetAmount(int percent) => mAmounts.ForEach(amount => amount.Set(percent));

    public void Play()
    {
        Continue();
        Each(mPlayers, static player => player.StopClips());
        Each(mPlayers, static player => player.PlayClip());
        Each(mAnimators, static animator => animator.Play(animator.Clip.OrNull()?.Name ?? ""));
        // No band leads here from where the effect was before.
        Each(mTrails, static trail => trail.Clear());
        Each(mLate, static part => part.Restart());
    }

    /// <summary>Nothing new comes, and what moves stands still. Particles that are there live on.</summary>
    public void Pause()
    {
        SetSpeed(0);
        Each(mLate, static part => part.IsPaused = true);
        Each(mParticles, static system => system.StopEffect(withChildren: false));
    }

    public void Continue()
    {
        SetSpeed(1);
        Each(mLate, static part => part.IsPaused = false);
        Each(mParticles, static system => system.PlayEffect(withChildren: false));
    }

    /// <summary>Shows what it looks like so many seconds after its start.</summary>
    public void Sample(float time)
    {
        Each(mPlayers, player => Pose(player.SceneObject, time));
        Each(mAnimators, animator => Pose(animator.SceneObject, time));
        Each(mParticles, system =>
        {
            // One that hasn't come yet would come as a still picture.
            if (system.SceneObject.ActiveInHierarchy)
                system.Simulate(time);
        });
    }

    private static void Pose(SceneObject thing, float time)
    {
        foreach (AnimationClip clip in CommonHelper.GetAnimationClips(thing))
            clip.Sample(thing, time);
    }

    private void SetSpeed(float speed)
    {
        foreach (AnimationPlayer player in mPlayers)
            if (player != null)
                foreach (AnimationState state in player)
                    state.Speed = speed;
        foreach (Animator animator in mAnimators)
            if (animator != null)
                animator.Speed = speed;
    }

    private static void Each<T>(List<T> parts, Action<T> action) where T : Component
    {
        foreach (T part in parts)
            if (part != null)
                action(part);
    }
}
