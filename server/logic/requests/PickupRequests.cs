namespace Kestrun.Server;

/// <summary>Requests to pick up items.</summary>
internal static class PickupRequests
{
    public static void AddTo(RequestTable table) => table.Add("take", Take);

    private static int Take(Hero hero, SpObject args, SpObject reply)
    {
        long id = args.GetRequired("eid").AsLong();
        if (!hero.CanBeHit)
            return Refusal.NOT_NOW;
        if (hero.Place!.Find(id) is not Pickup { IsAvailable: true } pickup)
            return Refusal.ITEM_GONE;
        // If the hero is alone in the place, only its client knows the hero's position.
        if (!hero.Place.IsPrivate && hero.GetHorizontalDistance(pickup.Position) > Hero.REACH)
            return Refusal.TOO_FAR;
        if (!pickup.CanBeTakenBy(hero))
            return Refusal.NOT_YOURS;
        pickup.PickUp(hero);
        return 0;
    }
}
