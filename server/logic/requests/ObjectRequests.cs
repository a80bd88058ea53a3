namespace Kestrun.Server;

/// <summary>Requests to use objects in the world: to touch a banner stone, or to fly with a kite.</summary>
internal static class ObjectRequests
{
    public static void AddTo(RequestTable table)
    {
        table.Add("touch", TouchStone);
        table.Add("jump", FlyWithKite);
    }

    private static int TouchStone(Hero hero, SpObject args, SpObject reply)
    {
        if (!hero.CanAct || hero.Place!.Find(args.GetRequired("eid").AsLong()) is not BannerStone stone)
            return Refusal.NOT_NOW;
        if (hero.GetHorizontalDistance(stone.Position) > Hero.REACH)
            return Refusal.TOO_FAR;
        stone.Bless(hero);
        return 0;
    }

    /// <summary>
    /// Lets a kite near the hero carry the hero through the air. If there is no such kite, the hero stays where it is.
    /// The hero's client, which already shows the flight, is corrected with the hero's next movement.
    /// </summary>
    private static int FlyWithKite(Hero hero, SpObject args, SpObject reply)
    {
        int flight = args.GetRequired("jumpId").AsInt();
        if (!hero.CanAct)
            return Refusal.NOT_NOW;
        Kite? near = hero.Place!.Entities.OfType<Kite>()
            .FirstOrDefault(kite => kite.HasFlight(flight) && hero.GetHorizontalDistance(kite.Position) <= Hero.REACH);
        if (near is null)
            return Refusal.TOO_FAR;
        near.StartFlight(hero, flight);
        return 0;
    }
}
