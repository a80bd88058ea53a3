using static Kestrun.Data.AoiMgr;

namespace Kestrun.Server;

/// <summary>What a hero does in his place, for the others there to see.</summary>
internal static class MotionRequests
{
    public static void AddTo(RequestTable table)
    {
        table.Add("move", Move);
        table.Add("motionMove", (Hero hero, SpObject args, SpObject _) => Place(hero, args["pos"]!));
        table.Add("transmit", Transmit);
        table.Add("sprint", Roll);
    }

    private static int Move(Hero hero, SpObject args, SpObject reply)
    {
        Place(hero, args["curpos"]!);
        hero.Place?.TellOthers(hero, AOIType.EntityMove, record =>
        {
            record.InsertVector("cur", hero.Position);
            record.InsertVector("tar", args["tarpos"]!.ReadVector());
            record.Insert("speed", args["speed"]!.AsLong());
            record.Insert("isSkilling", args["skilling"]!.AsInt());
        });
        return 0;
    }

    private static int Transmit(Hero hero, SpObject args, SpObject reply)
    {
        hero.Position = args.ReadVector("map");
        return 0;
    }

    private static int Roll(Hero hero, SpObject args, SpObject reply)
    {
        Place(hero, args["pos"]!);
        hero.Place?.TellOthers(hero, AOIType.EntityRoll, record => record.InsertVector("pos", hero.Position));
        reply.Insert("pos", ProtoHelper.Vector3ToSpObj(hero.Position));
        return 0;
    }

    private static int Place(Hero hero, SpObject position)
    {
        hero.Position = position.ReadVector();
        return 0;
    }
}
