using System.Numerics;
using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>What the client makes of those whom the server announces.</summary>
public sealed class CoreDataTests : EventTest
{
    private const long ID = 77;

    [Fact]
    public void Whoever_is_announced_stands_where_the_server_has_him_with_all_that_he_brings()
    {
        SpObject buff = ServerEvents.Record(
            ("id", 201), ("curLayer", 2), ("totalTick", 500), ("duration", 1500), ("creator", 9L));
        string extra = Server.Text("PlayerExtraInfo",
            ("magicalList", ServerEvents.List(4)), ("extraAttr", ServerEvents.Record(("gangId", 12))));
        Server.Add(ID, EntityType.Player, new(2.5f, 1, -3), ("forward", new Vector3(-1, 0, 0)),
            ("buffs", ServerEvents.List(buff)), ("extra", extra));
        Pass(2);

        PlayerCoreData core = Core<PlayerCoreData>();
        Assert.Equal(new(2.5f, 1, -3), core.position);
        Assert.Equal(("number 77", 21, 5), (core.nickName, core.configID, core.level));
        Assert.True(Vector3.Distance(new(-1, 0, 0), Vector3.Transform(Vector3.UnitZ, core.rotation)) < 0.001f);
        Assert.Equal([4], core.magicalList!);
        Buff brought = core.buffList!.Single();
        Assert.Equal((201, 2, 9L), (brought.buffId, brought.layer, brought.creator));
        Assert.Equal((500, 1500), (brought.passTime, brought.duration));
        Assert.Equal(12, Get<PlayerData>(ID).coreProp.GetLongProp(PropDefine.gangId));
    }

    [Fact]
    public void Whoever_looks_nowhere_keeps_a_sound_rotation()
    {
        Server.Add(ID, EntityType.Player, default, ("forward", default(Vector3)));
        Pass();
        Assert.Equal(Quaternion.Identity, Core<PlayerCoreData>().rotation);
    }

    [Theory]
    [InlineData(true, State.APPEAR)]
    [InlineData(false, State.STAND)]
    [InlineData(null, State.APPEAR)]
    public void A_monster_appears_unless_it_has_been_there(bool? isAppearing, int state)
    {
        string extra = isAppearing is { } value
            ? Server.Text("MonsterExtraInfo", ("isAppearing", value))
            : Server.Text("MonsterExtraInfo", ("extraAttr", ServerEvents.Record(("level", 3))));
        Server.Add(ID, EntityType.Monster, default, ("extra", extra));
        Pass();
        Assert.Equal(state, Core<MonsterCoreData>().initState);
    }

    [Theory]
    [InlineData(2, 1003, 0)]
    [InlineData(6, 0, 8)]
    [InlineData(3, 0, 0)]
    public void A_doodad_leads_where_its_kind_says(int doodadType, int sceneId, int jumpId)
    {
        string way = doodadType == 6
            ? Server.Text("JumpInfo", ("jumpId", 8))
            : Server.Text("TeleporterInfo", ("sceneId", 1003), ("isToSpawnPos", true),
                ("toPos", ProtoHelper.Vector3ToSpObj(new(1, 2, 3))));
        Server.Add(ID, EntityType.Doodad, default, ("extra", Server.Text("DoodadExtraInfo", ("ownerType", 0),
            ("owner", 0), ("doodadType", doodadType), ("distId", 40), ("extraData", way))));
        Pass();
        DistData place = Core<DoodadCoreData>().distData;
        Assert.Equal((40, 3, sceneId, jumpId), (place.distId, place.groupId, place.sceneId, place.jumpId));
    }

    [Fact]
    public void The_players_record_remembers_the_looks_of_his_pet()
    {
        Player.petMagicList = [1];
        string extra = Server.Text("PetExtraInfo", ("ownerId", HERO), ("magicalList", ServerEvents.List(4, 5)),
            ("extraAttr", ServerEvents.Record(("quality", 2))));
        Server.Add(ID, EntityType.Pet, default, ("objId", 401), ("extra", extra));
        Pass();
        Assert.Equal([4, 5], Player.petMagicList!);

        var again = new PetCoreData { scene = Scene };
        again.ParseLus(null, null, 0, HERO, new(1, 0, 0));
        Assert.Equal((401, EntityMode.SINGLE), (again.configID, again.mode));
        Assert.Equal([4, 5], again.magicalList!);

        var anothers = new PetCoreData { scene = Scene };
        anothers.ParseLus(null, null, 0, ID, default);
        Assert.Null(anothers.magicalList);
    }

    [Fact]
    public void Loot_lies_where_the_server_says_until_it_is_taken_away()
    {
        Server.Add(ID, EntityType.Loot, new(4, 0, 4));
        Pass(2);
        Assert.Equal((new Vector3(4, 0, 4), 21), (Core<LootCoreData>().targetPos, Core<LootCoreData>().configID));
        Server.Around(AoiMgr.AOIType.EntityDel, ID);
        Pass(2);
        Assert.Null(Scene.GetEntityData(ID));
    }

    [Fact]
    public void A_record_is_copied_only_to_one_of_its_kind()
    {
        var deputy = new DeputyCoreData { etype = EntityType.Deputy, position = new(1, 2, 3), magicalList = [4] };
        var other = new DeputyCoreData();
        deputy.Copy(other);
        Assert.Equal((deputy.position, deputy.etype), (other.position, other.etype));
        Assert.Equal([4], other.magicalList!);
        Assert.NotSame(deputy.magicalList, other.magicalList);

        var monster = new MonsterCoreData();
        new DropCoreData { etype = EntityType.Drop, position = new(1, 2, 3) }.Copy(monster);
        Assert.Equal((default, 0), (monster.position, monster.etype));
    }

    private T Core<T>() where T : BaseCoreData => Assert.IsType<T>(Scene.GetEntityData(ID)?.coreData);
}
