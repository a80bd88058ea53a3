using System.Numerics;
using Kestrun.Config;
using static Kestrun.Data.AoiMgr;
using static Kestrun.Data.PushMgr;

namespace Kestrun.Server;

/// <summary>How a hero moves, for the others there to see. What he can't have done is taken back.</summary>
internal static class MotionRequests
{
    /// <summary>Metres. Hundredths and the ground make so much of none.</summary>
    private const float STANDING = 0.05f;

    private static readonly float mRoll = Tables.Parameters.GetFloat("rollDis");

    public static void AddTo(RequestTable table)
    {
        table.Add("move", Move);
        table.Add("motionMove", MoveInMotion);
        table.Add("transmit", Transmit);
        table.Add("sprint", Roll);
    }

    private static int Move(Hero hero, SpObject args, SpObject reply)
    {
        // He was thrown, and hasn't known it yet.
        if (hero.Steps.IsFlying)
            return 0;
        Vector3 target = args.Need("tarpos").ReadVector();
        bool isSkilling = args.Need("skilling").AsInt() != 0;
        bool isThere = TryGo(hero, args.Need("curpos").ReadVector());
        float speed = isSkilling && hero.SkillSpeed > 0 ? hero.SkillSpeed : hero.Speed;
        // Others see him go no farther and no faster than he can.
        if (!isThere || hero.DistanceTo(target) > speed)
            target = hero.Position;
        target.Y = Math.Clamp(target.Y, hero.Position.Y - speed, hero.Position.Y + speed);
        // Who has just sat down behind somebody may not know it yet.
        if (args["isOnFoot"]?.AsBoolean() == true && !hero.Saddle.IsGuest)
            hero.Saddle.GetOff();
        bool isGoing = hero.DistanceTo(target) > STANDING;
        if (isGoing)
        {
            hero.Pastime.End();
            hero.Face(target);
        }
        else if (args["forward"] is { } forward)
            hero.Face(hero.Position + forward.ReadVector());
        hero.TellWay(target, speed, isGoing ? null : hero.Forward, isSkilling);
        return 0;
    }

    private static int MoveInMotion(Hero hero, SpObject args, SpObject reply)
    {
        OffsetStruct? leap = hero.Skills.TakeLeap(hero.World.Schedule.Now);
        if (TryGo(hero, args.Need("pos").ReadVector(), MathHelper.ToVector3(leap?.offset).Length()))
            hero.Standing.Fly(leap?.duration ?? 0);
        return 0;
    }

    /// <summary>Nobody is somewhere else all of a sudden. The client waits to hear where he is.</summary>
    private static int Transmit(Hero hero, SpObject args, SpObject reply)
    {
        int code = hero.Steps.TryGo(args.ReadVector("map")) ? 0 : Refusal.NOT_NOW;
        hero.Place?.Tell(hero, AOIType.TransmitPosition, record => record.InsertVector("pos", hero.Position));
        return code;
    }

    private static int Roll(Hero hero, SpObject args, SpObject reply)
    {
        bool isTrue = hero.CanAct && hero.Data.canRoll && hero.Steps.TryGo(args.Need("pos").ReadVector()) && hero.Steps.TryRoll();
        if (isTrue)
        {
            hero.Saddle.GetOff();
            hero.Pastime.End();
            hero.Face(hero.Position + args.Need("forward").ReadVector());
            hero.Position = hero.Place!.Ground.Reach(hero.Position, hero.Position + hero.Forward * mRoll);
            hero.Place.TellOthers(hero, AOIType.EntityRoll, record =>
            {
                record.InsertVector("pos", hero.Position);
                record.InsertVector("forward", hero.Forward);
            });
        }
        reply.Insert("pos", ProtoHelper.Vector3ToSpObj(hero.Position));
        return isTrue ? 0 : Refusal.NOT_NOW;
    }

    /// <summary>Who can't be there is put back, unless he is on his way into another place.</summary>
    /// <param name="leap">Metres of his way that a skill takes him along.</param>
    private static bool TryGo(Hero hero, Vector3 place, float leap = 0)
    {
        if (hero.Steps.TryGo(place, leap))
            return true;
        if (hero.Place is not null)
            hero.Tell(PushType.PositionRevise, record => record.Insert("pos", ProtoHelper.Vector3ToSpObj(hero.Position)));
        return false;
    }
}
