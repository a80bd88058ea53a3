using Engine;
using Kestrun.Config;
using Kestrun.Tests.Components;

namespace Kestrun.Tests.Presentation;

public sealed class SampleEffectsTests : StageTest
{
    /// <summary>One whose particles outlive it would vanish before the player's eyes.</summary>
    [Fact]
    public void Every_effect_of_the_sample_game_has_faded_when_its_time_is_over()
    {
        Open("resources_prefab*", "resources_shader*");
        List<string> cutOff = [];
        foreach (EffectConfig row in ConfigHelper.GetConfigs(ResourceDefine.EffectCfg).Cast<EffectConfig>())
        {
            ModelConfig model = ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, row.modelId)!;
            SceneObject thing = ResourceHelper.LoadGoInstance(model.modelPath!)!;
            var systems = new List<ParticleSystem>();
            thing.GetInChildren(systems, inactive: true);
            cutOff.AddRange(systems
                .Where(system => row.duration > 0 && EndOf(system) > row.duration + 0.001f)
                .Select(system => $"{row.effectId} {system.Name}: {EndOf(system)}"));
            EngineObject.DestroyNow(thing);
        }
        Assert.True(cutOff.Count == 0, string.Join(", ", cutOff));
    }

    /// <summary>Seconds until the last particle has gone, at the latest.</summary>
    private static float EndOf(ParticleSystem system)
    {
        if (system.Loop)
            return float.PositiveInfinity;
        float last = system.RateOverTime > 0 || system.RateOverDistance > 0 ? system.Duration : 0;
        foreach (ParticleBurst burst in system.Bursts)
            last = Math.Max(last, burst.Time + burst.Repeats * burst.Interval);
        SfxDelay? delay = system.Transform.Parent.OrNull()?.GetComponent<SfxDelay>();
        return system.Delay + last + system.StartLife.Max + (delay == null ? 0 : delay.delayTime);
    }
}
