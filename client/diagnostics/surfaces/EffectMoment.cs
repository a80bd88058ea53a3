using Engine;
using Kestrun.Effect;

/// <summary>
/// Shows the effect on its object as it looks some time after its start, and keeps it in this state. The random numbers
/// are the same for all objects, so that several objects can show different stages of the same effect.
/// </summary>
public sealed class EffectMoment : Behaviour
{
    private const int SEED = 1;

    /// <summary>The moment that is shown, in seconds after the start of the effect.</summary>
    public float time;

    protected override void OnStart()
    {
        List<ParticleSystem> particleSystems = [];
        SceneObject.GetInChildren(particleSystems, inactive: true);
        foreach (ParticleSystem particles in particleSystems)
        {
            particles.Seed = SEED;
            particles.PlayEffect(withChildren: false);
        }
        SceneObject.GetOrAdd<EditorEffect>().Sample(time);
    }
}
