using System.Diagnostics;
using Kestrun.Tests.Components;

namespace Kestrun.Tests.Entities;

/// <summary>What a crowd of fighters before the camera costs in each frame.</summary>
public sealed class CrowdPerformanceTests : StageTest
{
    private const int FEW = 25, MANY = 200;
    /// <summary>Costs that grew with the square of the number would come to 64 times as much.</summary>
    private const int MOST_TIMES = 32;

    public CrowdPerformanceTests()
    {
        OpenBundles("resources_prefab*");
        Battle.CreateGroundAndCamera();
    }

    /// <summary>They look about, scratch themselves and stand again.</summary>
    [Fact]
    public void Who_has_nothing_to_do_leaves_nothing_for_the_collector()
    {
        Battle crowd = Gather(FEW);
        for (int i = 0; i < 3; i++)
        {
            crowd.PlayIdleMotions();
            Step(600);
        }
        long before = GC.GetAllocatedBytesForCurrentThread();
        crowd.PlayIdleMotions();
        Step(600);
        Assert.Equal(0, GC.GetAllocatedBytesForCurrentThread() - before);
    }

    /// <summary>
    /// The quickest frame of each crowd counts: one in which nobody scratches himself, and the machine has nothing else to do. It may
    /// take a while to come, and the first second is slower, for code that runs often is compiled anew.
    /// </summary>
    [Fact]
    public void Eight_times_as_many_cost_some_eight_times_as_much()
    {
        Gather(FEW);
        Step(100);
        double few = FindQuickest(2000);
        Scene.DoChangeBefore();
        Scene.DoChangeAfter();

        Gather(MANY);
        Step(100);
        double many = double.MaxValue;
        for (int i = 0; i < 500 && many > MOST_TIMES * few; i++)
            many = Math.Min(many, FindQuickest(20));
        Assert.True(many <= MOST_TIMES * few, $"{many / few:F0} times as much");
    }

    private Battle Gather(int fighters) =>
        new(Scene, holds => Until(holds, "a fighter"), fighters / 5, fighters * 4 / 5, life: 500, seed: 1);

    private double FindQuickest(int frames)
    {
        double quickest = double.MaxValue;
        for (int i = 0; i < frames; i++)
        {
            long start = Stopwatch.GetTimestamp();
            Step();
            quickest = Math.Min(quickest, Stopwatch.GetElapsedTime(start).TotalMicroseconds);
        }
        return quickest;
    }
}
