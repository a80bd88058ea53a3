using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Lua;

namespace Kestrun;

/// <content>Entities that the client simulates: they come and go as scripts want.</content>
public static partial class KxLuaWrapper
{
    /// <summary>Brings in whom the place's own file lists under a key; gives the new id.</summary>
    public static long CreateEntity(int type, string? key) => key is null ? 0 : SceneHelper.CreateEntity(type, key);

    /// <summary>Brings in somebody of a kind, by his row in its table; gives the new id.</summary>
    public static long CreateEntity(int type, int configId, float x, float y, float z) =>
        SceneHelper.CreateEntity(type, configId, ScriptArguments.Place(x, y, z), "", false, "");

    /// <summary>A player who looks like the hero, with his clothes and weapons alone; gives the new id.</summary>
    public static long CreatePlayerEntityByHero(float x, float y, float z)
    {
        Vector3 place = ScriptArguments.Place(x, y, z);
        if (SceneHelper.GetHeroData() is not { } hero)
            return 0;
        var copy = new PlayerCoreData();
        hero.coreData.Copy(copy);
        copy.magicalList = copy.magicalList?.Where(IsGarment).ToArray() is { Length: > 0 } worn ? worn : null;
        copy.etype = EntityType.Player;
        return Enter(copy, place);
    }

    /// <summary>Another monster or deputy like that one; gives the new id.</summary>
    public static long CopyTargetEntity(long eid, float x, float y, float z)
    {
        Vector3 place = ScriptArguments.Place(x, y, z);
        if (SceneHelper.GetEntityData(eid) is not { coreData: var source })
            return 0;
        if (source.etype is not (EntityType.Monster or EntityType.Deputy))
        {
            LogHelper.Warning("===== Cant copy entity.etype = " + source.etype);
            return 0;
        }
        BaseCoreData copy = BaseCoreData.ForType(source.etype)!;
        source.Copy(copy);
        return Enter(copy, place);
    }

    /// <summary>Sends an entity away.</summary>
    public static void RemoveEntity(long eid) => Scene?.RemoveEntity(eid);

    /// <summary>The hero's pet: "configId", "level" and "quality" in one table, what it fights with in the other.</summary>
    public static void CreateSinglePet(LuaTable? propTable, LuaTable? fightTable)
    {
        using (propTable)
        using (fightTable)
        {
            if (Scene is not { } scene || scene.GetHeroData() is not { } hero)
                return;
            var pet = new PetCoreData { scene = scene };
            pet.ParseLus(propTable, fightTable, 0, hero.id, hero.coreData.position);
            GlobalContext.loginManager.playerInfo.petEntityId = scene.CreateEntity(pet);
        }
    }

    /// <summary>Something that falls from one place to another, and flies to whom it belongs.</summary>
    /// <param name="param">The way on which it flies.</param>
    /// <param name="traceEid">To whom.</param>
    public static void CreateLootEntity(int configId, Vector3 createPos, string? param, Vector3 targetPos, long traceEid,
        int itemId, long itemNum)
    {
        const float FULL_TURN = 360;
        Scene?.CreateEntity(new LootCoreData
        {
            etype = EntityType.Loot,
            configID = configId,
            position = ScriptArguments.Place(createPos),
            rotation = Angles.ToRotation(new Vector3(0, RandomHelper.RandomFloat(FULL_TURN), 0)),
            targetPos = ScriptArguments.Place(targetPos),
            param = param,
            traceEid = traceEid,
            itemId = itemId,
            itemNum = itemNum,
        });
    }

    private static bool IsGarment(int item) => item > 0 &&
        ConfigHelper.GetConfig<MagicalConfig>(ResourceDefine.MagicCfg, item) is
            { showType: MagicType.FASHION or MagicType.WEAPON };

    private static long Enter(BaseCoreData core, Vector3 place)
    {
        core.position = place;
        return Scene?.CreateEntityAndData(core)?.id ?? 0;
    }
}
