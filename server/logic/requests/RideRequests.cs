namespace Kestrun.Server;

/// <summary>Requests for riding: to borrow a horse, to get on or off, and to sit down behind another hero.</summary>
internal static class RideRequests
{
    /// <summary>How near a hero must be to talk to a character, in metres.</summary>
    private const float TALKING_DISTANCE = 5;

    public static void AddTo(RequestTable table)
    {
        table.Add("lendHorse", LendHorse);
        table.Add("ride", Ride);
        table.Add("sitBehind", SitBehind);
    }

    private static int LendHorse(Hero hero, SpObject args, SpObject reply)
    {
        if (hero.Place?.Find(args.GetRequired("eid").AsLong()) is not Npc lender)
            return Refusal.NOT_NOW;
        if (hero.GetHorizontalDistance(lender.Position) > TALKING_DISTANCE || lender.HorseToLend == 0)
            return Refusal.NOT_NOW;
        hero.Wear(lender.HorseToLend);
        return 0;
    }

    private static int Ride(Hero hero, SpObject args, SpObject reply)
    {
        if (args.GetRequired("isRiding").AsBoolean())
            return hero.Riding.TryMount() ? 0 : Refusal.NOT_NOW;
        hero.Riding.GetOff();
        return 0;
    }

    private static int SitBehind(Hero hero, SpObject args, SpObject reply) =>
        hero.Place?.Find(args.GetRequired("eid").AsLong()) is Hero driver && hero.Riding.TrySitBehind(driver) ? 0 : Refusal.NOT_NOW;
}
