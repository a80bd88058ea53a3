using System.Numerics;
using Kestrun.Config;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Server;

/// <summary>Whoever or whatever is somewhere in the world, as players there see it.</summary>
internal abstract class Being(long id)
{
    /// <summary>What messages call it, in all places.</summary>
    public long Id => id;

    /// <summary>Null while nobody sees it. Places set this.</summary>
    public Place? Place { get; set; }

    public Vector3 Position { get; set; }

    /// <summary>Where others see it.</summary>
    public virtual Vector3 Seen => Position;

    /// <summary>Others see what it does.</summary>
    public virtual bool IsWatched => true;

    /// <summary>Where it stands, or will at the end of the way on which the server leads it.</summary>
    public Vector3 Stop => Aim ?? Position;

    /// <summary>The end of that way; null without one.</summary>
    public Vector3? Aim { get; set; }

    /// <summary>Where it looks, on the ground.</summary>
    public Vector3 Forward { get; set; } = Vector3.UnitZ;

    /// <summary>Its kind, one of <see cref="Data.EntityType"/>.</summary>
    protected abstract int Kind { get; }

    /// <summary>Its row in the table of its kind.</summary>
    protected abstract long Row { get; }

    public abstract string Name { get; }
    public virtual int Level => 0;

    /// <summary>Heights don't count.</summary>
    public float DistanceTo(Vector3 place) => ((place - Position) with { Y = 0 }).Length();

    /// <summary>Where one stands who comes from here and stops so far before somebody.</summary>
    public Vector3 Before(Being other, float distance)
    {
        Vector3 way = Position - other.Position;
        float length = DistanceTo(other.Position);
        return length > distance ? other.Position + way * (distance / length) : Position;
    }

    /// <summary>
    /// Where to go first, so that the way to a place leads by somebody and not through him. From there the rest of it does so, too.
    /// Where he stands there himself, it ends before him.
    /// </summary>
    public Vector3 Past(Being other, float room, Vector3 place)
    {
        if (other.DistanceTo(place) < room)
            return Before(other, room);
        Vector3 way = (place - Position) with { Y = 0 }, toOther = (other.Position - Position) with { Y = 0 };
        float part = Vector3.Dot(toOther, way) / Math.Max(way.LengthSquared(), 0.01f);
        Vector3 side = way * Math.Min(part, 1) - toOther;
        if (part <= 0 || side.Length() >= room)
            return place;
        return other.Position + Vector3.Normalize(side.Length() > 0.01f ? side : new(way.Z, 0, -way.X)) * (1.2f * room);
    }

    /// <summary>Looks at a place, unless it stands there itself, or others see it lie elsewhere.</summary>
    public void Face(Vector3 place)
    {
        Vector3 way = (place - Position) with { Y = 0 };
        if (IsWatched && way.LengthSquared() > 1e-4f)
            Forward = Vector3.Normalize(way);
    }

    /// <summary>Others see it go.</summary>
    /// <param name="speed">Metres a second.</param>
    /// <param name="forward">Where it will look when it stands there; null if it goes on.</param>
    /// <param name="isSkilling">It does so in the course of a skill.</param>
    public void TellWay(Vector3 target, float speed, Vector3? forward = null, bool isSkilling = false) =>
        Place?.TellOthers(this, AOIType.EntityMove, record =>
        {
            record.InsertVector("cur", Position);
            record.InsertVector("tar", target);
            record.Insert("speed", Hundredths.From(speed));
            record.Insert("isSkilling", isSkilling ? 1 : 0);
            if (forward is { } direction)
                record.InsertVector("forward", direction);
        });

    /// <summary>Others see it stand where it is, and look as it does.</summary>
    public void TellRest(float speed) => TellWay(Position, speed, Forward);

    /// <summary>Fills the record of type "EntityAdd" from which clients make it.</summary>
    public virtual void Describe(SpObject record)
    {
        record.Insert("etype", Kind);
        record.Insert("objId", Row);
        record.Insert("name", Name);
        record.Insert("prof", 0);
        record.Insert("level", Level);
        record.Insert("groupId", 0);
        record.InsertVector("pos", Seen);
        record.InsertVector("forward", Forward);
    }

    /// <summary>Stands where the place's file says.</summary>
    protected void Settle(BaseDistributeConfig home)
    {
        Position = MathHelper.ToVector3(home.spawnPos);
        Forward = Vector3.Transform(Vector3.UnitZ, Engine.Angles.ToRotation(MathHelper.ToVector3(home.spawnRot)));
    }

    /// <summary>Lives on for a while.</summary>
    public virtual void Step(float seconds)
    {
    }
}
