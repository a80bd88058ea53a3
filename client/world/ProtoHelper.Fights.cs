using Kestrun.Data;

namespace Kestrun;

/// <content>Requests that tell what the hero does in a fight, made from the records of the world.</content>
public static partial class ProtoHelper
{
    public static void SendSprintData(RollHandler rollData)
    {
        SpObject args = GetObj();
        args.Insert("forward", Vector3ToSpObj(rollData.forward));
        args.Insert("pos", Vector3ToSpObj(rollData.pos));
        SendProto("sprint", args);
    }

    public static void SendAttackData(AoiSkillData data)
    {
        SpObject args = GetObj();
        args.Insert("skill", data.skillID);
        args.Insert("pos", Vector3ToSpObj(data.pos));
        args.Insert("forward", Vector3ToSpObj(data.forward));
        args.Insert("time", data.seed);
        args.Insert("tars", KnownToServer(data.targetList));
        args.Insert("step", data.step);
        args.Insert("bullet", data.bullet);
        args.Insert("eids", KnownToServer(data.reqList));
        SendProto("skill", args);
    }

    /// <summary>
    /// Makes those of the targets who fight the skill's, and asks for the attributes of all whose figures are old.
    /// </summary>
    /// <param name="targets">0 stands for a blow that hits nobody.</param>
    [Given]
    public static void QueryPlayerListData(int[]? targets, FightData attackData, AoiSkillData skillData)
    {
        List<long> hit = skillData.targetList ??= [];
        hit.Clear();
        if (targets is not { Length: > 0 })
            return;
        SpObject ids = GetObj();
        AddStale(ids, attackData);
        foreach (int target in targets)
        {
            if (target == 0)
                hit.Add(0);
            else if (attackData.scene.GetEntityData(target) is FightData fighter)
            {
                hit.Add(target);
                AddStale(ids, fighter);
            }
        }

        if (ids.AsTable()!.Count > 0)
            QueryAttributes(ids);
        else
            ids.DestroyObj();
    }

    private static void AddStale(SpObject ids, FightData fighter)
    {
        PropData figures = fighter.propertyData;
        if (!figures.IsNeedReq() || !figures.CanReq())
            return;
        ids.Append(fighter.id);
        figures.SetReqTime();
    }

    /// <summary>The client gives its own entities ids from the highest 32-bit number on.</summary>
    private static SpObject KnownToServer(List<long>? ids)
    {
        SpObject known = GetObj();
        if (ids is null)
            return known;
        foreach (long id in ids)
        {
            if (id < int.MaxValue)
                known.Append(id);
        }

        return known;
    }
}
