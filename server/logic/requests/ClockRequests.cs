using static Kestrun.Data.AoiMgr;
using static Kestrun.Data.PushMgr;

namespace Kestrun.Server;

/// <summary>By what clients know the time and how long messages take.</summary>
internal static class ClockRequests
{
    public static void AddTo(RequestTable table)
    {
        table.Add("adjustClock", (IPlayer _, SpObject _, SpObject reply) => TellTime(reply));
        table.Add("testReq", Echo);
    }

    public static int TellTime(SpObject reply)
    {
        reply.Insert("timestamp", DateTimeOffset.UtcNow.ToUnixTimeMilliseconds());
        return 0;
    }

    /// <summary>Sends the same back, and once more as an event of each kind.</summary>
    private static int Echo(Hero hero, SpObject args, SpObject reply)
    {
        int index = args.Need("index").AsInt();
        long time = args.Need("timestamp").AsLong();
        string guid = args.Need("guid").AsString()!;
        hero.Tell(AOIType.TestAoiData, Fill);
        hero.Tell(PushType.TestPushData, Fill);
        Fill(reply);
        return 0;

        void Fill(SpObject record)
        {
            record.Insert("index", index);
            record.Insert("timestamp", time);
            record.Insert("guid", guid);
        }
    }
}
