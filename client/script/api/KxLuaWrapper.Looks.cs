using Engine;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun;

/// <content>
/// Figures that are only shown in windows, and the models that a player consists of. "magicalTable" is a list of items
/// to wear, such as clothes and weapons, by their rows in the table "magical_list".
/// </content>
public static partial class KxLuaWrapper
{
    /// <summary>
    /// Creates a figure that looks like a fighter and also wears these items. Returns the ID of the figure.
    /// </summary>
    /// <param name="rideModelId">1 to show the figure on its mount.</param>
    /// <param name="showEffect">True to show the effects of the items.</param>
    /// <param name="outlookEntityId">The ID of an existing figure to change, or 0 to create a new one.</param>
    public static long CreateRoleOutlookEntity(
        long entityId, int[]? magicalTable, int rideModelId, bool showEffect, long outlookEntityId)
    {
        if (SceneHelper.GetEntityData(entityId) is not FightData source)
            return 0;
        LookData? figure = GetOrCreateFigure(outlookEntityId, source.coreData.prof);
        if (figure is null)
            return 0;

        // The figure may have shown a player of another profession before. Without these two lines it would keep the
        // items of that profession.
        figure.coreData.prof = source.coreData.prof;
        figure.outlook.config = source.outlook.config;
        // If the fighter is transformed at the moment, show the model that it had before.
        int modelBeforeTransformation = source.cosPlayData.beforeID;
        figure.outlook.curModel = modelBeforeTransformation > 0 ? modelBeforeTransformation : source.outlook.curModel;
        figure.outlook.ParseMagic(source.coreData.magicalList, isUpdate: true);
        if (magicalTable is not null)
            figure.outlook.UpdateMagic(magicalTable, showEffect);
        figure.coreProp.SetProp(PropDefine.rideId, rideModelId);
        return figure.id;
    }

    /// <summary>
    /// Creates a figure from a profession or a model, which wears these items. Returns the ID of the figure.
    /// </summary>
    /// <param name="outlookEntityId">The ID of an existing figure to change, or 0 to create a new one.</param>
    public static long CreateNewOutlookEntity(int modelID, int[]? magicalTable, long outlookEntityId)
    {
        LookData? figure = GetOrCreateFigure(outlookEntityId, modelID);
        if (figure is null)
            return 0;
        // In spite of its name, modelID can be the ID of a profession. UpdateModelID then finds the profession's model.
        // If it is the ID of a model, no profession has this ID, and the figure has no profession.
        figure.coreData.prof = modelID;
        figure.outlook.UpdateModelID(modelID);
        if (magicalTable is not null)
            figure.magicalList = magicalTable;
        return figure.id;
    }

    /// <summary>Returns the object of a figure, or nil if it isn't loaded yet.</summary>
    public static SceneObject? GetOutlookEntityObj(long entityId) =>
        SceneHelper.GetObjectById<OutlookEntity>(entityId)?.modelObject;

    /// <summary>
    /// Returns the models of a player who wears these items: whole body, head, body, left hand and right hand.
    /// </summary>
    public static int[] GetRoleModelsById(long entityId, int[]? magicalTable) =>
        SceneHelper.GetEntityData(entityId)?.coreData is PlayerCoreData player
            ? GetRoleModelsByProfession(player.prof, magicalTable)
            : [];

    /// <summary>The same as GetRoleModelsById, for any player of a profession.</summary>
    public static int[] GetRoleModelsByProfession(int prof, int[]? magicalTable)
    {
        if (Scene is not { } scene)
            return [];
        var looks = new OutLookData { scene = scene };
        looks.UpdateModelID(prof);
        if (magicalTable is not null)
            looks.ParseMagic(magicalTable, isUpdate: true);
        return [looks.curModel, looks.headID, looks.bodyID, looks.leftWeaponID, looks.rightWeaponID];
    }

    private static LookData? GetOrCreateFigure(long id, int prof)
    {
        if (SceneHelper.GetEntityData(id) is LookData existing)
            return existing;
        long newId = Scene?.CreateEntity(new BaseCoreData { etype = EntityType.Outlook, prof = prof }) ?? 0;
        return SceneHelper.GetEntityData(newId) as LookData;
    }
}
