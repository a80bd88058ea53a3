using System.Numerics;

namespace Kestrun.Server;

/// <summary>Requests on the way to another scene: to leave for it, to get the hero's data, and to arrive.</summary>
internal sealed class SceneRequests(World world)
{
    /// <summary>
    /// The direction in which heroes look when they arrive: into the valley. The client's request contains no
    /// direction.
    /// </summary>
    private static readonly Vector3 mArrivalDirection = -Vector3.UnitZ;

    public void AddTo(RequestTable table)
    {
        table.Add("tryScene", LeaveForPlace);
        table.Add("getPlayerInfo", DescribeHero);
        table.Add("enterComplete", Arrive);
        // There is nothing to answer: clients receive all changes to the entities that they see anyway.
        table.Add("queryEntityAttr", (Hero _, SpObject _, SpObject _) => 0);
    }

    private int LeaveForPlace(Hero hero, SpObject args, SpObject reply)
    {
        int scene = args.GetRequired("sceneId").AsInt();
        if (world.FindOrCreatePlace(scene) is not { } place)
            return Refusal.NO_SUCH_SCENE;

        hero.IdleAction.Stop();
        hero.Defeat.TryRespawn();
        // The client removes all buffs when it leaves a place.
        hero.Buffs.RemoveAll();
        world.LeavePlace(hero, place);
        hero.Destination = place;

        // The client can request an entrance, such as the exit of a gate. Without one, a hero that returns to its last
        // shared place keeps its old position.
        Vector3 requested = args.ReadVector("map");
        if (place.IsEntrance(requested))
            hero.Position = requested;
        // If the hero is alone in the place, everything there starts again with each visit, so the old position doesn't count.
        else if (place.IsPrivate || hero.Role.SceneId != scene || hero.Role.Position is null)
            hero.Position = place.ArrivalPosition;
        if (!place.IsPrivate)
            hero.Position = Spacing.FindFreePosition(hero, place, hero.Position);
        hero.Forward = mArrivalDirection;
        hero.SavePosition();

        Items.PutOnReservedItems(hero);
        hero.Heal();
        // The client may have received some of these values long ago, so send all of them.
        reply.Insert("extraAttr", hero.DescribeAttributes());
        hero.Role.SceneId = scene;
        reply.Insert("eid", hero.Id);
        reply.InsertVector("map", hero.Position);
        reply.Insert("sceneId", scene);
        reply.Insert("dungeonId", args.GetRequired("dungeonId").AsLong());
        return 0;
    }

    private static int DescribeHero(Hero hero, SpObject args, SpObject reply)
    {
        SpObject attributes = hero.DescribeAttributes();
        attributes.Insert("name", hero.Role.Name);
        reply.Insert("magicalList", hero.Role.DescribeWornItems());
        reply.Insert("extraAttr", attributes);
        ClockRequests.AddTime(reply);
        return 0;
    }

    private int Arrive(Hero hero, SpObject args, SpObject reply)
    {
        world.CompleteArrival(hero);
        if (hero.Place is { IsPrivate: true })
            Deputies.SendToClient(hero);
        Items.HandOverReservedItems(hero);
        return 0;
    }
}
