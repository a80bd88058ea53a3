using Engine;
using Kestrun.Config;
using Kestrun.Tests.Components;

namespace Kestrun.Tests;

public sealed class WideValleyTests : StageTest
{
    [Fact]
    public void Who_crosses_a_land_ten_times_as_wide_sees_no_hole_and_carries_no_more_with_him()
    {
        OpenBundles("resources_prefab*", "resources_shader*", "scene_valley");
        // No frame waits here, so a slow disk alone would tear holes.
        var list = (Dictionary<string, KxConfig>)GlobalContext.streamcfgManager.LoadSceneConfig("scene/valley", nameof(SceneGoInfo));
        foreach (string prefab in list.Values.Select(thing => ((SceneGoInfo)thing).prefab!).Distinct())
            Run(GlobalContext.resMgr.LoadResourceAsync(prefab, typeof(Template), true, 0, false));
        var valley = new WideValley(Stage, () => Step());
        long before = 0;
        List<long> gains = [];
        int most = 0;
        for (int copy = 0; copy < WideValley.COPIES - 2; copy++)
        {
            for (int frame = 0; frame < WideValley.FRAMES; frame++)
            {
                valley.Run();
                valley.LookForHoles();
            }
            most = Math.Max(most, valley.Shown);
            long now = GC.GetTotalMemory(true);
            if (copy > 1)
                gains.Add(now - before);
            before = now;
        }
        // What is left behind grows with each copy. Whatever else a process keeps comes once.
        gains.Sort();
        Assert.InRange(gains[gains.Count / 2], long.MinValue, 1 << 19);
        Assert.InRange(valley.NearestHole, 75, float.PositiveInfinity);
        // Of 830.
        Assert.InRange(most, 50, 250);
    }
}
