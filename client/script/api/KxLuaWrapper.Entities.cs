/*
 * Gives scripts a snapshot of one entity by its ID, either as a Lua table or as bare coordinates.
 * GetThumbData fills the table in stages: first the general values, then those that
 * AddValuesOfType picks by the class of the entity's data, and last its speed, camp, gang and
 * honour. AddInts and AddLongs copy properties by name, and the same string serves as the
 * property's name and as the key in the table. The values are read during the call, so a script
 * has to call again to see changes.
 */
using System.Numerics;
using Kestrun.Data;
using Lua;

namespace Kestrun;

/// <content>Information about the entities in the scene.</content>
public static partial class KxLuaWrapper
{
    /// <summary>Returns the most important values of an entity, or an empty table if there is no such entity.</summary>
    /// <returns>Null while no scripts are running.</returns>
    public static LuaTable? GetThumbData(long eid)
    {
        LuaTable? result = GlobalContext.luaManager.CreateTable();
        // An unknown ID leaves here with the table still empty, so a script can read a field and
        // get nil without testing the result first.
        if (result is null || SceneHelper.GetEntityData(eid) is not { } data)
            return result;
        BaseCoreData core = data.coreData;
        result.Set("id", data.id);
        result.Set("etype", core.etype);
        result.Set("modelId", data.outlook.curModel);
        result.Set("name", core.nickName);
        result.Set("posX", core.position.X);
        result.Set("posY", core.position.Y);
        result.Set("posZ", core.position.Z);
        result.Set("mode", (int)core.mode);
        result.Set("state", data.stateData.state);
        result.Set("distId", core.distData.distId);
        result.Set("distIndex", core.distData.distIndex);
        // Without a config the key "cfgId" is left out, so scripts must expect nil here.
        if (data.config is { } config)
            result.Set("cfgId", config.configId);
        AddValuesOfType(result, data);
        result.Set(PropDefine.speed, data.coreProp.GetFloatProp(PropDefine.speed, withVariation: true));
        // The camp is read from coreProp, but the gang values and the honour from propertyData. A
        // name has to stay with the set that holds it.
        AddInts(result, data.coreProp, PropDefine.campId);
        AddLongs(result, data.propertyData, PropDefine.gangId);
        AddInts(result, data.propertyData, PropDefine.honourId, PropDefine.gangPrivilege, PropDefine.gangPostType);
        return result;
    }

    /// <summary>
    /// Returns whether an entity exists, and its position. It creates no table, so scripts can call it in every frame.
    /// </summary>
    public static bool TryGetPosition(long eid, out float x, out float y, out float z)
    {
        EntityData? data = SceneHelper.GetEntityData(eid);
        // A missing entity gives (0, 0, 0), which can also be a real position, so only the return
        // value tells the two apart.
        Vector3 position = data?.coreData.position ?? default;
        x = position.X;
        y = position.Y;
        z = position.Z;
        return data is not null;
    }

    /// <summary>Adds the values that only some types of entities have.</summary>
    private static void AddValuesOfType(LuaTable result, EntityData data)
    {
        const string OWNER = "belongID", PROFESSION = "profession";
        PropData props = data.coreProp;
        // There is no default case: data of any other class adds nothing, and the table keeps just
        // the general values.
        switch (data)
        {
            case DropData drop:
                AddInts(result, props, PropDefine.itemId);
                AddLongs(result, props, PropDefine.createTime, PropDefine.teamId);
                result.Set(OWNER, drop.ownerId);
                break;
            case LootData:
                // Loot has its item in coreData, whereas a drop has it among its properties.
                result.Set("itemId", data.coreData.itemId);
                result.Set("itemNum", data.coreData.itemNum);
                break;
            case PlayerData:
                // This is the configID of the player, not the entity ID, which is already in the
                // table as "id".
                result.Set("playerId", data.coreData.configID);
                result.Set(PROFESSION, data.coreData.prof);
                AddLongs(result, props, PropDefine.teamId);
                AddInts(result, props, PropDefine.level, PropDefine.vip);
                AddInts(result, data.propertyData, PropDefine.emoji, PropDefine.campfire);
                break;
            case MonsterData:
                result.Set(PROFESSION, data.coreData.prof);
                AddInts(result, props, PropDefine.level);
                AddLongs(result, props, PropDefine.hpMax);
                break;
            case BulletData bullet:
                result.Set(OWNER, bullet.belongID);
                break;
            case PetData pet:
                AddInts(result, props, PropDefine.level);
                AddLongs(result, props, PropDefine.hpMax);
                result.Set(OWNER, pet.belongID);
                break;
            case DeputyData:
                result.Set(PROFESSION, data.coreData.prof);
                AddLongs(result, props, PropDefine.teamId, PropDefine.hpMax);
                AddInts(result, props, PropDefine.level);
                break;
        }
    }

    private static void AddInts(LuaTable result, PropData props, params ReadOnlySpan<string> names)
    {
        foreach (string name in names)
            result.Set(name, props.GetIntProp(name, withVariation: true));
    }

    /// <summary>
    /// Unlike AddInts, this passes no withVariation. Moving a name from one helper to the other
    /// therefore changes both the width of the number and how it is read.
    /// </summary>
    private static void AddLongs(LuaTable result, PropData props, params ReadOnlySpan<string> names)
    {
        foreach (string name in names)
            result.Set(name, props.GetLongProp(name));
    }
}
