using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Tests;

public sealed class SceneTests : SceneTest
{
    [Fact]
    public void A_scene_works_by_itself_and_knows_nothing_of_another()
    {
        SceneManager here = NewScene(), there = NewScene();
        var heard = new List<long>();
        here.NewListeners().Listen(MgrEvent.OnRegEntity, (long id, bool isLook) => heard.Add(id));

        long id = here.CreateEntity(new BaseCoreData { etype = EntityType.Outlook });
        there.CreateEntity(new BaseCoreData { etype = EntityType.Outlook });

        Assert.Equal([id], heard);
        Assert.Same(here, here.GetEntityData(id)!.scene);
        Assert.NotSame(here.GetEntityData(id), there.GetEntityData(id));
    }
}
