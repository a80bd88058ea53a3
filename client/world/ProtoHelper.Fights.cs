using Kestrun.Data;

namespace Kestrun;

/// <content>Sends the server what the hero does in a fight.</content>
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
        // The message calls the seed of the random numbers "time".
        args.Insert("time", data.seed);
        args.Insert("tars", GetIdsKnownToServer(data.targetList));
        args.Insert("step", data.step);
        args.Insert("bullet", data.bullet);
        // The targets whose properties the server must send.
        args.Insert("eids", GetIdsKnownToServer(data.reqList));
        SendProto("skill", args);
    }

    /// <summary>
    /// Sets the skill's targets to those that can fight. Also requests the attributes of the attacker and of all
    /// targets whose properties are outdated.
    /// </summary>
    /// <param name="targets">The IDs of the targets, or 0 for an attack without a target.</param>
    [Given]
    public static void QueryPlayerListData(int[]? targets, FightData attackData, AoiSkillData skillData)
    {
        // First replace the skill's targets. Then request the properties of all fighters for which they are outdated.
        skillData.targetList ??= [];
        List<long> fighters = skillData.targetList;
        fighters.Clear();
        if (targets is not { Length: > 0 })
            return;
        SpObject requestedIds = GetObj();
        AddIfPropertiesOutdated(requestedIds, attackData);
        foreach (int target in targets)
        {
            // 0 stands for an attack without a target.
            if (target == 0)
                fighters.Add(0);
            else if (attackData.scene.GetEntityData(target) is FightData fighter)
            {
                fighters.Add(target);
                AddIfPropertiesOutdated(requestedIds, fighter);
            }
        }

        if (requestedIds.AsTable()!.Count > 0)
            QueryAttributes(requestedIds);
        else
            requestedIds.DestroyObj();
    }

    /// <summary>Adds a fighter to the request if its properties are outdated and weren't requested a moment ago.</summary>
    private static void AddIfPropertiesOutdated(SpObject requestedIds, FightData fighter)
    {
        PropData props = fighter.propertyData;
        if (!props.IsNeedReq() || !props.CanReq())
            return;
        requestedIds.Append(fighter.id);
        props.SetReqTime();
    }

    /// <summary>Returns only the IDs that the server knows.</summary>
    private static SpObject GetIdsKnownToServer(List<long>? ids)
    {
        SpObject serverIds = GetObj();
        if (ids is null)
            return serverIds;
        foreach (long id in ids)
        {
            // Entities that exist only in this client have IDs above the 32-bit range.
            if (id < int.MaxValue)
                serverIds.Append(id);
        }
        return serverIds;
    }
}
