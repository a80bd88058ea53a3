using System.Numerics;

namespace Kestrun.Server;

/// <summary>The way into a scene: where the hero arrives, who he is, and that his client is there.</summary>
internal sealed class SceneRequests(World world)
{
    /// <summary>Into the land, as all places are first seen. Clients don't say how their heroes stand there.</summary>
    private static readonly Vector3 mAhead = -Vector3.UnitZ;

    public void AddTo(RequestTable table)
    {
        table.Add("tryScene", Leave);
        table.Add("getPlayerInfo", DescribeHero);
        table.Add("enterComplete", Arrive);
        // Whoever sees somebody is told of all that changes anyway.
        table.Add("queryEntityAttr", (Hero _, SpObject _, SpObject _) => 0);
    }

    private int Leave(Hero hero, SpObject args, SpObject reply)
    {
        int scene = args.Need("sceneId").AsInt();
        if (world.FindPlace(scene) is not { } place)
            return Refusal.NO_SUCH_SCENE;
        hero.Pastime.End();
        hero.Defeat.TryRise();
        // His client forgets them with the place.
        hero.Buffs.TakeAll();
        world.Part(hero, place);
        hero.Destination = place;
        Vector3 wanted = args.ReadVector("map");
        if (place.IsEntrance(wanted))
            hero.Position = wanted;
        // In a place of his own everything begins anew whenever he comes.
        else if (place.IsOwn || hero.Role.SceneId != scene || hero.Role.Position is null)
            hero.Position = place.Arrival;
        if (!place.IsOwn)
            hero.Position = Room.Near(hero, place, hero.Position);
        hero.Forward = mAhead;
        hero.Keep();
        Goods.PutOnWon(hero);
        hero.Heal();
        // His client has last heard of some of this long ago.
        reply.Insert("extraAttr", hero.DescribeStrength());
        hero.Role.SceneId = scene;

        reply.Insert("eid", hero.Id);
        reply.InsertVector("map", hero.Position);
        reply.Insert("sceneId", scene);
        reply.Insert("dungeonId", args.Need("dungeonId").AsLong());
        return 0;
    }

    private static int DescribeHero(Hero hero, SpObject args, SpObject reply)
    {
        SpObject attributes = hero.DescribeStrength();
        attributes.Insert("name", hero.Role.Name);
        reply.Insert("magicalList", hero.Role.DescribeLooks());
        reply.Insert("extraAttr", attributes);
        return ClockRequests.TellTime(reply);
    }

    private int Arrive(Hero hero, SpObject args, SpObject reply)
    {
        world.Arrive(hero);
        if (hero.Place is { IsOwn: true })
            Deputies.SendAlong(hero);
        Goods.TellOfWon(hero);
        return 0;
    }
}
