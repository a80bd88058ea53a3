namespace Kestrun.Server;

/// <summary>
/// The entities that a player can see. The server sends the player's client nothing about other entities.
/// </summary>
internal sealed class VisibleEntities(Hero hero)
{
    /// <summary>An entity appears when it is nearer than this, in metres.</summary>
    private const float APPEAR_DISTANCE = 45;
    /// <summary>
    /// An entity disappears when it is further away than this, in metres. The gap between the two distances keeps an
    /// entity at the edge from coming and going with each step.
    /// </summary>
    private const float DISAPPEAR_DISTANCE = 52;

    private readonly HashSet<WorldEntity> mEntities = [];

    public bool Contains(WorldEntity entity) => mEntities.Contains(entity);

    /// <summary>Updates the list of visible entities, and sends all changes to the client.</summary>
    public void Update(Place place)
    {
        WorldEntity[] farEntities =
            [.. mEntities.Where(entity => hero.GetHorizontalDistance(entity.VisiblePosition) > DISAPPEAR_DISTANCE)];
        foreach (WorldEntity entity in farEntities)
        {
            Remove(entity);
            hero.SendToPlayer(place.CreateRemoveEvent(entity));
        }
        foreach (WorldEntity entity in place.Entities)
        {
            if (TryAdd(entity))
                hero.SendToPlayer(place.CreateAddEvent(entity));
        }
    }

    /// <summary>Adds an entity, if it is near enough.</summary>
    /// <returns>True if the entity has just come into view, and must be described to the client.</returns>
    public bool TryAdd(WorldEntity entity)
    {
        if (entity == hero || hero.GetHorizontalDistance(entity.VisiblePosition) > APPEAR_DISTANCE)
            return false;
        return mEntities.Add(entity);
    }

    /// <summary>Removes an entity from the list.</summary>
    /// <returns>True if the entity was in view until now, and must be removed from the client.</returns>
    public bool Remove(WorldEntity entity) => mEntities.Remove(entity);

    /// <summary>Clears the list when the hero leaves the place. The client then removes all entities by itself.</summary>
    public void Clear()
    {
        mEntities.Clear();
        hero.Player?.RemoveOldEvents(hasLeftGame: false);
    }
}
