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
        here.CreateListeners().Listen(MgrEvent.OnRegEntity, (long id, bool isLook) => heard.Add(id));

        long id = here.CreateEntity(new BaseCoreData { etype = EntityType.Outlook });
        there.CreateEntity(new BaseCoreData { etype = EntityType.Outlook });

        Assert.Equal([id], heard);
        Assert.Same(here, here.GetEntityData(id)!.scene);
        Assert.NotSame(here.GetEntityData(id), there.GetEntityData(id));
    }

    [Fact]
    public void What_concerns_everybody_goes_on_from_the_scene_to_the_whole_client()
    {
        SceneManager scene = NewScene();
        List<string> heard = [];
        foreach (MgrEvent what in new[] { MgrEvent.OnTouchEntity, MgrEvent.OnRoleDamage, MgrEvent.OnShowEntityByMode })
        {
            GlobalContext.eventDispatcher.Register((KxEventType)what, (long id) => heard.Add($"client {id}"));
            GlobalContext.eventDispatcher.Register(
                (KxEventType)what, (object?[] args) => heard.Add($"client {string.Join(' ', args)}"));
            scene.AddEvent(what, (long id) => heard.Add($"scene {id}"));
            scene.AddEvent(what, (long id, bool flag) => heard.Add("another shape"));
        }

        scene.SendEvent(MgrEvent.OnTouchEntity, 5);
        scene.SendEvent(MgrEvent.OnRoleDamage, 1, 2, 30, 3, true);
        scene.SendEvent(MgrEvent.OnShowEntityByMode, 2);

        Assert.Equal(["scene 5", "client 5", "client 1 2 30 3 True", "scene 2"], heard);
    }
}
