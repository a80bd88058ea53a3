namespace Kestrun.Server;

/// <summary>What heroes touch, and what it does to them.</summary>
internal static class BlessingRequests
{
    public static void AddTo(RequestTable table)
    {
        table.Add("touch", Touch);
        table.Add("jump", Jump);
    }

    private static int Touch(Hero hero, SpObject args, SpObject reply)
    {
        if (!hero.CanAct || hero.Place!.Find(args.Need("eid").AsLong()) is not BannerStone stone)
            return Refusal.NOT_NOW;
        if (hero.DistanceTo(stone.Position) > Hero.REACH)
            return Refusal.TOO_FAR;
        stone.Bless(hero);
        return 0;
    }

    /// <summary>A kite near him lifts him. Where there is none he stays, and his next step brings him back.</summary>
    private static int Jump(Hero hero, SpObject args, SpObject reply)
    {
        int way = args.Need("jumpId").AsInt();
        if (!hero.CanAct)
            return Refusal.NOT_NOW;
        Kite? near = hero.Place!.Beings.OfType<Kite>()
            .FirstOrDefault(kite => kite.Leads(way) && hero.DistanceTo(kite.Position) <= Hero.REACH);
        if (near is null)
            return Refusal.TOO_FAR;
        near.Lift(hero, way);
        return 0;
    }
}
