/*
 * Tests particle systems and trails by advancing the engine in fixed steps and then reading
 * counts, times and bounds. xUnit creates a new instance for each test, so every test configures
 * its own fresh mSystem and then calls Step. Nothing moves between those calls, which is why the
 * expected numbers can be worked out from rate, life, duration and the number of steps. The last
 * tests also use the template reader and the TrailRenderer, and check that running effects
 * allocate no memory.
 */
using Xunit;

namespace Engine.Tests.Effects;

public sealed class ParticleTests : WorldTest
{
    /// <summary>
    /// 0.1f is not exact in binary, so a sum of steps can land just beside a round time. Keep event
    /// times off the frame limits, or compare with a range.
    /// </summary>
    private const float TENTH_SECOND = 0.1f;

    private readonly ParticleSystem mSystem = new SceneObject("effect", typeof(ParticleSystem)).GetComponent<ParticleSystem>()!;

    [Fact]
    public void Particles_appear_at_the_rate_and_disappear_after_their_life()
    {
        mSystem.RateOverTime = 100;
        mSystem.StartLife = 0.5f;
        mSystem.Duration = 1;
        mSystem.Loop = false;

        // 0.4 seconds × 100 particles.
        Step(4, TENTH_SECOND);
        Assert.InRange(mSystem.ParticleCount, 39, 41);

        // After 0.5 seconds, as many particles disappear as new ones appear.
        Step(5, TENTH_SECOND);
        Assert.InRange(mSystem.ParticleCount, 49, 51);

        // Emission ends at 1.0 seconds and the last particles live until 1.5. These steps lead to
        // 1.6, past both limits.
        Step(7, TENTH_SECOND);
        Assert.Equal(0, mSystem.ParticleCount);
        Assert.False(mSystem.IsAlive);
        Assert.False(mSystem.IsPlaying);
    }

    [Fact]
    public void Bursts_happen_at_their_times_in_each_loop()
    {
        mSystem.RateOverTime = 0;
        // The life is far longer than the test, so no particle disappears and the count is the sum
        // of the bursts so far.
        mSystem.StartLife = 100;
        // The duration is no multiple of the step, so the loop starts again clearly inside a
        // frame.
        mSystem.Duration = 1.05f;
        // 5 particles at the start, and 2 after 0.45 and 0.65 seconds.
        mSystem.Bursts = [new(0, 5), new(0.45f, 2, Repeats: 1, Interval: 0.2f)];

        int[] counts = new int[12];
        for (int i = 0; i < counts.Length; i++)
        {
            Step(1, TENTH_SECOND);
            counts[i] = mSystem.ParticleCount;
        }

        // The second loop begins in the frame that ends after 1.1 seconds.
        Assert.Equal([5, 5, 5, 5, 7, 7, 9, 9, 9, 9, 14, 14], counts);
    }

    [Fact]
    public void Bursts_stop_at_the_maximum_number_of_particles()
    {
        mSystem.RateOverTime = 0;
        mSystem.StartLife = 100;
        // At the start of each second, ten particles are due.
        mSystem.Duration = 1;
        mSystem.Bursts = [new(0, 10)];
        // The 25 steps contain the loop starts at 0, 1 and 2 seconds, so 30 particles are due. The
        // second burst can add only 5 of its 10 and the third none.
        mSystem.MaxParticles = 15;

        Step(25, TENTH_SECOND);

        Assert.Equal(15, mSystem.ParticleCount);
    }

    [Theory]
    [InlineData(1e9f)]
    [InlineData(float.PositiveInfinity)]
    public void A_system_that_is_moved_far_away_emits_no_more_than_the_maximum(float x)
    {
        mSystem.RateOverTime = 0;
        // At 10 particles per unit, a move of 1e9 units asks for 1e10 particles, which is more
        // than an int can hold. The infinite move has no finite number at all.
        mSystem.RateOverDistance = 10;
        mSystem.StartLife = 100;
        mSystem.MaxParticles = 50;
        Step(2, TENTH_SECOND);

        mSystem.Transform.Position = new(x, 0, 0);
        Step(1, TENTH_SECOND);

        Assert.Equal(50, mSystem.ParticleCount);
    }

    [Fact]
    public void A_disabled_system_still_advances_and_ends()
    {
        mSystem.RateOverTime = 10;
        mSystem.StartLife = 1;
        mSystem.Duration = 1;
        mSystem.Loop = false;
        Step(5, TENTH_SECOND);

        mSystem.Enabled = false;
        // The total is now 2.1 seconds: emission ends at 1 and the last particle at 2. If
        // disabling froze the system, it would still be alive here.
        Step(16, TENTH_SECOND);

        Assert.False(mSystem.IsAlive);
    }

    [Fact]
    public void Pausing_stops_particles_and_time_until_the_effect_is_played_again()
    {
        mSystem.RateOverTime = 10;
        mSystem.StartLife = 1;
        Step(5, TENTH_SECOND);
        int count = mSystem.ParticleCount;

        mSystem.Pause();
        // These 2 seconds are longer than a particle's life, so particles that aged during the
        // pause would be missing from the count.
        Step(20, TENTH_SECOND);
        Assert.Equal(count, mSystem.ParticleCount);
        Assert.True(mSystem.IsPaused);
        Assert.False(mSystem.IsPlaying);

        mSystem.PlayEffect();
        // The time is still that of the 5 steps before the pause, because PlayEffect resumes a
        // paused effect and doesn't restart it.
        Assert.Equal(0.5f, mSystem.Time, 3);
        Assert.True(mSystem.IsPlaying);
    }

