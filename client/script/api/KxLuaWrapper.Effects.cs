using System.Numerics;
using Engine;
using Kestrun.Data;
using Lua;

namespace Kestrun;

/// <content>Effects on entities and in the scene.</content>
public static partial class KxLuaWrapper
{
    /// <summary>
    /// Plays an effect on an entity, by its row in the table "effect". Returns a new ID for RemoveEffectToEntity.
    /// </summary>
    /// <param name="bindType">
    /// 1 to play it where hits appear on the entity, 0 to play it where its row in the table says.
    /// </param>
    public static long AddEffectToEntity(long entityId, int effectId, int bindType) =>
        GetEntity(entityId)?.OnCreateEffectToEntity(effectId, bindType) ?? 0;

    /// <summary>
    /// The same as AddEffectToEntity, but the effect always faces a position.
    /// </summary>
    /// <param name="isLoadWait">
    /// True to wait for the file of the effect, false to play nothing if the file isn't loaded.
    /// </param>
    public static long AddEffectFacePoint(
        long entityId, int effectId, int bindType, float x, float y, float z, bool isLoadWait)
    {
        Vector3 position = ScriptArguments.CheckPosition(x, y, z);
        return GetEntity(entityId)?.OnCreateEffectFaceToPoint(effectId, bindType, position, isLoadWait) ?? 0;
    }

    /// <summary>Removes an effect from an entity, by the ID that AddEffectToEntity has returned.</summary>
    public static void RemoveEffectToEntity(long entityId, long effectId) =>
        GetEntity(entityId)?.OnRemoveEffectToEntity(effectId);

    /// <summary>
    /// Changes how an entity is drawn. Type 1 lets it flash, and needs a colour and the seconds as "args". Type 8 fades
    /// it, and needs a boolean. Type 9 gives it a soft shine, and needs three numbers: how high the light is above the
    /// camera, how sharp the shine is, and how bright. Type 0 ends these effects.
    /// </summary>
    public static void SetEntityMaterialEffect(long entityId, int effectType, object?[]? args)
    {
        object?[] values = args ?? [];
        bool areValuesValid = (SpecialEffect)effectType switch
        {
            SpecialEffect.BehitColor => values is [Color, double or long, ..],
            SpecialEffect.Fade => values is [bool, ..],
            SpecialEffect.UIPlayer => values is [double or long, double or long, double or long, ..],
            _ => true,
        };
        if (!areValuesValid)
            throw new LuaArgumentException("argument 3: effect 1 needs a table with a colour and a number, " +
                "effect 8 a table with a boolean, effect 9 a table with three numbers");
        GetEntity(entityId)?.SetMaterialEffect((SpecialEffect)effectType, values);
    }

    /// <summary>
    /// Plays an effect at a position, by its row in the table "effect". Returns a new ID for RemoveEffectToScene.
    /// </summary>
    /// <param name="sceneEffectTagID">A number with which several effects can be removed together.</param>
    /// <param name="isLoadWait">
    /// True to wait for the file of the effect, false to play nothing if the file isn't loaded.
    /// </param>
    public static long AddEffectToScene(
        int effectId, float x, float y, float z, int sceneEffectTagID, bool isLoadWait) =>
        Scene?.PlaySceneEffect(
            effectId, ScriptArguments.CheckPosition(x, y, z), sceneEffectTagID, useCache: true, isLoadWait) ?? 0;

    /// <summary>Hides all effects that were played at positions, or shows them again.</summary>
    public static void SetAllSceneEffectHide(bool hide) => Scene?.SetAllSceneEffectHide(hide);

    /// <summary>Removes all effects at positions that have this row of the table "effect" and this tag.</summary>
    public static void RemoveSceneEffect(int effectConfigId, int sceneEffectTagId) =>
        Scene?.RemoveSceneEffect(effectConfigId, sceneEffectTagId);

    /// <summary>Removes a single effect, by the ID that AddEffectToScene has returned.</summary>
    public static void RemoveEffectToScene(long effectObjId) => Scene?.RemoveSceneEffect(effectObjId);
}
