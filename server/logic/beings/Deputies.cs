using System.Numerics;
using Kestrun.Config;
using static Kestrun.Data.PushMgr;

namespace Kestrun.Server;

/// <summary>
/// Second fighters, who go along with a hero to places that he enters alone. His client brings them in and leads them.
/// </summary>
internal static class Deputies
{
    /// <summary>Metres from his side; on the other one floats his lantern.</summary>
    private const float BESIDE = 1.8f;

    public static void SendAlong(Hero hero) => hero.Tell(PushType.PushDeputyInfo, record =>
    {
        SpObject all = ProtoHelper.GetObj();
        foreach (DeputyConfig row in Tables.All<DeputyConfig>(ResourceDefine.DeputyCfg))
            all.Append(Describe(row, hero));
        record.Insert("deputyInfo", all);
    });

    /// <summary>What the first of them can do.</summary>
    public static SkillBook LearnSkills()
    {
        DeputyConfig squire = Tables.All<DeputyConfig>(ResourceDefine.DeputyCfg).First();
        return new([squire.normalSkillId, .. squire.skillIds ?? []], squire.modelId);
    }

    private static SpObject Describe(DeputyConfig row, Hero hero)
    {
        SpObject deputy = ProtoHelper.GetObj();
        deputy.Insert("avatarId", row.configId);
        deputy.Insert("name", row.name!);
        deputy.Insert("prof", row.modelId);
        deputy.Insert("level", hero.Level);
        deputy.Insert("pos", ProtoHelper.Vector3ToSpObj(hero.Position - BESIDE * Vector3.UnitX));
        deputy.Insert("face", ProtoHelper.Vector3ToSpObj(hero.Forward));
        deputy.Insert("fightAttr", hero.DescribeStrength());
        return deputy;
    }
}
