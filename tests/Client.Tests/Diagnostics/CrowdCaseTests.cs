using System.Numerics;
using Kestrun.Data;
using Kestrun.Test;

namespace Kestrun.Tests.Diagnostics;

/// <summary>Cases that bring in crowds, dress the hero, or take everybody away.</summary>
public sealed class CrowdCaseTests : EntityDataTest
{
    private const int STATE_WAIT = 3;

    private readonly HeroData mHero;
    private readonly List<long> mStopped = [];

    public CrowdCaseTests()
    {
        GlobalContext.sceneManager = Scene;
        mHero = CreateHero();
        EventDispatcher.CreateListeners().Listen(KxEventType.OnStopAI, mStopped.Add);
    }

    /// <summary>Somebody's crowd is there with the frame after it was made, and each wave one frame later than it went.</summary>
    [Theory]
    [InlineData("3|1004101|0|1", 1, 0)]
    [InlineData("3|1004101|1|1", 31, 0)]
    [InlineData("3|1004101|2|0", 61, 3)]
    [InlineData("3|1004101|1|2", 31, 0)]
    [InlineData("0|1004101|1|0", 31, 0)]
    public void A_wave_of_beasts_stays_as_long_as_it_should(string values, int frames, int stopped)
    {
        EntityMode usual = mHero.coreData.mode = EntityMode.MULT;
        var beasts = new TestAddEntityCase();
        beasts.Enter(values.Split('|'));
        int count = values[0] - '0';
        for (int wave = 0; wave < 2; wave++)
        {
            Run(beasts, wave == 0 ? STATE_WAIT : 1);
            Assert.Equal(count, CountOthers());
            mStopped.Clear();
            Run(beasts, frames);
            Assert.Equal(count, CountOthers());
            Assert.Equal(stopped, mStopped.Count);
            Run(beasts, 1);
            Assert.Equal(0, CountOthers());
        }
        Run(beasts, 1);
        Assert.Equal(EntityMode.SINGLE, mHero.coreData.mode);
        beasts.Exit();
        Entities.ProcessRequests();
        Assert.Equal((0, usual), (CountOthers(), mHero.coreData.mode));
    }

    [Fact]
    public void Players_come_with_their_pets()
    {
        var players = new TestAddPlayerCase();
        players.Enter(["4", "1", "1", "2"]);
        Run(players, STATE_WAIT);
        EntityData[] crowd = Others();
        Assert.Equal([1, 12, 1, 12, 1, 12, 1, 12], crowd.Select(data => data.coreData.etype));
        Assert.All(crowd, data => Assert.InRange(data.coreData.nickName!.Length, 3, 4));
        Assert.All(crowd.OfType<PetData>(), pet => Assert.True(pet.IsSameGang(Scene.GetEntityData(pet.belongID)!)));
        players.Exit();
        Entities.ProcessRequests();
        Assert.Empty(Others());
    }

    [Fact]
    public void A_war_begins_in_rings_of_ten_around_the_hero()
    {
        mHero.coreData.position = new(100, 0, 50);
        mHero.coreData.forward = Vector3.UnitX;
        var war = new TestWarCase();
        war.Enter(["25", "0", "4", "1"]);
        Run(war, STATE_WAIT);
        EntityData[] crowd = Others();
        for (int i = 0; i < crowd.Length; i++)
        {
            Vector3 way = crowd[i].coreData.position - mHero.coreData.position;
            Assert.Equal(2 * (i / 10 + 1), way.Length(), 0.001f);
            // Each ring begins at the hero's right hand.
            if (i % 10 == 0)
                Assert.Equal(-Vector3.UnitZ, Vector3.Normalize(way), (a, b) => Vector3.Distance(a, b) < 0.001f);
        }
        Assert.All(crowd, data => Assert.Equal((4, EntityMode.MULT, 60),
            (data.coreData.prof, data.GetMode(), data.coreProp.GetIntProp(PropDefine.level, false))));
        Run(war, 1);
        Assert.All(crowd, data => Assert.Equal(EntityMode.SINGLE, data.GetMode()));
        Assert.Contains(crowd, mHero.IsEnemy);
    }

    [Fact]
    public void Every_calling_walks_to_and_fro_and_mounts()
    {
        var row = new TestFashionCase();
        row.Enter(["0", "0", "51", "0"]);
        Run(row, STATE_WAIT);
        EntityData[] crowd = Others();
        Assert.Equal([(1, 8f), (2, 6), (3, 4), (4, 2), (5, 0)],
            crowd.Select(data => (data.coreData.prof, (data.coreData.position - mHero.coreData.position).Z)));
        foreach (float way in (float[])[2, -2])
        {
            Run(row, 60);
            Assert.All(crowd, data =>
                Assert.Equal(data.coreData.distData.bornPos + new Vector3(way, 0, way), Entities[data.id].WalkTarget));
        }
        Assert.DoesNotContain(crowd, data => data.outlook.rideModelId == 51 && data.coreProp.GetIntProp(PropDefine.rideId, false) == 1);
        Run(row, 60);
        Assert.All(crowd, data => Assert.Equal((51, 1), (data.outlook.rideModelId, data.coreProp.GetIntProp(PropDefine.rideId, false))));
    }

    /// <summary>However near those are whom the hero has just asked for.</summary>
    [Fact]
    public void Everybody_goes_but_the_hero()
    {
        CreatePlayer(5, new(900, 0, 0));
        CreateMonster(6);
        Step(1, 1);
        Assert.Equal(2, mHero.GetPosData().GetAroundList(0).Count);
        var removal = new TestRemoveEnitty();
        Run(removal, 2);
        Assert.True(removal.CanQuit());
        Entities.ProcessRequests();
        Assert.Empty(Others());
        Assert.NotNull(Scene.GetHeroData());
    }

    [Fact]
    public void The_hero_and_his_pet_are_dressed()
    {
        PetData pet = CreateEntity<PetData>(new PetCoreData { id = 7, etype = EntityType.Pet, belongID = HERO });
        var mirror = new TestHeroRandomCase();
        mirror.Enter(["0", "0", "0", "0"]);
        Step(1, 1);
        Run(mirror, 3);
        Assert.True(mirror.CanQuit());
        Assert.Equal((9, 1), (mHero.coreData.magicalList!.Length, pet.coreData.magicalList!.Length));
        Assert.Equal([0, 0, 0, 0], mHero.coreData.magicalList[2..6]);
    }

    private void Run(BaseCase one, int frames)
    {
        for (int i = 0; i < frames; i++)
        {
            one.Update();
            Entities.ProcessRequests();
        }
    }

    private int CountOthers() => Others().Length;

    private EntityData[] Others() => [.. Enumerable.Range(0, 100).Select(i => Scene.GetEntityData(KxData.FIRST_LOCAL_ID + i))
        .Concat([Scene.GetEntityData(5), Scene.GetEntityData(6)]).OfType<EntityData>()];
}
