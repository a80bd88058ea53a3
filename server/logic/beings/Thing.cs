namespace Kestrun.Server;

/// <summary>Something that a hero can take with him: he bends down, and then has it.</summary>
internal abstract class Thing(World world) : Being(world.NextId())
{
    /// <summary>The row of "goods_type" that one has of it.</summary>
    public abstract int Item { get; }

    /// <summary>Nobody bends down for it yet.</summary>
    public bool IsFree { get; private set; } = true;

    protected World World => world;

    /// <summary>Nobody else has a right to it.</summary>
    public virtual bool IsFor(Hero hero) => true;

    /// <summary>It is his in a moment, unless he falls or leaves before.</summary>
    public void GoTo(Hero hero)
    {
        Place place = Place!;
        IsFree = false;
        Bending.Begin(hero, can =>
        {
            IsFree = true;
            if (Place != place || !can)
                return;
            place.Leave(this);
            OnTaken(place);
            Goods.Give(hero, Item);
        });
    }

    protected virtual void OnTaken(Place place)
    {
    }
}
