using Engine;

namespace Kestrun.Tests.Entities;

/// <summary>The benchmarks have a longer one: "lives".</summary>
public sealed class PlayerCrowdTests : EntityTest
{
    private const int PONY = 51;

    [Fact]
    public void Players_who_come_and_go_leave_no_more_behind_each_time()
    {
        OpenBundles("resources_prefab*", "resources_shader*");
        var company = new PlayerCrowd(Scene, isDone => Until(isDone, "the company"), 10);
        company.AddAndRemovePlayers();
        // Another thread brings the first horse, perhaps when they have gone.
        Until(() => ResourceHelper.IsResourceLoaded(GetModelRow(PONY).modelPath!));
        for (int i = 0; i < 4; i++)
            company.AddAndRemovePlayers();
        (int, int) before = Count();
        for (int i = 0; i < 4; i++)
            company.AddAndRemovePlayers();
        Assert.Equal(before, Count());
    }

    private static (int Objects, int Handlers) Count()
    {
        List<Transform> nodes = [];
        int objects = 0;
        foreach (SceneObject root in (SceneObject[])[GlobalContext.modelParent, GlobalContext.poolParent, GlobalContext.effectParent])
        {
            root.GetInChildren(nodes, inactive: true);
            objects += nodes.Count;
        }
        return (objects, GlobalContext.eventDispatcher.mEvent.HandlerCount);
    }
}
