using System.Numerics;
using Kestrun.Config;
using static Kestrun.Data.AoiMgr;
using static Kestrun.Data.PushMgr;

namespace Kestrun.Server;

/// <summary>
/// Requests for a hero's movement, which is sent to the other players. If a hero can't have moved as its client
/// reports, the client receives the hero's real position.
/// </summary>
internal static class MotionRequests
{
    /// <summary>
    /// A hero that moves by less than this many metres counts as standing still. Such movements come from rounding or
    /// from the ground.
    /// </summary>
    private const float MIN_MOVEMENT = 0.05f;

    /// <summary>The target of a movement is at most as far away as a hero gets in this time.</summary>
    private const float MAX_SECONDS_AHEAD = 1;

    private static readonly float mRollDistance = Tables.Parameters.GetFloat("rollDis");

    public static void AddTo(RequestTable table)
    {
        table.Add("move", Move);
        table.Add("motionMove", MoveWithSkill);
        table.Add("transmit", Teleport);
        table.Add("sprint", Roll);
    }

    private static int Move(Hero hero, SpObject args, SpObject reply)
    {
        // A hit has thrown the hero. Ignore the movement, because the client didn't know about the hit yet.
        if (hero.Movement.IsFlying)
            return 0;
        Vector3 target = args.GetRequired("tarpos").ReadVector();
        bool isSkilling = args.GetRequired("skilling").AsInt() != 0;
        bool isPossible = TryMoveTo(hero, args.GetRequired("curpos").ReadVector());
        float speed = isSkilling && hero.SkillSpeed > 0 ? hero.SkillSpeed : hero.Speed;

        // Show other players only the hero's position if the movement is impossible, or longer than the hero can walk
        // in a second. This distance is horizontal, so limit the height too.
        float maxDistance = speed * MAX_SECONDS_AHEAD;
        if (!isPossible || hero.GetHorizontalDistance(target) > maxDistance)
            target = hero.Position;
        target.Y = Math.Clamp(target.Y, hero.Position.Y - maxDistance, hero.Position.Y + maxDistance);

        // A passenger stays on the horse, because its client may not know yet that it has just sat down there.
        if (args["isOnFoot"]?.AsBoolean() == true && !hero.Riding.IsPassenger)
            hero.Riding.GetOff();

        bool isMoving = hero.GetHorizontalDistance(target) > MIN_MOVEMENT;
        if (isMoving)
        {
            hero.IdleAction.Stop();
            hero.TurnTo(target);
        }
        else if (args["forward"] is { } forward)
            hero.TurnTo(hero.Position + forward.ReadVector());
        hero.SendMovement(target, speed, forward: isMoving ? null : hero.Forward, isSkilling);
        return 0;
    }

    private static int MoveWithSkill(Hero hero, SpObject args, SpObject reply)
    {
        OffsetStruct? movement = hero.Skills.TakeMovement(hero.World.Schedule.Now);
        Vector3 position = args.GetRequired("pos").ReadVector();
        float skillDistance = MathHelper.ToVector3(movement?.offset).Length();
        if (TryMoveTo(hero, position, skillDistance))
            hero.PositionSync.WaitForFlight(movement?.duration ?? 0);
        return 0;
    }

    /// <summary>
    /// Moves a hero to another position, but only if it could have walked there. The client waits for an event with
    /// the hero's position.
    /// </summary>
    private static int Teleport(Hero hero, SpObject args, SpObject reply)
    {
        int code = hero.Movement.TryMoveTo(args.ReadVector("map")) ? 0 : Refusal.NOT_NOW;
        hero.Place?.SendToViewers(hero, AOIType.TransmitPosition, record => record.InsertVector("pos", hero.Position));
        return code;
    }

    private static int Roll(Hero hero, SpObject args, SpObject reply)
    {
        bool isRolling = TryStartRoll(hero, args);
        if (isRolling)
        {
            hero.Riding.GetOff();
            hero.IdleAction.Stop();
            hero.TurnTo(hero.Position + args.GetRequired("forward").ReadVector());
            hero.Position = hero.Place!.Ground.WalkStraight(hero.Position, hero.Position + hero.Forward * mRollDistance);
            hero.Place.SendToOtherViewers(hero, AOIType.EntityRoll, record =>
            {
                record.InsertVector("pos", hero.Position);
                record.InsertVector("forward", hero.Forward);
            });
        }
        reply.Insert("pos", ProtoHelper.Vector3ToSpObj(hero.Position));
        return isRolling ? 0 : Refusal.NOT_NOW;
    }

    private static bool TryStartRoll(Hero hero, SpObject args)
    {
        if (!hero.CanAct || !hero.Data.canRoll)
            return false;
        Vector3 start = args.GetRequired("pos").ReadVector();
        return hero.Movement.TryMoveTo(start) && hero.Movement.TryRoll();
    }

    /// <summary>
    /// Moves a hero to the position that its client reports. If the hero can't be there, the client receives the real
    /// position, except while the hero is on its way to another place.
    /// </summary>
    /// <param name="skillDistance">How many metres of the distance the hero covers by the motion of a skill.</param>
    private static bool TryMoveTo(Hero hero, Vector3 position, float skillDistance = 0)
    {
        if (hero.Movement.TryMoveTo(position, skillDistance))
            return true;
        if (hero.Place is not null)
            hero.SendToPlayer(PushType.PositionRevise, record => record.Insert("pos", ProtoHelper.Vector3ToSpObj(hero.Position)));
        return false;
    }
}
