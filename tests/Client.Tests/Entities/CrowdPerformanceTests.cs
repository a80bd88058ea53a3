using System.Diagnostics;
using Kestrun.Tests.Components;

namespace Kestrun.Tests.Entities;

/// <summary>The time and memory that a crowd of fighters in front of the camera needs in each frame.</summary>
public sealed class CrowdPerformanceTests : StageTest
{
    private const int SMALL_CROWD = 25;
    private const int LARGE_CROWD = 200;
    /// <summary>
    /// The large crowd has 8 times as many fighters. It may take up to this many times as long as the small one. If the
    /// time increased with the square of the number, it would be 64 times.
    /// </summary>
    private const int MAX_FACTOR = 32;

    public CrowdPerformanceTests()
    {
        OpenBundles("resources_prefab*");
        Battle.CreateGroundAndCamera();
    }

    [Fact]
    public void Fighters_that_only_play_idle_motions_allocate_nothing()
    {
        // In 600 frames, the motion ends and the fighters stand again.
        const int FRAMES = 600;
        Battle crowd = CreateCrowd(SMALL_CROWD);
        for (int i = 0; i < 3; i++)
        {
            crowd.PlayIdleMotions();
            Step(FRAMES);
        }

        long before = GC.GetAllocatedBytesForCurrentThread();
        crowd.PlayIdleMotions();
        Step(FRAMES);

        Assert.Equal(0, GC.GetAllocatedBytesForCurrentThread() - before);
    }

    /// <summary>
    /// Compares the fastest frame of each crowd, because in other frames the machine may be busy with something else. It can
    /// take a while until there is such a frame. Besides, the first second is slower, because the runtime still compiles
    /// frequent code again.
    /// </summary>
    [Fact]
    public void The_time_for_a_frame_does_not_grow_much_faster_than_the_number_of_fighters()
    {
        CreateCrowd(SMALL_CROWD);
        Step(100);
        double smallCrowdTime = MeasureFastestFrame(2000);
        // Remove the small crowd.
        Scene.DoChangeBefore();
        Scene.DoChangeAfter();

        CreateCrowd(LARGE_CROWD);
        Step(100);
        double limit = MAX_FACTOR * smallCrowdTime;
        double largeCrowdTime = double.MaxValue;
        for (int i = 0; i < 500 && largeCrowdTime > limit; i++)
            largeCrowdTime = Math.Min(largeCrowdTime, MeasureFastestFrame(20));

        Assert.True(largeCrowdTime <= limit, $"{largeCrowdTime / smallCrowdTime:F0} times as long");
    }

    private Battle CreateCrowd(int fighters) => new(
        Scene, condition => Until(condition, "a fighter"), players: fighters / 5, monsters: fighters * 4 / 5, health: 500, seed: 1);

    /// <summary>Runs frames, and returns the time of the fastest one in microseconds.</summary>
    private double MeasureFastestFrame(int frames)
    {
        double fastest = double.MaxValue;
        for (int i = 0; i < frames; i++)
        {
            long start = Stopwatch.GetTimestamp();
            Step();
            fastest = Math.Min(fastest, Stopwatch.GetElapsedTime(start).TotalMicroseconds);
        }
        return fastest;
    }
}
