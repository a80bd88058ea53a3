namespace Kestrun.Server;

/// <summary>An item or a plant that a hero can pick up by bending down to it.</summary>
internal abstract class Pickup(World world) : WorldEntity(world.CreateId())
{
    /// <summary>The item that the hero gets, as a row of "goods_type".</summary>
    public abstract int ItemId { get; }

    /// <summary>True if no hero is bending down to the item at the moment.</summary>
    public bool IsAvailable { get; private set; } = true;

    protected World World => world;

    /// <summary>Returns whether a hero may take the item.</summary>
    public virtual bool CanBeTakenBy(Hero hero) => true;

    /// <summary>
    /// Lets a hero pick up the item. The hero gets the item a moment later, unless the hero is defeated or leaves
    /// before.
    /// </summary>
    public void PickUp(Hero hero)
    {
        Place place = Place!;
        IsAvailable = false;
        BendMotion.Start(hero, isPossible =>
        {
            IsAvailable = true;
            if (Place != place || !isPossible)
                return;
            place.Remove(this);
            OnTaken(place);
            Items.Give(hero, ItemId);
        });
    }

    protected virtual void OnTaken(Place place)
    {
    }
}
