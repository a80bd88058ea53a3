using System.Numerics;
using Kestrun.Config;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Server;

/// <summary>An entity in the world: a hero, a monster, a character or an object.</summary>
internal abstract class WorldEntity(long id)
{
    /// <summary>How much further than necessary an entity stays away from another one that it walks around.</summary>
    private const float DETOUR_FACTOR = 1.2f;

    /// <summary>The ID of the entity in messages. The ID is the same in all places.</summary>
    public long Id => id;

    /// <summary>
    /// The place where the entity is; null if it isn't in the world. Only the place itself sets this.
    /// </summary>
    public Place? Place { get; set; }

    public Vector3 Position { get; set; }

    /// <summary>The position at which other players see the entity.</summary>
    public virtual Vector3 VisiblePosition => Position;

    /// <summary>True if other players see what the entity does.</summary>
    public virtual bool IsVisible => true;

    /// <summary>The position at which the entity stands, or at which it will stop if the server is moving it.</summary>
    public Vector3 StopPosition => PathEnd ?? Position;

    /// <summary>
    /// The end of the path on which the server is moving the entity; null if the server isn't moving it.
    /// </summary>
    public Vector3? PathEnd { get; set; }

    /// <summary>The horizontal direction in which the entity looks.</summary>
    public Vector3 Forward { get; set; } = Vector3.UnitZ;

    /// <summary>The kind of entity, one of <see cref="Data.EntityType"/>.</summary>
    protected abstract int Kind { get; }

    /// <summary>The entity's row in the table of its kind.</summary>
    protected abstract long ConfigId { get; }

    public abstract string Name { get; }
    public virtual int Level => 0;

    /// <summary>Returns the horizontal distance to a position in metres.</summary>
    public float GetHorizontalDistance(Vector3 position) => ((position - Position) with { Y = 0 }).Length();

    /// <summary>
    /// Returns the position at which this entity stops if it walks straight towards another one and keeps a distance
    /// from it.
    /// </summary>
    public Vector3 GetStopPosition(WorldEntity other, float distance)
    {
        Vector3 offset = Position - other.Position;
        float length = GetHorizontalDistance(other.Position);
        return length > distance ? other.Position + offset * (distance / length) : Position;
    }

    /// <summary>
    /// Returns the position to which this entity has to walk first, so that its path to a target leads around another
    /// entity. If the other entity is standing at the target, the path ends in front of it.
    /// </summary>
    /// <param name="distance">The distance to keep from the other entity, in metres.</param>
    /// <param name="position">The target.</param>
    public Vector3 GetDetour(WorldEntity other, float distance, Vector3 position)
    {
        if (other.GetHorizontalDistance(position) < distance)
            return GetStopPosition(other, distance);
        Vector3 offset = (position - Position) with { Y = 0 };
        Vector3 toOther = (other.Position - Position) with { Y = 0 };
        // The part of the path, from 0 to 1, after which this entity is nearest to the other one.
        float nearestPart = Vector3.Dot(toOther, offset) / Math.Max(offset.LengthSquared(), 0.01f);
        // The offset from the other entity to that point of the path.
        Vector3 side = offset * Math.Min(nearestPart, 1) - toOther;
        bool isBehind = nearestPart <= 0;
        if (isBehind || side.Length() >= distance)
            return position;

        // If the path leads through the middle of the other entity, pass it on the right.
        Vector3 direction = Vector3.Normalize(side.Length() > 0.01f ? side : new(offset.Z, 0, -offset.X));
        return other.Position + direction * (DETOUR_FACTOR * distance);
    }

    /// <summary>
    /// Turns the entity towards a position. Nothing happens if the entity is already there, or if other players don't
    /// see what it does.
    /// </summary>
    public void TurnTo(Vector3 position)
    {
        Vector3 offset = (position - Position) with { Y = 0 };
        if (IsVisible && offset.LengthSquared() > 1e-4f)
            Forward = Vector3.Normalize(offset);
    }

    /// <summary>Shows other players that the entity is moving.</summary>
    /// <param name="speed">In metres per second.</param>
    /// <param name="forward">
    /// The direction in which the entity looks when it has arrived; null if it won't stop there.
    /// </param>
    /// <param name="isSkilling">True if the movement is part of a skill.</param>
    public void SendMovement(Vector3 target, float speed, Vector3? forward = null, bool isSkilling = false) =>
        Place?.SendToOtherViewers(this, AOIType.EntityMove, record =>
        {
            record.InsertVector("cur", Position);
            record.InsertVector("tar", target);
            record.Insert("speed", FixedPoint.From(speed));
            record.Insert("isSkilling", isSkilling ? 1 : 0);
            if (forward is { } direction)
                record.InsertVector("forward", direction);
        });

    /// <summary>Shows other players where the entity is standing, and in which direction it looks.</summary>
    public void SendPosition(float speed) => SendMovement(Position, speed, Forward);

    /// <summary>Fills a record of type "EntityAdd", from which clients create the entity.</summary>
    public virtual void Describe(SpObject record)
    {
        record.Insert("etype", Kind);
        record.Insert("objId", ConfigId);
        record.Insert("name", Name);
        record.Insert("prof", 0);
        record.Insert("level", Level);
        record.Insert("groupId", 0);
        record.InsertVector("pos", VisiblePosition);
        record.InsertVector("forward", Forward);
    }

    /// <summary>Moves the entity to its spawn point, and turns it as the spawn point says.</summary>
    protected void TakeSpawnPosition(BaseDistributeConfig spawn)
    {
        Position = MathHelper.ToVector3(spawn.spawnPos);
        Forward = Vector3.Transform(Vector3.UnitZ, Engine.Angles.ToRotation(MathHelper.ToVector3(spawn.spawnRot)));
    }

    /// <summary>Advances the entity by some seconds.</summary>
    public virtual void Step(float seconds)
    {
    }
}
