using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>Monsters, pets and deputies. The client simulates all of them.</summary>
public sealed class MonsterAndPetTests : EntityTest
{
    private const int MOSSRAM = 21;
    private const int OLD_CAIRN = 23;
    private const int PET = 401;
    /// <summary>An item that gives a pet the model of a kestrel.</summary>
    private const int KESTREL_LOOKS = 3;
    /// <summary>An item that a deputy can wear.</summary>
    private const int HAT = 1;

    public MonsterAndPetTests() => OpenBundles("resources_prefab*");

    private static MonsterConfig RamRow => ConfigHelper.GetConfig<MonsterConfig>(ResourceDefine.MonsterCfg, MOSSRAM)!;

    [Fact]
    public void A_monster_that_is_thrown_by_its_last_hit_dies_where_it_lands()
    {
        MonsterEntity ram = AddMonster(MOSSRAM, new(0, 0, 4));
        // Each last hit throws the ram. Other hits don't.
        RamRow.dieFlyRate = 1;
        SendHit(ram, damage: 1);
        Assert.True(ram.IsStateOn(State.STAND));

        SendHit(ram, damage: 100000);
        List<int> states = [];
        long id = ram.id;
        Until(() =>
        {
            if (Scene.IsEntityExist(id) && (states.Count == 0 || !ram.IsStateOn(states[^1])))
                states.Add(ram.GetCurState());
            // The ram was 4 metres away from the hero. The throw adds 3 metres.
            if (ram.IsStateOn(State.FLOORDOWN))
                Assert.Equal(7, ram.position.Z, 0.01f);
            return !Scene.IsEntityExist(id);
        });
        Assert.Equal([State.FLY, State.FLOORDOWN, State.DISAPPEAR], states[^3..]);
    }

    /// <summary>A cairn can't be lifted.</summary>
    [Theory]
    [InlineData(MOSSRAM, "float", State.FLOAT)]
    [InlineData(OLD_CAIRN, "float", State.STAND)]
    [InlineData(OLD_CAIRN, "hit", State.RIGIDITY)]
    public void Some_monsters_resist_some_hits(int row, string motion, int expectedState)
    {
        MonsterEntity monster = AddMonster(row, new(0, 0, 4));
        Until(() => monster.IsStateOn(State.STAND));

        SendHit(monster, damage: 1, motion);
        Step();

        Assert.Equal(State.GetStateName(expectedState), State.GetStateName(monster.GetCurState()));
    }

    [Fact]
    public void A_monster_recovers_when_it_does_not_fight()
    {
        MonsterEntity ram = AddMonster(MOSSRAM, new(0, 0, 4));
        // The ram recovers 10 % of its health every half second.
        RamRow.awayRecover = 10;
        RamRow.awayRecoverInterval = 0.5f;
        var data = (MonsterData)GetData(ram);
        data.coreProp.SetProp(PropDefine.hpMax, 100);
        data.SetFightState(true);
        data.coreProp.SetProp(PropDefine.hp, 75L);
        StepFor(1);
        Assert.Equal(75, GetHealth(ram));

        data.SetFightState(false);
        StepFor(0.4);
        Assert.Equal(75, GetHealth(ram));
        StepFor(0.3);
        Assert.Equal(85, GetHealth(ram));
        StepFor(1.5);
        Assert.Equal(100, GetHealth(ram));
    }

    [Fact]
    public void A_monster_runs_to_a_point_and_stands_there()
    {
        Vector3 target = new(6, 0, 4);
        MonsterEntity ram = AddMonster(MOSSRAM, new(0, 0, 4));

        WalkTo(ram, target);
        Until(() => ram.IsStateOn(State.RUN));
        Assert.Equal(target, ((MonsterData)GetData(ram)).clickData.path![^1]);

        Until(() => ram.IsStateOn(State.STAND));
        Assert.Equal(target.X, ram.position.X, 0.1f);
    }

    [Fact]
    public void A_pet_cannot_be_hurt()
    {
        PetEntity pet = AddPet();

        SendHit(pet, damage: 50);
        StepFor(0.5);

        // A pet always has a health of 1.
        Assert.Equal(1, GetHealth(pet));
        Assert.True(pet.isActive);
    }

