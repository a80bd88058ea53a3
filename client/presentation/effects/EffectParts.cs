using Engine;

namespace Kestrun.Com;

/// <summary>
/// The particles, animations and trails in an effect's object. They are started and paused together. Other code may
/// destroy some of them earlier than the others.
/// </summary>
internal sealed class EffectParts
{
    private readonly List<ParticleSystem> mParticles = [];
    private readonly List<AnimationPlayer> mPlayers = [];
    private readonly List<Animator> mAnimators = [];
    private readonly List<TrailRenderer> mTrails = [];
    /// <summary>The parts that start later than the effect.</summary>
    private readonly List<SfxDelay> mDelays = [];
    private readonly List<ParticleAmount> mAmounts = [];

    /// <summary>Collects the parts of an effect's object, and releases those of the previous one.</summary>
    public void SetObject(SceneObject effectObject)
    {
        Release();
        List<Component> all = GetActiveComponents(effectObject);
        mParticles.AddRange(all.OfType<ParticleSystem>());
        mPlayers.AddRange(all.OfType<AnimationPlayer>());
        mAnimators.AddRange(all.OfType<Animator>());
        mTrails.AddRange(all.OfType<TrailRenderer>());
        mDelays.AddRange(all.OfType<SfxDelay>());
        mParticles.ForEach(system => mAmounts.Add(new(system)));
    }

    /// <summary>
    /// Lists the components of an effect's active objects. Objects that start later are included, although they are still
    /// inactive.
    /// </summary>
    public static List<Component> GetActiveComponents(SceneObject effectObject)
    {
        List<Component> all = [];
        List<Component> partComponents = [];
        Visit(effectObject);
        return all;

        void Visit(SceneObject part)
        {
            part.GetComponents(partComponents);
            bool isUsed = part.ActiveSelf || partComponents.Exists(component => component is SfxDelay { IsWaiting: true });
            if (!isUsed)
                return;
            all.AddRange(partComponents);
            for (int i = 0; i < part.Transform.ChildCount; i++)
                Visit(part.Transform.GetChild(i).SceneObject);
        }
    }

    /// <summary>
    /// Restores the original settings of all parts, because the object may be used again for another effect.
    /// </summary>
    public void Release()
    {
        SetParticlePercent(100);
        ForEach(mDelays, static part => part.IsPaused = false);
        mParticles.Clear();
        mPlayers.Clear();
        mAnimators.Clear();
        mTrails.Clear();
        mDelays.Clear();
        mAmounts.Clear();
    }

    /// <summary>Sets the number of particles, in percent of the template's number.</summary>
    public void SetParticlePercent(int percent) => mAmounts.ForEach(amount => amount.SetPercent(percent));

    public void Play()
    {
        Continue();
        ForEach(mPlayers, static player => player.StopClips());
        ForEach(mPlayers, static player => player.PlayClip());
        ForEach(mAnimators, static animator => animator.Play(animator.Clip.OrNull()?.Name ?? ""));
        // Clear the trails; otherwise they would lead from the effect's previous position to the new one.
        ForEach(mTrails, static trail => trail.Clear());
        ForEach(mDelays, static part => part.Restart());
    }

    /// <summary>
    /// Stops all movement, and creates no more particles. Existing particles continue to the end of their lifetime.
    /// </summary>
    public void Pause()
    {
        SetSpeed(0);
        ForEach(mDelays, static part => part.IsPaused = true);
        ForEach(mParticles, static system => system.StopEffect(withChildren: false));
    }

    public void Continue()
    {
        SetSpeed(1);
        ForEach(mDelays, static part => part.IsPaused = false);
        ForEach(mParticles, static system => system.PlayEffect(withChildren: false));
    }

    /// <summary>Shows the effect as it looks this many seconds after its start.</summary>
    public void Sample(float time)
    {
        ForEach(mPlayers, player => SampleClips(player.SceneObject, time));
        ForEach(mAnimators, animator => SampleClips(animator.SceneObject, time));
        ForEach(mParticles, system =>
        {
            // Skip inactive particle systems, because they would later appear with frozen particles.
            if (system.SceneObject.ActiveInHierarchy)
                system.Simulate(time);
        });
    }

    private static void SampleClips(SceneObject animatedObject, float time)
    {
        foreach (AnimationClip clip in CommonHelper.GetAnimationClips(animatedObject))
            clip.Sample(animatedObject, time);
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

    private static void ForEach<T>(List<T> parts, Action<T> action) where T : Component
    {
        foreach (T part in parts)
            if (part != null)
                action(part);
    }
}
