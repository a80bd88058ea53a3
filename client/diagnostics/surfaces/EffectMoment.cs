using Engine;
using Kestrun.Effect;

/// <summary>Holds the effect on its object still, as it looks some time after it began.</summary>
public sealed class EffectMoment : Behaviour
{
    /// <summary>Seconds.</summary>
    public float time;

    protected override void OnStart() => SceneObject.GetOrAdd<EditorEffect>().Sample(time);
}
