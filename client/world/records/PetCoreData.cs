using System.Globalization;
using System.Numerics;
using Lua;

namespace Kestrun.Data;

/// <summary>A pet. The player's record remembers the looks of the hero's own one.</summary>
public sealed class PetCoreData : BaseCoreData
{
    /// <summary>Its owner.</summary>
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
        Place(entityId, ownerId, pos);
        configID = data.Need("id").AsInt();
        nickName = data.Need("name").AsString();
        level = data.Need("level").AsInt();
        features = ProtoHelper.ToIntArray(data["features"]);
        fightAttrs = ToProps(data["fightAttr"]);
        magicalList = ProtoHelper.ToIntArray(data["magicalList"]);
        if (data["quality"] is { } quality)
            propExtras = new() { [PropDefine.quality] = quality.AsInt() };
    }

    /// <summary>A pet that the scripts make, and the client simulates.</summary>
    public void ParseLus(LuaTable? propTable, LuaTable? fightTable, long entityId, long ownerId, Vector3 pos)
    {
        Place(entityId, ownerId, pos);
        mode = EntityMode.SINGLE;
        if (propTable is not null)
        {
            configID = Read(propTable, "configId");
            level = Read(propTable, "level");
            if (propTable[PropDefine.quality] is not null)
                propExtras = new() { [PropDefine.quality] = Read(propTable, PropDefine.quality) };
        }
        if (fightTable is not null)
        {
            fightAttrs = [];
            foreach (var (name, _) in fightTable.GetPairs<string, object>())
                fightAttrs[name] = Read(fightTable, name);
        }
        // The hero's own one looks as it did before, if he had one.
        if (!scene.IsHero(ownerId) || Player.petConfigID == 0)
            return;
        magicalList = Player.petMagicList;
        configID = Player.petConfigID;
    }

    private void ParseExtra(SpObject extra)
    {
        belongID = extra.Need("ownerId").AsLong();
        bool isHeros = scene.IsHero(belongID);
        // It goes with him to where the client simulates him.
        if (isHeros && scene.GetSceneData().singleScene)
            mode = EntityMode.SINGLE;
        if (isHeros)
            Player.petMagicList = null;
        propExtras = ToProps(extra["extraAttr"]);
        if (propExtras is null)
            return;
        magicalList = ProtoHelper.ToIntArray(extra["magicalList"]);
        if (!isHeros)
            return;
        Player.petMagicList = magicalList?.ToArray();
        Player.petConfigID = configID;
    }

    private void Place(long entityId, long ownerId, Vector3 pos)
    {
        id = entityId;
        etype = EntityType.Pet;
        prof = 0;
        position = pos;
        Face(-Vector3.UnitZ);
        belongID = ownerId;
    }

    private static int Read(LuaTable table, string name)
    {
        object? value = table[name];
        string text = Convert.ToString(value, CultureInfo.InvariantCulture) ?? "";
        if (value is null)
            return 0;
        if (int.TryParse(text, CultureInfo.InvariantCulture, out int number))
            return number;
        throw new LuaArgumentException($"\"{name}\" must be a whole number, not {text}");
    }
}
