using Kestrun.Tests.Components;

namespace Kestrun.Tests;

public sealed class WideValleyTests : StageTest
{
    [Fact]
    public void Who_crosses_a_land_ten_times_as_wide_sees_no_hole_and_carries_no_more_with_him()
    {
        Open("resources_prefab*", "resources_shader*", "scene_valley");
        var valley = new WideValley(Stage, () => Step());
        long first = 0;
        int most = 0;
        for (int copy = 0; copy < WideValley.COPIES - 2; copy++)
        {
            for (int frame = 0; frame < WideValley.FRAMES; frame++)
            {
                valley.Run();
                valley.LookForHoles();
            }
            long now = GC.GetTotalMemory(true) >> 20;
            first = copy == 1 ? now : first;
            most = Math.Max(most, valley.Shown);
            Assert.InRange(now, 0, copy > 1 ? first + 4 : long.MaxValue);
        }
        Assert.InRange(valley.NearestHole, 75, float.PositiveInfinity);
        // Of 830.
        Assert.InRange(most, 50, 250);
    }
}
