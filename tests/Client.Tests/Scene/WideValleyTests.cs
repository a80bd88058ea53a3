using Engine;
using Kestrun.Config;
using Kestrun.Tests.Components;

namespace Kestrun.Tests;

/// <summary>Tests how the client loads the objects of a large scene while the player crosses it.</summary>
public sealed class WideValleyTests : StageTest
{
    /// <summary>
    /// The scene consists of copies of the valley, side by side. The camera crosses this number of them. The last two would
    /// have fewer objects in front of it.
    /// </summary>
    private const int CROSSED_COPIES = WideValley.COPIES - 2;
    /// <summary>In the first copies, the process also allocates memory that it needs only once.</summary>
    private const int COPIES_WITHOUT_MEASUREMENT = 2;
    private const int MAX_GROWTH_IN_BYTES = 1 << 19;
    /// <summary>Metres from the camera within which no object may be missing.</summary>
    private const float COMPLETE_DISTANCE = 75;

    [Fact]
    public void All_near_objects_are_shown_and_objects_left_behind_use_no_memory()
    {
        OpenBundles("resources_prefab*", "resources_shader*", "scene_valley");
        LoadAllTemplates();
        var valley = new WideValley(Stage, () => Step());

        long lastMemory = 0;
        List<long> growths = [];
        int maxShownObjects = 0;
        for (int copy = 0; copy < CROSSED_COPIES; copy++)
        {
            for (int frame = 0; frame < WideValley.FRAMES_PER_COPY; frame++)
            {
                valley.MoveCamera();
                valley.CheckMissingObjects();
            }
            maxShownObjects = Math.Max(maxShownObjects, valley.ShownObjectCount);

            long memory = GC.GetTotalMemory(forceFullCollection: true);
            if (copy >= COPIES_WITHOUT_MEASUREMENT)
                growths.Add(memory - lastMemory);
            lastMemory = memory;
        }

        // A leak would need more memory in each copy. The median ignores what the process allocates only once.
        growths.Sort();
        long medianGrowth = growths[growths.Count / 2];
        Assert.InRange(medianGrowth, long.MinValue, MAX_GROWTH_IN_BYTES);

        Assert.InRange(valley.NearestMissingDistance, COMPLETE_DISTANCE, float.PositiveInfinity);
        // Objects that are far away aren't shown: the whole scene has 830 objects.
        Assert.InRange(maxShownObjects, 50, 250);
    }

    /// <summary>
    /// Loads the templates of all objects. The test's frames take no real time, so objects would otherwise be missing only
    /// because the disk is slow.
    /// </summary>
    private void LoadAllTemplates()
    {
        var records = (Dictionary<string, KxConfig>)GlobalContext.streamcfgManager.LoadSceneConfig("scene/valley", nameof(SceneGoInfo));
        foreach (string template in records.Values.Select(record => ((SceneGoInfo)record).prefab!).Distinct())
            Run(GlobalContext.resMgr.LoadResourceAsync(template, typeof(Template), bNeedCache: true, notifyData: 0, isSync: false));
    }
}
