using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Lua;

namespace Kestrun;

/// <content>Entities that the client simulates. Scripts create and remove them.</content>
public static partial class KxLuaWrapper
{
    /// <summary>
    /// Creates an entity from the file of the current place, such as "Config/distribute/1001.txt", by its key there.
    /// Returns the new ID.
    /// </summary>
    public static long CreateEntity(int type, string? key) => key is null ? 0 : SceneHelper.CreateEntity(type, key);

    /// <summary>
    /// Creates an entity from a row of the table for this type of entity, such as "monster". Returns the new ID.
    /// </summary>
    public static long CreateEntity(int type, int configId, float x, float y, float z) =>
        SceneHelper.CreateEntity(
            type, configId, ScriptArguments.CheckPosition(x, y, z), name: "", bRobot: false, aiName: "");

    /// <summary>
    /// Creates a player with the hero's clothes and weapons, but without other items such as wings. Returns the new ID.
    /// </summary>
    public static long CreatePlayerEntityByHero(float x, float y, float z)
    {
        Vector3 position = ScriptArguments.CheckPosition(x, y, z);
        if (SceneHelper.GetHeroData() is not { } hero)
            return 0;
        var copy = new PlayerCoreData();
        hero.coreData.Copy(copy);
        int[] clothesAndWeapons = copy.magicalList?.Where(IsClothesOrWeapon).ToArray() ?? [];
        copy.magicalList = clothesAndWeapons.Length > 0 ? clothesAndWeapons : null;
        copy.etype = EntityType.Player;
        return AddToScene(copy, position);
    }

    /// <summary>
    /// Creates a copy of a monster, or of a deputy (a second fighter that belongs to a player). Returns the new ID.
    /// </summary>
    public static long CopyTargetEntity(long eid, float x, float y, float z)
    {
        Vector3 position = ScriptArguments.CheckPosition(x, y, z);
        BaseCoreData? source = SceneHelper.GetEntityData(eid)?.coreData;
        if (source is null)
            return 0;
        if (source.etype is not (EntityType.Monster or EntityType.Deputy))
        {
            LogHelper.Warning("===== Cant copy entity.etype = " + source.etype);
            return 0;
        }
        BaseCoreData copy = BaseCoreData.CreateForType(source.etype)!;
        source.Copy(copy);
        return AddToScene(copy, position);
    }

    /// <summary>Removes an entity.</summary>
    public static void RemoveEntity(long eid) => Scene?.RemoveEntity(eid);

    /// <summary>
    /// Creates the hero's pet. The first table contains "configId", "level" and "quality", the second one the pet's
    /// fighting properties.
    /// </summary>
    public static void CreateSinglePet(LuaTable? propTable, LuaTable? fightTable)
    {
        using (propTable)
        using (fightTable)
        {
            if (Scene is not { } scene || scene.GetHeroData() is not { } hero)
                return;
            var pet = new PetCoreData { scene = scene };
            pet.ParseLus(propTable, fightTable, entityId: 0, hero.id, hero.coreData.position);
            GlobalContext.loginManager.playerInfo.petEntityId = scene.CreateEntity(pet);
        }
    }

    /// <summary>Creates loot that falls from one position to another and then flies to an entity.</summary>
    /// <param name="param">The path on which the loot flies to the entity.</param>
    /// <param name="traceEid">The ID of the entity that gets the loot.</param>
    public static void CreateLootEntity(int configId, Vector3 createPos, string? param, Vector3 targetPos, long traceEid,
        int itemId, long itemNum)
    {
        const float FULL_TURN = 360;
        Scene?.CreateEntity(new LootCoreData
        {
            etype = EntityType.Loot,
            configID = configId,
            position = ScriptArguments.CheckPosition(createPos),
            rotation = Angles.ToRotation(new Vector3(0, RandomHelper.RandomFloat(FULL_TURN), 0)),
            targetPos = ScriptArguments.CheckPosition(targetPos),
            param = param,
            traceEid = traceEid,
            itemId = itemId,
            itemNum = itemNum,
        });
    }

    private static bool IsClothesOrWeapon(int item) => item > 0 &&
        ConfigHelper.GetConfig<MagicalConfig>(ResourceDefine.MagicCfg, item) is
            { showType: MagicType.FASHION or MagicType.WEAPON };

    private static long AddToScene(BaseCoreData core, Vector3 position)
    {
        core.position = position;
        return Scene?.CreateEntityAndData(core)?.id ?? 0;
    }
}
