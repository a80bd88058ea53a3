using System.Globalization;
using System.Numerics;
using Lua;

namespace Kestrun.Data;

/// <summary>The core data of a pet. The player's record keeps the look of the hero's own pet.</summary>
public sealed class PetCoreData : BaseCoreData
{
    /// <summary>The ID of the owner.</summary>
    public long belongID;
    public Dictionary<string, object?>? propExtras;
    public Dictionary<string, object?>? fightAttrs;
    public int[]? features;

    private static PlayerInfo Player => GlobalContext.loginManager.playerInfo;

    public override void Parse(SpObject data, long entityId)
    {
        base.Parse(data, entityId);
        ParseText(data["extra"], "PetExtraInfo", ParseExtra);
    }

    public override void Copy(BaseCoreData? newData)
    {
        if (newData is not PetCoreData other)
            return;
        base.Copy(other);
        other.belongID = belongID;
    }

    [Given]
    public void ParsePush(SpObject data, long entityId, long ownerId, Vector3 pos)
    {
        InitPet(entityId, ownerId, pos);
        configID = data.GetRequired("id").AsInt();
        nickName = data.GetRequired("name").AsString();
        level = data.GetRequired("level").AsInt();
        features = ProtoHelper.ToIntArray(data["features"]);
        fightAttrs = ToProps(data["fightAttr"]);
        magicalList = ProtoHelper.ToIntArray(data["magicalList"]);
        if (data["quality"] is { } quality)
            propExtras = new() { [PropDefine.quality] = quality.AsInt() };
    }

    /// <summary>Reads a pet that a script has created. The client simulates such a pet.</summary>
    public void ParseLus(LuaTable? propTable, LuaTable? fightTable, long entityId, long ownerId, Vector3 pos)
    {
        InitPet(entityId, ownerId, pos);
        mode = EntityMode.SINGLE;
        if (propTable is not null)
        {
            configID = ReadInt(propTable, "configId");
            level = ReadInt(propTable, "level");
            if (propTable[PropDefine.quality] is not null)
                propExtras = new() { [PropDefine.quality] = ReadInt(propTable, PropDefine.quality) };
        }
        if (fightTable is not null)
        {
            fightAttrs = [];
            foreach (var (name, _) in fightTable.GetPairs<string, object>())
                fightAttrs[name] = ReadInt(fightTable, name);
        }
        // If the hero already had a pet, the new one gets the same look, whatever the table contains.
        if (!scene.IsHero(ownerId) || Player.petConfigID == 0)
            return;
        magicalList = Player.petMagicList;
        configID = Player.petConfigID;
    }

    private void ParseExtra(SpObject extra)
    {
        belongID = extra.GetRequired("ownerId").AsLong();
        bool isHeroPet = scene.IsHero(belongID);
        if (isHeroPet)
        {
            // The hero's pet comes along to single-player scenes, where the client simulates it.
            if (scene.GetSceneData().singleScene)
                mode = EntityMode.SINGLE;
            // This stays null if the pet has no properties, because its items are then ignored, too.
            Player.petMagicList = null;
        }
        propExtras = ToProps(extra["extraAttr"]);
        if (propExtras is null)
            return;
        magicalList = ProtoHelper.ToIntArray(extra["magicalList"]);
        if (!isHeroPet)
            return;
        Player.petMagicList = magicalList?.ToArray();
        Player.petConfigID = configID;
    }

    private void InitPet(long entityId, long ownerId, Vector3 pos)
    {
        id = entityId;
        etype = EntityType.Pet;
        prof = 0;
        position = pos;
        FaceDirection(-Vector3.UnitZ);
        belongID = ownerId;
    }

    /// <summary>Reads a whole number from a table. Returns 0 if the table doesn't have it.</summary>
    private static int ReadInt(LuaTable table, string name)
    {
        object? value = table[name];
        if (value is null)
            return 0;
        string text = Convert.ToString(value, CultureInfo.InvariantCulture) ?? "";
        if (int.TryParse(text, CultureInfo.InvariantCulture, out int number))
            return number;
        throw new LuaArgumentException($"\"{name}\" must be a whole number, not {text}");
    }
}
