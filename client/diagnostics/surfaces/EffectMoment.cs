using Engine;
using Kestrun.Effect;

/// <summary>
/// Holds the effect on its object still, as it looks some time after it began. What chance decides is the same for all, so
/// that several moments belong together.
/// </summary>
public sealed class EffectMoment : Behaviour
{
    private const int SEED = 1;

    /// <summary>Seconds.</summary>
    public float time;

    protected override void OnStart()
    {
        List<ParticleSystem> all = [];
        SceneObject.GetInChildren(all, inactive: true);
        foreach (ParticleSystem particles in all)
        {
            particles.Seed = SEED;
            particles.PlayEffect(withChildren: false);
        }
        SceneObject.GetOrAdd<EditorEffect>().Sample(time);
    }
}
