using static Kestrun.Data.AoiMgr;

namespace Kestrun.Server;

/// <summary>A hero bends down for something, and a moment later he has it in his hands.</summary>
internal static class Bending
{
    /// <summary>Seconds from the first movement until then, and until he stands again.</summary>
    private static readonly float mGrasp = Tables.Parameters.GetFloat("graspTime");
    private static readonly float mBend = Tables.Parameters.GetFloat("bendTime");

    /// <param name="grasps">Hears whether he still can: he may have fallen or left before.</param>
    public static void Begin(Hero hero, Action<bool> grasps)
    {
        Place place = hero.Place!;
        Tell(hero, isDown: true);
        hero.World.Schedule.After(mBend, () => Tell(hero, isDown: false));
        hero.World.Schedule.After(mGrasp, () => grasps(hero.Place == place && hero.IsTarget));
    }

    /// <summary>His own client knows already.</summary>
    private static void Tell(Hero hero, bool isDown) => hero.Place?.TellOthers(hero, AOIType.EntityInfoChanged, record =>
    {
        SpObject attributes = ProtoHelper.GetObj();
        attributes.Insert(Data.PropDefine.collectState, isDown);
        record.Insert("extraAttr", attributes);
    });
}
