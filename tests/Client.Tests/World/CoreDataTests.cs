/*
 * Checks how the scene turns the entity records in the server's events into core data. The tests
 * put an event into the fake server's queue with Server.AddEntity or AddEvent, let SendAndRun
 * deliver it and run frames, and only then read the result through GetCoreData, which looks up the
 * entity with the shared ID. Values specific to an entity type travel in an encoded "extra" field
 * next to the common fields. The pet test also relies on the player's record, which carries data
 * from one pet to the next, and the last test copies core data directly without the server.
 */
using System.Numerics;
using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>The core data of entities, as the server's events contain it.</summary>
public sealed class CoreDataTests : ServerEventTest
{
    /// <summary>
    /// The entity that the events add and GetCoreData looks up. It differs from HERO, so it also
    /// serves as an owner who isn't the hero.
    /// </summary>
    private const long ID = 77;

    // Types of doodads, and the targets of the first two.
    private const int TELEPORTER = 2;
    private const int JUMP = 6;
    private const int OTHER_DOODAD = 3;
    private const int SCENE = 1003;
    private const int JUMP_ID = 8;

    [Fact]
    public void A_player_gets_all_values_of_the_event()
    {
        const int BUFF = 201, LAYER = 2, ELAPSED = 500, DURATION = 1500, ITEM = 4, GANG = 12;
        const long CREATOR = 9;
        Vector3 position = new(2.5f, 1, -3), forward = new(-1, 0, 0);
        SpObject buff = ServerEvents.CreateRecord(("id", BUFF), ("curLayer", LAYER), ("totalTick", ELAPSED),
            ("duration", DURATION), ("creator", CREATOR));
        // These values are encoded on their own and nested in the event as one field, so the
        // client has to decode twice to reach them.
        string extra = Server.Encode("PlayerExtraInfo", ("magicalList", ServerEvents.CreateList(ITEM)),
            ("extraAttr", ServerEvents.CreateRecord(("gangId", GANG))));

        Server.AddEntity(ID, EntityType.Player, position, ("name", "Wren"), ("objId", 21), ("level", 5),
            ("forward", forward), ("buffs", ServerEvents.CreateList(buff)), ("extra", extra));
        SendAndRun(frames: 2);

        PlayerCoreData core = GetCoreData<PlayerCoreData>();
        Assert.Equal(position, core.position);
        Assert.Equal("Wren", core.nickName);
        Assert.Equal(21, core.configID);
        Assert.Equal(5, core.level);
        // Compares directions instead of quaternions, because a quaternion and its negative
        // describe the same rotation. Turning the Z axis by -90 degrees around Y gives the
        // expected (-1, 0, 0), and the tolerance absorbs rounding.
        Assert.True(Vector3.Distance(forward, Vector3.Transform(Vector3.UnitZ, core.rotation)) < 0.001f);
        Assert.Equal([ITEM], core.magicalList!);
        // The gang ends up among the entity's properties, not in a field of the core data like the
        // other values.
        Assert.Equal(GANG, GetData<PlayerData>(ID).coreProp.GetLongProp(PropDefine.gangId));

        // The record's keys differ from the fields of the buff: curLayer becomes layer, and
        // totalTick becomes passTime. The times arrive unconverted, as 500 and 1500.
        Buff initialBuff = core.buffList!.Single();
        Assert.Equal(BUFF, initialBuff.buffId);
        Assert.Equal(LAYER, initialBuff.layer);
        Assert.Equal(CREATOR, initialBuff.creator);
        Assert.Equal(ELAPSED, initialBuff.passTime);
        Assert.Equal(DURATION, initialBuff.duration);
    }

    [Fact]
    public void An_entity_without_a_direction_has_a_valid_rotation()
    {
        // A zero vector can't be normalized, since dividing by its length gives NaN. The expected
        // result is therefore the identity rotation.
        Server.AddEntity(ID, EntityType.Player, default, ("forward", Vector3.Zero));
        SendAndRun();

        Assert.Equal(Quaternion.Identity, GetCoreData<PlayerCoreData>().rotation);
    }

    [Theory]
    [InlineData(true, State.APPEAR)]
    [InlineData(false, State.STAND)]
    [InlineData(null, State.APPEAR)]
    public void A_monster_appears_unless_the_server_says_that_it_was_there_before(bool? isAppearing, int initialState)
    {
        // The pattern matches true and false but not null. For null, the extra data is still sent
        // but lacks isAppearing, so the test tells a missing value from an explicit false.
        string extra = isAppearing is { } value
            ? Server.Encode("MonsterExtraInfo", ("isAppearing", value))
            : Server.Encode("MonsterExtraInfo", ("extraAttr", ServerEvents.CreateRecord(("level", 3))));

        Server.AddEntity(ID, EntityType.Monster, default, ("extra", extra));
        SendAndRun();

        Assert.Equal(initialState, GetCoreData<MonsterCoreData>().initState);
    }

