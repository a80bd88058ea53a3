using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

public sealed class MonsterAndPetTests : EntityTest
{
    private const int MOSSRAM = 21;
    private const int OLD_CAIRN = 23;
    private const int PET = 401;
    private const int HOOD = 1;

    public MonsterAndPetTests() => OpenBundles("resources_prefab*");

    [Fact]
    public void One_that_its_last_blow_throws_away_lies_there_and_is_gone()
    {
        MonsterEntity ram = EnterMonster(MOSSRAM, new(0, 0, 4));
        RamRow.dieFlyRate = 1;
        Hit(ram, 1);
        Assert.True(ram.IsStateOn(State.STAND));

        Hit(ram, 100000);
        List<int> states = [];
        long id = ram.id;
        Until(() =>
        {
            if (Scene.IsEntityExist(id) && (states.Count == 0 || !ram.IsStateOn(states[^1])))
                states.Add(ram.GetCurState());
            if (ram.IsStateOn(State.FLOORDOWN))
                Assert.Equal(7, ram.position.Z, 0.01f);
            return !Scene.IsEntityExist(id);
        });
        Assert.Equal([State.FLY, State.FLOORDOWN, State.DISAPPEAR], states[^3..]);
    }

    [Theory]
    [InlineData(MOSSRAM, "float", State.FLOAT)]
    [InlineData(OLD_CAIRN, "float", State.STAND)]
    [InlineData(OLD_CAIRN, "hit", State.RIGIDITY)]
    public void Some_endure_what_others_do_not(int row, string motion, int state)
    {
        MonsterEntity monster = EnterMonster(row, new(0, 0, 4));
        Until(() => monster.IsStateOn(State.STAND));
        Hit(monster, 1, motion);
        Step();
        Assert.Equal(State.GetStateName(state), State.GetStateName(monster.GetCurState()));
    }

    [Fact]
    public void Out_of_a_fight_it_gets_its_life_back()
    {
        MonsterEntity ram = EnterMonster(MOSSRAM, new(0, 0, 4));
        (RamRow.awayRecover, RamRow.awayRecoverInterval) = (10, 0.5f);
        var data = (MonsterData)GetData(ram);
        data.coreProp.SetProp(PropDefine.hpMax, 100);
        data.SetFightState(true);
        data.coreProp.SetProp(PropDefine.hp, 75L);
        StepFor(1);
        Assert.Equal(75, LifeOf(ram));
        data.SetFightState(false);
        StepFor(0.4);
        Assert.Equal(75, LifeOf(ram));
        StepFor(0.3);
        Assert.Equal(85, LifeOf(ram));
        StepFor(1.5);
        Assert.Equal(100, LifeOf(ram));
    }

    [Fact]
    public void It_walks_and_runs_as_fast_as_it_moves()
    {
        MonsterEntity ram = EnterMonster(MOSSRAM, new(0, 0, 4));
        ram.MoveToPoint(new(6, 0, 4), false, false);
        Until(() => ram.IsStateOn(State.RUN));
        Assert.Equal(new(6, 0, 4), ((MonsterData)GetData(ram)).clickData.path![^1]);
        Until(() => ram.IsStateOn(State.STAND));
        Assert.Equal(6, ram.position.X, 0.1f);
    }

    /// <summary>A master whom the server has stopped has no speed.</summary>
    [Theory]
    [InlineData(6)]
    [InlineData(0)]
    public void A_pet_follows_its_master_and_nothing_hurts_it(int speed)
    {
        PetEntity pet = EnterPet();
        HeroData hero = Scene.GetHeroData()!;
        hero.coreProp.SetProp(PropDefine.speed, speed);
        Hit(pet, 50);
        StepFor(0.5);
        Assert.Equal((1, true), (LifeOf(pet), pet.isActive));

        Vector3 start = pet.position;
        Scene.GetObjectById<HeroEntity>(HERO)!.position = new(0, 0, 9);
        StepFor(0.4);
        Assert.True(pet.IsStateOn(State.RUN) && pet.position != start);
        Until(() => Vector3.Distance(pet.position, new(0, 0, 9)) < 4.1f && pet.IsStateOn(State.STAND));

        Scene.GetObjectById<HeroEntity>(HERO)!.position = new(0, 0, -12);
        StepFor(0.3);
        Assert.InRange(Vector3.Distance(pet.position, new(0, 0, -12)), 0, 4.1f);
    }

    /// <summary>He has a dancer's looks, and his life is the client's business.</summary>
    [Fact]
    public void A_deputy_wears_what_its_data_says_and_goes_where_it_is_sent()
    {
        DeputyEntity deputy = AddEntity<DeputyEntity>(new DeputyCoreData
        {
            etype = EntityType.Deputy, prof = 1, fightAttrs = new() { [PropDefine.hpMax] = 300, [PropDefine.speed] = 5 },
        }, new(3, 0, 3));
        Assert.Equal(300, LifeOf(deputy));
        Engine.Mesh own = MeshOf(deputy);
        GetData(deputy).magicalList = [HOOD];
        Until(() => MeshOf(deputy) != own);
        Engine.Mesh hooded = MeshOf(deputy);
        const int RAMS_COAT = 103;
        ((FightData)GetData(deputy)).buffData.AddBuff(RAMS_COAT);
        Until(() => MeshOf(deputy) != hooded);
        ((FightData)GetData(deputy)).buffData.RemoveBuff(RAMS_COAT);
        Until(() => MeshOf(deputy) == hooded);
        GetData(deputy).magicalList = [];
        Until(() => MeshOf(deputy).VertexCount == own.VertexCount);

        deputy.MoveToPoint(new(6, 0, 3), false, false);
        Until(() => deputy.IsStateOn(State.RUN));
        Until(() => deputy.IsStateOn(State.STAND));
        Assert.Equal(6, deputy.position.X, 0.1f);
    }

    private static Engine.Mesh MeshOf(DeputyEntity deputy) =>
        deputy.transform!.GetComponent<Engine.SkinnedMeshRenderer>()!.Mesh!;

    private MonsterEntity EnterMonster(int row, Vector3 position) =>
        AddEntity<MonsterEntity>(new MonsterCoreData { etype = EntityType.Monster, configID = row }, position);

    private PetEntity EnterPet() => AddEntity<PetEntity>(
        new PetCoreData { etype = EntityType.Pet, configID = PET, belongID = HERO, magicalList = [3] }, new(0, 0, 3));

    private static MonsterConfig RamRow => ConfigHelper.GetConfig<MonsterConfig>(ResourceDefine.MonsterCfg, MOSSRAM)!;

    /// <summary>The hero, who stands at the zero point, strikes it.</summary>
    private void Hit(BaseEntity entity, int damage, string motion = "hit_slight") => GetData(entity).coreData.behitBox.Damage(
        HERO, damage, false, false, false, 0, true, new() { targetMotion = motion }, EntityType.Hero, false, true);

    private long LifeOf(BaseEntity entity) => GetData(entity).propertyData.GetLongProp(PropDefine.hp);
}
