using Xunit;

namespace Engine.Tests.Effects;

public sealed class ParticleTests : WorldTest
{
    private const float FRAME = 0.1f;

    private readonly ParticleSystem mSystem = new SceneObject("effect", typeof(ParticleSystem)).GetComponent<ParticleSystem>()!;

    [Fact]
    public void Particles_come_at_their_rate_and_go_at_the_end_of_their_life()
    {
        (mSystem.RateOverTime, mSystem.StartLife, mSystem.Duration, mSystem.Loop) = (100, 0.5f, 1, false);
        Step(4, FRAME);
        Assert.InRange(mSystem.ParticleCount, 39, 41);
        Step(5, FRAME);
        Assert.InRange(mSystem.ParticleCount, 49, 51);
        Step(7, FRAME);
        Assert.Equal((0, false, false), (mSystem.ParticleCount, mSystem.IsAlive, mSystem.IsPlaying));
    }

    [Fact]
    public void Bursts_come_at_their_times_again_in_each_loop()
    {
        (mSystem.RateOverTime, mSystem.StartLife, mSystem.Duration) = (0, 100, 1.05f);
        mSystem.Bursts = [new(0, 5), new(0.45f, 2, Repeats: 1, Interval: 0.2f)];
        int[] counts = new int[12];
        for (int i = 0; i < counts.Length; i++)
        {
            Step(1, FRAME);
            counts[i] = mSystem.ParticleCount;
        }
        Assert.Equal([5, 5, 5, 5, 7, 7, 9, 9, 9, 9, 14, 14], counts);
        mSystem.MaxParticles = 15;
        Step(10, FRAME);
        Assert.Equal(15, mSystem.ParticleCount);
    }

    [Theory]
    [InlineData(1e9f)]
    [InlineData(float.PositiveInfinity)]
    public void Whoever_is_put_far_away_leaves_only_as_many_on_the_way_as_there_can_be(float x)
    {
        (mSystem.RateOverTime, mSystem.RateOverDistance, mSystem.StartLife, mSystem.MaxParticles) = (0, 10, 100, 50);
        Step(2, FRAME);
        mSystem.Transform.Position = new(x, 0, 0);
        Step(1, FRAME);
        Assert.Equal(50, mSystem.ParticleCount);
    }

    [Fact]
    public void Hidden_particles_live_on()
    {
        (mSystem.RateOverTime, mSystem.StartLife, mSystem.Duration, mSystem.Loop) = (10, 1, 1, false);
        Step(5, FRAME);
        mSystem.Enabled = false;
        Step(16, FRAME);
        Assert.False(mSystem.IsAlive);
    }

    [Fact]
    public void Stopped_particles_age_on_and_paused_ones_wait()
    {
        (mSystem.RateOverTime, mSystem.StartLife) = (10, 1);
        Step(5, FRAME);
        int count = mSystem.ParticleCount;
        mSystem.Pause();
        Step(20, FRAME);
        Assert.Equal((count, true, false), (mSystem.ParticleCount, mSystem.IsPaused, mSystem.IsPlaying));
        mSystem.PlayEffect();
        Assert.Equal((0.5f, true), (MathF.Round(mSystem.Time, 3), mSystem.IsPlaying));
        mSystem.StopEffect();
        Step(5, FRAME);
        Assert.InRange(mSystem.ParticleCount, 1, count);
        Step(6, FRAME);
        Assert.False(mSystem.IsAlive);
        mSystem.PlayEffect();
        Step(2, FRAME);
        Assert.Equal(0.2f, mSystem.Time, 3);
    }

    [Fact]
    public void Switched_on_again_an_effect_begins_anew()
    {
        mSystem.Bursts = [new(0, 5)];
        mSystem.RateOverTime = 0;
        Step(3, FRAME);
        mSystem.Pause();
        mSystem.SceneObject.SetActive(false);
        Assert.False(mSystem.IsAlive);
        mSystem.SceneObject.SetActive(true);
        Step(1, FRAME);
        Assert.Equal((5, 0.1f), (mSystem.ParticleCount, MathF.Round(mSystem.Time, 3)));
    }

    /// <summary>An effect can be looked at in any moment, and looks the same each time.</summary>
    [Fact]
    public void Simulated_to_a_time_the_same_picture_stands_again()
    {
        (mSystem.Seed, mSystem.StartSpeed, mSystem.StartLife) = (3, new(1, 5), new(0.5f, 2));
        mSystem.Simulate(1.5f);
        Bounds first = mSystem.Bounds;
        int count = mSystem.ParticleCount;
        mSystem.Simulate(0.7f);
        mSystem.Simulate(1.5f);
        Assert.Equal((first, count, true), (mSystem.Bounds, mSystem.ParticleCount, mSystem.IsPaused));
    }

    [Theory]
    [InlineData(ParticleSpace.Local, 10)]
    [InlineData(ParticleSpace.World, 0)]
    public void Particles_follow_their_object_or_stay_behind(ParticleSpace space, float x)
    {
        (mSystem.Space, mSystem.RateOverTime, mSystem.Bursts, mSystem.Shape) = (space, 0, [new(0, 1)], ParticleShape.Point);
        mSystem.StartSpeed = 0;
        Step();
        mSystem.Transform.Position = new(10, 0, 0);
        Step();
        Assert.Equal(x, mSystem.Bounds.Center.X, 3);
    }

    /// <summary>As an effect's author writes it.</summary>
    [Fact]
    public void A_template_describes_an_effect()
    {
        var content = new Content();
        var system = content.Parse<Template>("effect.prefab", """
            { "components": [ { "type": "ParticleSystem", "loop": false, "startSpeed": [1, 3], "startSize": 0.5, "shape": "Sphere",
                "bursts": [ { "count": [20, 30] }, { "time": 0.5, "count": 4, "repeats": 2, "interval": 0.2 } ],
                "startColors": ["E0B15A", "F3E6C8"], "colorOverLife": ["FFFFFF", "FFFFFF00"], "sizeOverLife": [1, 0] } ] }
            """).Instantiate().GetComponent<ParticleSystem>()!;
        Assert.Equal([new(0, new(20, 30)), new(0.5f, 4, 2, 0.2f)], system.Bursts);
        Assert.Equal((new FloatRange(1, 3), new FloatRange(0.5f, 0.5f)), (system.StartSpeed, system.StartSize));
        Step();
        Assert.InRange(system.ParticleCount, 20, 31);
    }

    [Fact]
    public void A_trail_follows_its_object_and_fades_when_that_rests()
    {
        var trail = new SceneObject("trail").AddComponent<TrailRenderer>();
        (trail.Seconds, trail.StartWidth) = (0.5f, 0);
        for (int i = 1; i <= 10; i++)
        {
            trail.Transform.Position = new(i, 0, 0);
            Step(1, FRAME);
        }
        Assert.Equal((6, 10), (MathF.Round(trail.Bounds.Min.X), trail.Bounds.Max.X));
        Step(6, FRAME);
        Assert.Equal(10, trail.Bounds.Min.X);
    }

    [Fact]
    public void Effects_live_without_allocating()
    {
        (mSystem.RateOverTime, mSystem.StartLife) = (1000, 0.2f);
        var trail = new SceneObject("trail").AddComponent<TrailRenderer>();
        Allocations.AssertNone(() =>
        {
            trail.Transform.Position += Vector3.UnitX;
            Host.Step();
        });
    }
}
