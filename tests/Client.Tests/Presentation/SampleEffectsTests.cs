/*
 * Checks that no particle outlives the configured duration of its effect. The test loads the model
 * of each effect row, and GetEndTime calculates from the settings of each particle system when its
 * last particle can disappear, so nothing is simulated. Effects that last too long are collected
 * and reported together.
 */
using Engine;
using Kestrun.Config;
using Kestrun.Tests.Components;

namespace Kestrun.Tests.Presentation;

public sealed class SampleEffectsTests : StageTest
{
    private const float TOLERANCE = 0.001f;

    /// <summary>Otherwise the player would see particles that disappear suddenly.</summary>
    [Fact]
    public void All_particles_of_an_effect_have_faded_out_when_its_duration_is_over()
    {
        OpenBundles("resources_prefab*", "resources_shader*");

        List<string> tooLong = [];
        foreach (EffectConfig row in ConfigHelper.GetConfigs(ResourceDefine.EffectCfg).Cast<EffectConfig>())
        {
            ModelConfig model = ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, row.modelId)!;
            SceneObject effectObject = ResourceHelper.LoadGoInstance(model.modelPath!)!;
            var systems = new List<ParticleSystem>();
            effectObject.GetInChildren(systems, inactive: true);
            foreach (ParticleSystem system in systems)
            {
                float endTime = GetEndTime(system);
                // A duration of 0 or less sets no limit. With a positive one, a looping system
                // fails, because its end time is infinite.
                if (row.duration > 0 && endTime > row.duration + TOLERANCE)
                    tooLong.Add($"{row.effectId} {system.Name}: {endTime}");
            }
            EngineObject.DestroyNow(effectObject);
        }

        Assert.True(tooLong.Count == 0, string.Join(", ", tooLong));
    }

    /// <summary>Returns the latest time at which the last particle can disappear, in seconds.</summary>
    private static float GetEndTime(ParticleSystem system)
    {
        if (system.Loop)
            return float.PositiveInfinity;

        bool isContinuous = system.RateOverTime > 0 || system.RateOverDistance > 0;
        float lastStart = isContinuous ? system.Duration : 0;
        // For example, a burst at 0.5 s with 3 repeats every 0.2 s starts its last particles at
        // 0.5 + 3 * 0.2 = 1.1 s.
        foreach (ParticleBurst burst in system.Bursts)
            lastStart = Math.Max(lastStart, burst.Time + burst.Repeats * burst.Interval);

        SfxDelay? delay = system.Transform.Parent.OrNull()?.GetComponent<SfxDelay>();
        float delayTime = delay == null ? 0 : delay.delayTime;
        return system.Delay + lastStart + system.StartLife.Max + delayTime;
    }
}
