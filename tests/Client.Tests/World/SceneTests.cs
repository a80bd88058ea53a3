using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Tests;

public sealed class SceneTests : SceneTest
{
    [Fact]
    public void Two_scenes_have_their_own_entities_and_events()
    {
        SceneManager first = CreateScene(), second = CreateScene();
        var registered = new List<long>();
        first.CreateListeners().Listen(MgrEvent.OnRegEntity, (long id, bool isLook) => registered.Add(id));

        // Both entities get the same ID.
        long id = first.CreateEntity(new BaseCoreData { etype = EntityType.Outlook });
        second.CreateEntity(new BaseCoreData { etype = EntityType.Outlook });

        Assert.Equal([id], registered);
        Assert.Same(first, first.GetEntityData(id)!.scene);
        Assert.NotSame(first.GetEntityData(id), second.GetEntityData(id));
    }

    [Fact]
    public void Some_events_of_the_scene_are_also_sent_to_the_whole_client()
    {
        SceneManager scene = CreateScene();
        List<string> events = [];
        foreach (MgrEvent type in (MgrEvent[])[MgrEvent.OnTouchEntity, MgrEvent.OnRoleDamage, MgrEvent.OnShowEntityByMode])
        {
            // The first of these two handlers is called for events with one number, the second one for all others.
            GlobalContext.eventDispatcher.Register((KxEventType)type, (long id) => events.Add($"client {id}"));
            GlobalContext.eventDispatcher.Register(
                (KxEventType)type, (object?[] args) => events.Add($"client {string.Join(' ', args)}"));
            scene.AddEvent(type, (long id) => events.Add($"scene {id}"));
            // The scene has no handler with the five arguments of OnRoleDamage. Handlers with other arguments aren't called.
            scene.AddEvent(type, (long id, bool flag) => events.Add("other arguments"));
        }

        scene.SendEvent(MgrEvent.OnTouchEntity, 5);
        scene.SendEvent(MgrEvent.OnRoleDamage, 1, 2, 30, 3, true);
        scene.SendEvent(MgrEvent.OnShowEntityByMode, 2);

        // The last of the three events isn't sent to the whole client.
        Assert.Equal(["scene 5", "client 5", "client 1 2 30 3 True", "scene 2"], events);
    }
}
