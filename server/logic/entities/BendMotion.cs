using static Kestrun.Data.AoiMgr;

namespace Kestrun.Server;

/// <summary>The motion of a hero that bends down, to pick up an item or to help another hero up.</summary>
internal static class BendMotion
{
    /// <summary>Seconds from the start of the motion until the hands reach the ground.</summary>
    private static readonly float mGraspTime = Tables.Parameters.GetFloat("graspTime");
    /// <summary>Seconds from the start of the motion until the hero stands upright again.</summary>
    private static readonly float mBendTime = Tables.Parameters.GetFloat("bendTime");

    /// <summary>Starts the motion, and shows it to other players.</summary>
    /// <param name="onGrasp">
    /// Is called when the hands reach the ground. The argument is false if the hero was defeated or has left the place
    /// by then.
    /// </param>
    public static void Start(Hero hero, Action<bool> onGrasp)
    {
        Place place = hero.Place!;
        SendState(hero, isDown: true);
        hero.World.Schedule.RunAfter(mBendTime, () => SendState(hero, isDown: false));
        hero.World.Schedule.RunAfter(mGraspTime, () => onGrasp(hero.Place == place && hero.CanBeHit));
    }

    /// <summary>Shows the motion to other players. The hero's own client shows it by itself.</summary>
    private static void SendState(Hero hero, bool isDown) => hero.Place?.SendToOtherViewers(hero, AOIType.EntityInfoChanged, record =>
    {
        SpObject attributes = ProtoHelper.GetObj();
        attributes.Insert(Data.PropDefine.collectState, isDown);
        record.Insert("extraAttr", attributes);
    });
}
