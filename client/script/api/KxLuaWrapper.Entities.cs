using Kestrun.Data;
using Lua;

namespace Kestrun;

/// <content>Who is in the scene.</content>
public static partial class KxLuaWrapper
{
    /// <summary>What there is to say of an entity at a glance; an empty table for nobody.</summary>
    /// <returns>Null while the scripts can't run.</returns>
    public static LuaTable? GetThumbData(long eid)
    {
        LuaTable? told = GlobalContext.luaManager.CreateTable();
        if (told is null || SceneHelper.GetEntityData(eid) is not { } data)
            return told;
        BaseCoreData core = data.coreData;
        told.Set("id", data.id);
        told.Set("etype", core.etype);
        told.Set("modelId", data.outlook.curModel);
        told.Set("name", core.nickName);
        told.Set("posX", core.position.X);
        told.Set("posY", core.position.Y);
        told.Set("posZ", core.position.Z);
        told.Set("mode", (int)core.mode);
        told.Set("state", data.stateData.state);
        told.Set("distId", core.distData.distId);
        told.Set("distIndex", core.distData.distIndex);
        if (data.config is { } row)
            told.Set("cfgId", row.configId);
        TellKind(told, data);
        told.Set(PropDefine.speed, data.coreProp.GetFloatProp(PropDefine.speed, true));
        TellInts(told, data.coreProp, PropDefine.campId);
        TellLongs(told, data.propertyData, PropDefine.gangId);
        TellInts(told, data.propertyData, PropDefine.honourId, PropDefine.gangPrivilege, PropDefine.gangPostType);
        return told;
    }

    /// <summary>Whether somebody is there, and where. Unlike a record it costs nothing in each frame.</summary>
    public static bool Locate(long eid, out float x, out float y, out float z)
    {
        EntityData? data = SceneHelper.GetEntityData(eid);
        (x, y, z) = data?.coreData.position is { } place ? (place.X, place.Y, place.Z) : default;
        return data is not null;
    }

    /// <summary>What only some kinds have.</summary>
    private static void TellKind(LuaTable told, EntityData data)
    {
        const string OWNER = "belongID", CALLING = "profession";
        PropData props = data.coreProp;
        switch (data)
        {
            case DropData drop:
                TellInts(told, props, PropDefine.itemId);
                TellLongs(told, props, PropDefine.createTime, PropDefine.teamId);
                told.Set(OWNER, drop.ownerId);
                break;
            case LootData:
                told.Set("itemId", data.coreData.itemId);
                told.Set("itemNum", data.coreData.itemNum);
                break;
            case PlayerData:
                told.Set("playerId", data.coreData.configID);
                told.Set(CALLING, data.coreData.prof);
                TellLongs(told, props, PropDefine.teamId);
                TellInts(told, props, PropDefine.level, PropDefine.vip);
                TellInts(told, data.propertyData, PropDefine.emoji, PropDefine.campfire);
                break;
            case MonsterData:
                told.Set(CALLING, data.coreData.prof);
                TellInts(told, props, PropDefine.level);
                TellLongs(told, props, PropDefine.hpMax);
                break;
            case BulletData bullet:
                told.Set(OWNER, bullet.belongID);
                break;
            case PetData pet:
                TellInts(told, props, PropDefine.level);
                TellLongs(told, props, PropDefine.hpMax);
                told.Set(OWNER, pet.belongID);
                break;
            case DeputyData:
                told.Set(CALLING, data.coreData.prof);
                TellLongs(told, props, PropDefine.teamId, PropDefine.hpMax);
                TellInts(told, props, PropDefine.level);
                break;
        }
    }

    private static void TellInts(LuaTable told, PropData props, params ReadOnlySpan<string> names)
    {
        foreach (string name in names)
            told.Set(name, props.GetIntProp(name, true));
    }

    private static void TellLongs(LuaTable told, PropData props, params ReadOnlySpan<string> names)
    {
        foreach (string name in names)
            told.Set(name, props.GetLongProp(name));
    }
}
