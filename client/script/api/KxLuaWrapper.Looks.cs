using Engine;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun;

/// <content>Figures for windows, which take no part in the scene, and what somebody's looks consist of.</content>
public static partial class KxLuaWrapper
{
    /// <summary>A figure that looks like a fighter and wears also what the table lists; gives its id.</summary>
    /// <param name="rideModelId">1 sets it on the mount.</param>
    /// <param name="showEffect">With the effects of what it wears.</param>
    /// <param name="outlookEntityId">The figure that is to change; 0 for a new one.</param>
    public static long CreateRoleOutlookEntity(
        long entityId, int[]? magicalTable, int rideModelId, bool showEffect, long outlookEntityId)
    {
        if (SceneHelper.GetEntityData(entityId) is not FightData source ||
            GetFigure(outlookEntityId, source.coreData.prof) is not { } figure)
            return 0;
        // The last one whom it showed may have been of another calling, whose things it would still wear.
        (figure.coreData.prof, figure.outlook.config) = (source.coreData.prof, source.outlook.config);
        int before = source.cosPlayData.beforeID;
        figure.outlook.curModel = before > 0 ? before : source.outlook.curModel;
        figure.outlook.ParseMagic(source.coreData.magicalList, true);
        if (magicalTable is not null)
            figure.outlook.UpdateMagic(magicalTable, showEffect);
        figure.coreProp.SetProp(PropDefine.rideId, rideModelId);
        return figure.id;
    }

    /// <summary>A figure of a calling or a model that wears what the table lists; gives its id.</summary>
    /// <param name="outlookEntityId">The figure that is to change; 0 for a new one.</param>
    public static long CreateNewOutlookEntity(int modelID, int[]? magicalTable, long outlookEntityId)
    {
        if (GetFigure(outlookEntityId, modelID) is not { } figure)
            return 0;
        figure.coreData.prof = modelID;
        figure.outlook.UpdateModelID(modelID);
        if (magicalTable is not null)
            figure.magicalList = magicalTable;
        return figure.id;
    }

    /// <summary>The figure's object, as soon as it is there.</summary>
    public static SceneObject? GetOutlookEntityObj(long entityId) =>
        SceneHelper.GetObjectById<OutlookEntity>(entityId)?.modelObject;

    /// <summary>The models of a player who wears what the table lists: body as a whole, head, body, left and right hand.</summary>
    public static int[] GetRoleModelsById(long entityId, int[]? magicalTable) =>
        SceneHelper.GetEntityData(entityId)?.coreData is PlayerCoreData player
            ? GetRoleModelsByProfession(player.prof, magicalTable)
            : [];

    /// <summary>The same for anybody of a calling.</summary>
    public static int[] GetRoleModelsByProfession(int prof, int[]? magicalTable)
    {
        if (Scene is not { } scene)
            return [];
        var looks = new OutLookData { scene = scene };
        looks.UpdateModelID(prof);
        if (magicalTable is not null)
            looks.ParseMagic(magicalTable, true);
        return [looks.curModel, looks.headID, looks.bodyID, looks.leftWeaponID, looks.rightWeaponID];
    }

    private static LookData? GetFigure(long id, int prof)
    {
        if (SceneHelper.GetEntityData(id) is LookData known)
            return known;
        long created = Scene?.CreateEntity(new BaseCoreData { etype = EntityType.Outlook, prof = prof }) ?? 0;
        return SceneHelper.GetEntityData(created) as LookData;
    }
}