    /// <summary>A pet that is more than 15 metres away from its owner doesn't run, but is placed there.</summary>
    /// <param name="ownerSpeed">0 for an owner whom the server has stopped. The pet follows nevertheless.</param>
    [Theory]
    [InlineData(6)]
    [InlineData(0)]
    public void A_pet_runs_after_its_owner_and_is_placed_there_if_the_owner_is_suddenly_far_away(int ownerSpeed)
    {
        // The pet runs to a point one metre behind its owner. If it is less than one metre away from there, it stays where it
        // is.
        const float MAX_DISTANCE = 2.1f;
        PetEntity pet = AddPet();
        HeroEntity hero = Scene.GetObjectById<HeroEntity>(HERO)!;
        Scene.GetHeroData()!.coreProp.SetProp(PropDefine.speed, ownerSpeed);
        StepFor(0.5);

        // The pet is near the origin, so its owner is some 9 metres away.
        hero.position = new(0, 0, 9);
        StepFor(0.4);
        Assert.True(pet.IsStateOn(State.RUN));
        Until(() => Vector3.Distance(pet.position, hero.position) < MAX_DISTANCE && pet.IsStateOn(State.STAND));

        // Now its owner is some 20 metres away.
        hero.position = new(0, 0, -12);
        StepFor(0.3);
        Assert.InRange(Vector3.Distance(pet.position, hero.position), 0, MAX_DISTANCE);
    }

    [Fact]
    public void A_deputy_walks_where_it_is_sent()
    {
        DeputyEntity deputy = AddDeputy();

        WalkTo(deputy, new(6, 0, 3));

        Until(() => deputy.IsStateOn(State.RUN));
        Until(() => deputy.IsStateOn(State.STAND));
        Assert.Equal(6, deputy.position.X, 0.1f);
    }

    /// <summary>The deputy looks like a dancer.</summary>
    [Fact]
    public void A_deputy_wears_what_its_data_says_also_after_a_transformation()
    {
        const int RAMS_COAT = 103;
        DeputyEntity deputy = AddDeputy();
        var data = (FightData)GetData(deputy);
        Mesh ownMesh = GetMesh(deputy);

        data.magicalList = [HAT];
        Until(() => GetMesh(deputy) != ownMesh, "the hat");
        Mesh meshWithHat = GetMesh(deputy);

        // The deputy looks like a ram for a while, and wears the hat again afterwards.
        data.buffData.AddBuff(RAMS_COAT);
        Until(() => GetMesh(deputy) != meshWithHat, "the ram");
        data.buffData.RemoveBuff(RAMS_COAT);
        Until(() => GetMesh(deputy) == meshWithHat, "the hat again");
        data.magicalList = [];
        Until(() => GetMesh(deputy).VertexCount == ownMesh.VertexCount, "the deputy without the hat");
    }

    /// <summary>Adds a pet of the hero.</summary>
    private PetEntity AddPet() => AddEntity<PetEntity>(
        new PetCoreData { etype = EntityType.Pet, configID = PET, belongID = HERO, magicalList = [KESTREL_LOOKS] }, new(0, 0, 3));

    private DeputyEntity AddDeputy()
    {
        const int DEPUTY_HEALTH = 300;
        DeputyEntity deputy = AddEntity<DeputyEntity>(new DeputyCoreData
        {
            etype = EntityType.Deputy, prof = 1, fightAttrs = new() { [PropDefine.hpMax] = DEPUTY_HEALTH, [PropDefine.speed] = 5 },
        }, new(3, 0, 3));
        Assert.Equal(DEPUTY_HEALTH, GetHealth(deputy));
        return deputy;
    }

    private static Mesh GetMesh(DeputyEntity deputy) => deputy.transform!.GetComponent<SkinnedMeshRenderer>()!.Mesh!;

    private MonsterEntity AddMonster(int row, Vector3 position) =>
        AddEntity<MonsterEntity>(new MonsterCoreData { etype = EntityType.Monster, configID = row }, position);

    /// <summary>Reports a hit by the hero, who is at the origin.</summary>
    private void SendHit(BaseEntity entity, int damage, string motion = "hit_slight") =>
        SendHit(GetData(entity), damage, motion, HERO, EntityType.Hero);

    private long GetHealth(BaseEntity entity) => GetData(entity).propertyData.GetLongProp(PropDefine.hp);
}