    [Fact]
    public void Stopping_ends_the_emission_but_existing_particles_live_on()
    {
        mSystem.RateOverTime = 10;
        mSystem.StartLife = 1;
        Step(5, TENTH_SECOND);
        int count = mSystem.ParticleCount;

        mSystem.StopEffect();
        Step(5, TENTH_SECOND);
        // The upper limit shows that nothing new was emitted, and the lower one that the younger
        // particles are still there.
        Assert.InRange(mSystem.ParticleCount, 1, count);
        // This leads to 1.6 seconds. A particle emitted just before the stop at 0.5 is gone by
        // 1.5.
        Step(6, TENTH_SECOND);
        Assert.False(mSystem.IsAlive);

        // Playing it again starts from the beginning.
        mSystem.PlayEffect();
        Step(2, TENTH_SECOND);
        Assert.Equal(0.2f, mSystem.Time, 3);
    }

    [Fact]
    public void An_effect_that_is_activated_again_starts_from_the_beginning()
    {
        mSystem.Bursts = [new(0, 5)];
        mSystem.RateOverTime = 0;
        Step(3, TENTH_SECOND);
        // The next activation must also end this pause.
        mSystem.Pause();

        mSystem.SceneObject.SetActive(false);
        Assert.False(mSystem.IsAlive);

        mSystem.SceneObject.SetActive(true);
        Step(1, TENTH_SECOND);
        // A count of 10 would mean that the old particles survived, and a time of 0.4 that the
        // clock ran on.
        Assert.Equal(5, mSystem.ParticleCount);
        Assert.Equal(0.1f, mSystem.Time, 3);
    }

    [Fact]
    public void Simulating_to_the_same_time_gives_the_same_particles()
    {
        mSystem.Seed = 3;
        // Speed and life are ranges, so the bounds and the count depend on the random values. They
        // can only match if the seed makes these repeat.
        mSystem.StartSpeed = new(1, 5);
        mSystem.StartLife = new(0.5f, 2);

        mSystem.Simulate(1.5f);
        Bounds bounds = mSystem.Bounds;
        int count = mSystem.ParticleCount;

        // Go back to an earlier time, and then to the same one again.
        mSystem.Simulate(0.7f);
        mSystem.Simulate(1.5f);

        Assert.Equal(bounds, mSystem.Bounds);
        Assert.Equal(count, mSystem.ParticleCount);
        // The effect must stay as it is at this time.
        Assert.True(mSystem.IsPaused);
    }

    [Theory]
    [InlineData(ParticleSpace.Local, 10)]
    [InlineData(ParticleSpace.World, 0)]
    public void Only_particles_in_local_space_move_with_their_system(ParticleSpace space, float expectedX)
    {
        mSystem.Space = space;
        mSystem.RateOverTime = 0;
        mSystem.Bursts = [new(0, 1)];
        mSystem.Shape = ParticleShape.Point;
        // A single particle without speed stays where it was emitted, so the centre of the bounds
        // shows its position.
        mSystem.StartSpeed = 0;
        Step();

        mSystem.Transform.Position = new(10, 0, 0);
        Step();

        Assert.Equal(expectedX, mSystem.Bounds.Center.X, 3);
    }

    [Fact]
    public void An_effect_can_be_written_as_a_template_file()
    {
        // The path only selects the reader by its extension. No such file has to exist.
        var system = new Content().Parse<Template>("effect.prefab", """
            { "components": [ { "type": "ParticleSystem", "loop": false, "startSpeed": [1, 3], "startSize": 0.5, "shape": "Sphere",
                "bursts": [ { "count": [20, 30] }, { "time": 0.5, "count": 4, "repeats": 2, "interval": 0.2 } ],
                "startColors": ["E0B15A", "F3E6C8"], "colorOverLife": ["FFFFFF", "FFFFFF00"], "sizeOverLife": [1, 0] } ] }
            """).Instantiate().GetComponent<ParticleSystem>()!;

        // The first burst has no "time" in the text and gets 0. A single number, such as the count
        // 4, becomes a range with two equal ends.
        Assert.Equal([new(0, new(20, 30)), new(0.5f, 4, Repeats: 2, Interval: 0.2f)], system.Bursts);
        Assert.Equal(new FloatRange(1, 3), system.StartSpeed);
        Assert.Equal(new FloatRange(0.5f, 0.5f), system.StartSize);
        // The first burst, and perhaps a particle from the default rate.
        Step();
        Assert.InRange(system.ParticleCount, 20, 31);
    }

    [Fact]
    public void A_trail_follows_its_object_and_disappears_when_the_object_stops()
    {
        var trail = new SceneObject("trail").AddComponent<TrailRenderer>();
        trail.Seconds = 0.5f;
        // Without a width at the head, the bounds end exactly at its position, so the maximum can
        // be compared with 10.
        trail.StartWidth = 0;
        for (int x = 1; x <= 10; x++)
        {
            trail.Transform.Position = new(x, 0, 0);
            Step(1, TENTH_SECOND);
        }
        // The trail consists of the positions in the last 5 frames.
        Assert.Equal(6, trail.Bounds.Min.X, 0.5f);
        Assert.Equal(10, trail.Bounds.Max.X);

        // After 0.6 seconds without movement, all older points have passed the limit of 0.5
        // seconds and only the current position is left.
        Step(6, TENTH_SECOND);
        Assert.Equal(10, trail.Bounds.Min.X);
    }

    [Fact]
    public void Particles_and_trails_allocate_nothing()
    {
        mSystem.RateOverTime = 1000;
        // About 200 particles are alive at a time, and new ones constantly replace old ones, so
        // the measured frames include both emission and removal.
        mSystem.StartLife = 0.2f;
        var trail = new SceneObject("trail").AddComponent<TrailRenderer>();

        Allocations.AssertNone(() =>
        {
            trail.Transform.Position += Vector3.UnitX;
            Host.Step();
        });
    }
}