    /// <summary>The type of a doodad decides whether its extra data describes a teleporter, a jump or nothing.</summary>
    [Theory]
    [InlineData(TELEPORTER, SCENE, 0)]
    [InlineData(JUMP, 0, JUMP_ID)]
    [InlineData(OTHER_DOODAD, 0, 0)]
    public void A_doodad_has_the_target_that_belongs_to_its_type(int doodadType, int sceneId, int jumpId)
    {
        const int DISTRIBUTION_ID = 40, GROUP = 3;
        // The third type also gets teleporter data with scene 1003, yet 0 is expected, which shows
        // that the type decides and not the data that happens to be there.
        string target = doodadType == JUMP
            ? Server.Encode("JumpInfo", ("jumpId", JUMP_ID))
            : Server.Encode("TeleporterInfo", ("sceneId", SCENE), ("isToSpawnPos", true),
                ("toPos", ProtoHelper.Vector3ToSpObj(new(1, 2, 3))));
        string extra = Server.Encode("DoodadExtraInfo", ("ownerType", 0), ("owner", 0), ("doodadType", doodadType),
            ("distId", DISTRIBUTION_ID), ("extraData", target));

        Server.AddEntity(ID, EntityType.Doodad, default, ("groupId", GROUP), ("extra", extra));
        SendAndRun();

        // The distribution ID comes from the extra data, but the group comes from the event's
        // common fields.
        DistData data = GetCoreData<DoodadCoreData>().distData;
        Assert.Equal(DISTRIBUTION_ID, data.distId);
        Assert.Equal(GROUP, data.groupId);
        Assert.Equal(sceneId, data.sceneId);
        Assert.Equal(jumpId, data.jumpId);
    }

    [Fact]
    public void The_heros_next_pet_looks_like_the_last_one()
    {
        const int PET = 401;
        int[] items = [4, 5];
        // The hero has had another pet before.
        Player.petMagicList = [1];
        // The client only remembers the items of a pet that has extra attributes, such as a quality.
        string extra = Server.Encode("PetExtraInfo", ("ownerId", HERO), ("magicalList", ServerEvents.CreateList(items)),
            ("extraAttr", ServerEvents.CreateRecord(("quality", 2))));
        Server.AddEntity(ID, EntityType.Pet, default, ("objId", PET), ("extra", extra));
        SendAndRun();
        // The list was [1] before, so finding 4 and 5 shows that the arrival of the hero's pet
        // replaced it.
        Assert.Equal(items, Player.petMagicList!);

        PetCoreData heroPet = CreatePetFromScript(owner: HERO);
        Assert.Equal(PET, heroPet.configID);
        Assert.Equal(items, heroPet.magicalList!);
        // The client simulates all pets that scripts create.
        Assert.Equal(EntityMode.SINGLE, heroPet.mode);

        // This owner is not the hero, so the remembered items must not reach the pet.
        PetCoreData otherPet = CreatePetFromScript(owner: ID);
        Assert.Null(otherPet.magicalList);

        // The script sets no properties, so the pet has only what the client remembers.
        PetCoreData CreatePetFromScript(long owner)
        {
            var pet = new PetCoreData { scene = Scene };
            pet.ParseLus(propTable: null, fightTable: null, entityId: 0, owner, pos: default);
            return pet;
        }
    }

    [Fact]
    public void Loot_stays_at_its_position_until_the_server_removes_it()
    {
        var position = new Vector3(4, 0, 4);
        Server.AddEntity(ID, EntityType.Loot, position, ("objId", 21));
        SendAndRun(frames: 2);
        LootCoreData core = GetCoreData<LootCoreData>();
        Assert.Equal(position, core.targetPos);
        Assert.Equal(21, core.configID);

        Server.AddEvent(AoiMgr.AOIType.EntityDel, ID);
        SendAndRun(frames: 2);
        // Asks the scene directly, because GetCoreData would fail for an entity that is gone.
        Assert.Null(Scene.GetEntityData(ID));
    }

    [Fact]
    public void Core_data_is_copied_only_to_an_object_of_the_same_type()
    {
        var deputy = new DeputyCoreData { etype = EntityType.Deputy, position = new(1, 2, 3), magicalList = [4] };
        var otherDeputy = new DeputyCoreData();
        deputy.Copy(otherDeputy);
        Assert.Equal(deputy.position, otherDeputy.position);
        Assert.Equal(deputy.etype, otherDeputy.etype);
        Assert.Equal([4], otherDeputy.magicalList!);
        // The lists have equal contents but are separate objects, so a later change to one doesn't
        // show up in the other.
        Assert.NotSame(deputy.magicalList, otherDeputy.magicalList);

        var drop = new DropCoreData { etype = EntityType.Drop, position = new(1, 2, 3) };
        var monster = new MonsterCoreData();
        // Both types have a position and an entity type, but even these shared fields keep their
        // defaults when the types differ.
        drop.Copy(monster);
        Assert.Equal(default, monster.position);
        Assert.Equal(0, monster.etype);
    }

    /// <summary>
    /// Fails the test if the entity is missing, because the null that results is not a T. The type
    /// must match exactly, so a subclass of T fails too.
    /// </summary>
    private T GetCoreData<T>() where T : BaseCoreData => Assert.IsType<T>(Scene.GetEntityData(ID)?.coreData);
}
