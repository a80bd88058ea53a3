using Engine;

namespace Kestrun.Tests.Entities;

/// <summary>The benchmark "lives" does the same for much longer.</summary>
public sealed class PlayerCrowdTests : EntityTest
{
    private const int PONY = 51;

    [Fact]
    public void Players_who_appear_and_disappear_leave_no_objects_and_handlers_behind()
    {
        OpenBundles("resources_prefab*", "resources_shader*");
        var crowd = new PlayerCrowd(Scene, isDone => Until(isDone, "the players"), players: 10);
        crowd.AddAndRemovePlayers();
        // The players ride ponies. The first pony is loaded by another thread, perhaps only after they have disappeared.
        Until(() => ResourceHelper.IsResourceLoaded(GetModelRow(PONY).modelPath!));

        // In the first rounds, the pools are still filled.
        for (int i = 0; i < 4; i++)
            crowd.AddAndRemovePlayers();
        int objects = CountObjects();
        int handlers = GlobalContext.eventDispatcher.mEvent.HandlerCount;

        for (int i = 0; i < 4; i++)
            crowd.AddAndRemovePlayers();
        Assert.Equal(objects, CountObjects());
        Assert.Equal(handlers, GlobalContext.eventDispatcher.mEvent.HandlerCount);
    }

    private static int CountObjects()
    {
        List<Transform> nodes = [];
        int count = 0;
        foreach (SceneObject root in (SceneObject[])[GlobalContext.modelParent, GlobalContext.poolParent, GlobalContext.effectParent])
        {
            root.GetInChildren(nodes, inactive: true);
            count += nodes.Count;
        }
        return count;
    }
}
