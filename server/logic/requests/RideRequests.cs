namespace Kestrun.Server;

/// <summary>Horses: who has one, and who sits on it.</summary>
internal static class RideRequests
{
    /// <summary>Metres from which people hear one another.</summary>
    private const float TALKING = 5;

    public static void AddTo(RequestTable table)
    {
        table.Add("lendHorse", Lend);
        table.Add("ride", Ride);
        table.Add("sitBehind", SitBehind);
    }

    private static int Lend(Hero hero, SpObject args, SpObject reply)
    {
        if (hero.Place?.Find(args.Need("eid").AsLong()) is not Person lender || hero.DistanceTo(lender.Position) > TALKING)
            return Refusal.NOT_NOW;
        if (lender.Lends == 0)
            return Refusal.NOT_NOW;
        hero.Wear(lender.Lends);
        return 0;
    }

    private static int Ride(Hero hero, SpObject args, SpObject reply)
    {
        if (args.Need("isRiding").AsBoolean())
            return hero.Saddle.TryMount() ? 0 : Refusal.NOT_NOW;
        hero.Saddle.GetOff();
        return 0;
    }

    private static int SitBehind(Hero hero, SpObject args, SpObject reply) =>
        hero.Place?.Find(args.Need("eid").AsLong()) is Hero rider && hero.Saddle.TrySitBehind(rider) ? 0 : Refusal.NOT_NOW;
}
