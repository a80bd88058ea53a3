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
        table.Add("skill", UseSkill);
        table.Add("setVeteranMode", DecideFightMode);
    }

    private static int Move(Hero hero, SpObject args, SpObject reply)
    {
        Place(hero, args["curpos"]!);
        hero.Place?.Tell(hero, AOIType.EntityMove, record =>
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
        hero.Place?.Tell(hero, AOIType.EntityRoll, record => record.InsertVector("pos", hero.Position));
        reply.Insert("pos", ProtoHelper.Vector3ToSpObj(hero.Position));
        return 0;
    }

    private static int UseSkill(Hero hero, SpObject args, SpObject reply)
    {
        Place(hero, args["pos"]!);
        hero.Place?.Tell(hero, AOIType.EntitySkillNew, record =>
        {
            record.Insert("exprId", args["skill"]!.AsInt());
            record.InsertVector("pos", hero.Position);
            record.InsertVector("forward", args["forward"]!.ReadVector());
        });
        reply.Insert("time", args["time"]!.AsInt());
        return 0;
    }

    /// <summary>This server tells of fights itself; in the other mode each client would compute them.</summary>
    private static int DecideFightMode(Hero hero, SpObject args, SpObject reply)
    {
        reply.Insert("mode", false);
        return 0;
    }

    private static int Place(Hero hero, SpObject position)
    {
        hero.Position = position.ReadVector();
        return 0;
    }
}
