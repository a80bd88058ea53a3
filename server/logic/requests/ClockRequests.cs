using static Kestrun.Data.AoiMgr;
using static Kestrun.Data.PushMgr;

namespace Kestrun.Server;

/// <summary>Requests that tell clients the time, and how long messages take.</summary>
internal static class ClockRequests
{
    public static void AddTo(RequestTable table)
    {
        table.Add("adjustClock", SendTime);
        table.Add("testReq", Echo);
    }

    /// <summary>Adds the server's time to a reply, in milliseconds since 1970.</summary>
    public static void AddTime(SpObject reply) => reply.Insert("timestamp", DateTimeOffset.UtcNow.ToUnixTimeMilliseconds());

    private static int SendTime(IPlayer player, SpObject args, SpObject reply)
    {
        AddTime(reply);
        return 0;
    }

    /// <summary>
    /// Sends the values of a test request back to the client: in the reply, in an event about an entity and in a push
    /// event.
    /// </summary>
    private static int Echo(Hero hero, SpObject args, SpObject reply)
    {
        int index = args.GetRequired("index").AsInt();
        long time = args.GetRequired("timestamp").AsLong();
        string guid = args.GetRequired("guid").AsString()!;
        hero.SendToPlayer(AOIType.TestAoiData, Fill);
        hero.SendToPlayer(PushType.TestPushData, Fill);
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
