using System.Numerics;
using Kestrun.Config;
using static Kestrun.Data.PushMgr;

namespace Kestrun.Server;

/// <summary>
/// Deputies are companions that fight for a hero in places where the hero is alone. The client creates and controls
/// them.
/// </summary>
internal static class Deputies
{
    /// <summary>
    /// The distance in metres between the hero and the deputies at its side. The hero's lantern is on the other side.
    /// </summary>
    private const float SIDE_DISTANCE = 1.8f;

    public static void SendToClient(Hero hero) => hero.SendToPlayer(PushType.PushDeputyInfo, record =>
    {
        SpObject all = ProtoHelper.GetObj();
        foreach (DeputyConfig row in Tables.GetAll<DeputyConfig>(ResourceDefine.DeputyCfg))
            all.Append(Describe(row, hero));
        record.Insert("deputyInfo", all);
    });

    /// <summary>Returns the skills of the first deputy, the squire.</summary>
    public static SkillBook CreateSkillBook()
    {
        DeputyConfig squire = Tables.GetAll<DeputyConfig>(ResourceDefine.DeputyCfg).First();
        return new([squire.normalSkillId, .. squire.skillIds ?? []], squire.modelId);
    }

    private static SpObject Describe(DeputyConfig row, Hero hero)
    {
        SpObject deputy = ProtoHelper.GetObj();
        deputy.Insert("avatarId", row.configId);
        deputy.Insert("name", row.name!);
        // For heroes, this field contains the calling. Clients also accept a model.
        deputy.Insert("prof", row.modelId);
        deputy.Insert("level", hero.Level);
        deputy.Insert("pos", ProtoHelper.Vector3ToSpObj(hero.Position - SIDE_DISTANCE * Vector3.UnitX));
        deputy.Insert("face", ProtoHelper.Vector3ToSpObj(hero.Forward));
        deputy.Insert("fightAttr", hero.DescribeAttributes());
        return deputy;
    }
}
