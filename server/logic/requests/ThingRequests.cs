namespace Kestrun.Server;

/// <summary>What heroes take with them.</summary>
internal static class ThingRequests
{
    public static void AddTo(RequestTable table) => table.Add("take", Take);

    private static int Take(Hero hero, SpObject args, SpObject reply)
    {
        long id = args.Need("eid").AsLong();
        if (!hero.IsTarget)
            return Refusal.NOT_NOW;
        if (hero.Place!.Find(id) is not Thing { IsFree: true } thing)
            return Refusal.GONE;
        // Where he is alone only his client knows where he stands.
        if (!hero.Place.IsOwn && hero.DistanceTo(thing.Position) > Hero.REACH)
            return Refusal.TOO_FAR;
        if (!thing.IsFor(hero))
            return Refusal.NOT_HIS;
        thing.GoTo(hero);
        return 0;
    }
}
