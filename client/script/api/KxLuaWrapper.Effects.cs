using System.Numerics;
using Engine;
using Kestrun.Data;
using Lua;

namespace Kestrun;

/// <content>Effects on entities and in the scene.</content>
public static partial class KxLuaWrapper
{
    /// <summary>Plays an effect on somebody; gives its id.</summary>
    /// <param name="bindType">1 plays it where blows strike him, 0 where its row says.</param>
    public static long AddEffectToEntity(long entityId, int effectId, int bindType) =>
        GetEntity(entityId)?.OnCreateEffectToEntity(effectId, bindType) ?? 0;

    /// <summary>The same for one that looks at a place, wherever he goes.</summary>
    /// <param name="isLoadWait">Wait for its file instead of giving up.</param>
    public static long AddEffectFacePoint(
        long entityId, int effectId, int bindType, float x, float y, float z, bool isLoadWait)
    {
        Vector3 place = ScriptArguments.Place(x, y, z);
        return GetEntity(entityId)?.OnCreateEffectFaceToPoint(effectId, bindType, place, isLoadWait) ?? 0;
    }

    /// <summary>Ends an effect on somebody.</summary>
    public static void RemoveEffectToEntity(long entityId, long effectId) =>
        GetEntity(entityId)?.OnRemoveEffectToEntity(effectId);

    /// <summary>Lets somebody flash (1: colour, seconds), fade (8: true) or glow (9: three numbers); 0 ends that.</summary>
    public static void SetEntityMaterialEffect(long entityId, int effectType, object?[]? args)
    {
        object?[] values = args ?? [];
        bool isFit = (SpecialEffect)effectType switch
        {
            SpecialEffect.BehitColor => values is [Color, double or long, ..],
            SpecialEffect.Fade => values is [bool, ..],
            SpecialEffect.UIPlayer => values is [double or long, double or long, double or long, ..],
            _ => true,
        };
        if (!isFit)
            throw new LuaArgumentException("argument 3: effect 1 needs a table of a colour and a number, 8 one of a " +
                "truth value, 9 one of three numbers");
        GetEntity(entityId)?.SetMaterialEffect((SpecialEffect)effectType, values);
    }

    /// <summary>Plays an effect at a place; gives its id.</summary>
    /// <param name="sceneEffectTagID">By which it can be removed together with others.</param>
    /// <param name="isLoadWait">Wait for its file instead of giving up.</param>
    public static long AddEffectToScene(
        int effectId, float x, float y, float z, int sceneEffectTagID, bool isLoadWait) =>
        Scene?.PlaySceneEffect(effectId, ScriptArguments.Place(x, y, z), sceneEffectTagID, true, isLoadWait) ?? 0;

    /// <summary>Hides the effects that were played at places, or shows them again.</summary>
    public static void SetAllSceneEffectHide(bool hide) => Scene?.SetAllSceneEffectHide(hide);

    /// <summary>Ends all effects of a kind and a tag that were played at places.</summary>
    public static void RemoveSceneEffect(int effectConfigId, int sceneEffectTagId) =>
        Scene?.RemoveSceneEffect(effectConfigId, sceneEffectTagId);

    /// <summary>Ends one effect that was played at a place.</summary>
    public static void RemoveEffectToScene(long effectObjId) => Scene?.RemoveSceneEffect(effectObjId);
}
