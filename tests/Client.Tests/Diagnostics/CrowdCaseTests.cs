using System.Numerics;
using Kestrun.Data;
using Kestrun.Test;

namespace Kestrun.Tests.Diagnostics;

/// <summary>Tests the cases that create, change or remove entities around the hero.</summary>
public sealed class CrowdCaseTests : EntityDataTest
{
    /// <summary>A case finds the hero in its first frame, and creates its crowd in the third.</summary>
    private const int FRAMES_TO_CREATE = 3;
    private const int FRAMES_PER_SECOND = 30;
    /// <summary>Parameters for the behaviour of monsters.</summary>
    private const int STAND_STILL = 0, NORMAL = 1, WALK_AROUND = 2;
    /// <summary>The number of monsters in a group.</summary>
    private const int MONSTERS = 3;
    private const long OTHER_PLAYER = 5, MONSTER = 6;

    private readonly HeroData mHero;
    private readonly List<long> mStoppedMonsters = [];

    public CrowdCaseTests()
    {
        GlobalContext.sceneManager = Scene;
        mHero = CreateHero();
        EventDispatcher.CreateListeners().Listen(KxEventType.OnStopAI, mStoppedMonsters.Add);
    }

    [Theory]
    [InlineData(3, 0)]
    [InlineData(3, 1)]
    [InlineData(3, 2)]
    [InlineData(0, 1)]
    public void A_group_of_monsters_is_replaced_after_the_given_number_of_seconds(int monsterCount, int seconds)
    {
        TestAddEntityCase monsters = StartMonsterCase(monsterCount, seconds, NORMAL);
        RunFrames(monsters, FRAMES_TO_CREATE);
        AssertGroupStays();

        // The next group is created one frame after the first one was removed.
        RunFrames(monsters, 1);
        AssertGroupStays();

        void AssertGroupStays()
        {
            // The group is removed in the second frame after its time is over.
            Assert.Equal(monsterCount, GetOtherEntities().Length);
            RunFrames(monsters, seconds * FRAMES_PER_SECOND + 1);
            Assert.Equal(monsterCount, GetOtherEntities().Length);

            RunFrames(monsters, 1);
            Assert.Empty(GetOtherEntities());
        }
    }

    /// <summary>
    /// The normal behaviour needs a second to start, so it can't be stopped earlier. It must also stop if the case itself lets
    /// the monsters walk around.
    /// </summary>
    [Theory]
    [InlineData(NORMAL, 2, 0)]
    [InlineData(STAND_STILL, 1, 0)]
    [InlineData(STAND_STILL, 2, MONSTERS)]
    [InlineData(WALK_AROUND, 1, 0)]
    [InlineData(WALK_AROUND, 2, MONSTERS)]
    public void The_normal_behaviour_of_monsters_is_stopped_after_a_second_if_another_one_was_chosen(
        int behaviour, int seconds, int expectedStoppedMonsters)
    {
        TestAddEntityCase monsters = StartMonsterCase(MONSTERS, seconds, behaviour);

        RunFrames(monsters, FRAMES_TO_CREATE + seconds * FRAMES_PER_SECOND + 1);

        Assert.Equal(expectedStoppedMonsters, mStoppedMonsters.Count);
    }

    [Fact]
    public void The_client_calculates_the_heros_attacks_on_the_monsters_until_the_case_ends()
    {
        mHero.coreData.mode = EntityMode.MULT;
        TestAddEntityCase monsters = StartMonsterCase(MONSTERS, seconds: 1, NORMAL);
        RunFrames(monsters, FRAMES_TO_CREATE);
        // In this mode, the client calculates the attacks. In the mode MULT, the server does.
        Assert.Equal(EntityMode.SINGLE, mHero.coreData.mode);

        monsters.Exit();
        Entities.ProcessRequests();

        Assert.Empty(GetOtherEntities());
        Assert.Equal(EntityMode.MULT, mHero.coreData.mode);
    }

    /// <summary>Starts the case that creates groups of monsters.</summary>
    /// <param name="seconds">How long each group stays.</param>
    private static TestAddEntityCase StartMonsterCase(int monsterCount, int seconds, int behaviour)
    {
        const int MONSTER_ROW = 1004101;
        var monsters = new TestAddEntityCase();
        monsters.Enter([$"{monsterCount}", $"{MONSTER_ROW}", $"{seconds}", $"{behaviour}"]);
        return monsters;
    }

    [Fact]
    public void Each_created_player_has_a_pet_in_the_same_gang()
    {
        var players = new TestAddPlayerCase();
        // Four players with random clothes stay for one second, run around and use all skills.
        players.Enter(["4", "1", "1", "2"]);
        RunFrames(players, FRAMES_TO_CREATE);

        EntityData[] crowd = GetOtherEntities();
        int[] playerAndPet = [EntityType.Player, EntityType.Pet];
        Assert.Equal([.. playerAndPet, .. playerAndPet, .. playerAndPet, .. playerAndPet], crowd.Select(data => data.coreData.etype));
        // A family name has one or two characters, and a given name has two.
        Assert.All(crowd, data => Assert.InRange(data.coreData.nickName!.Length, 3, 4));
        Assert.All(crowd.OfType<PetData>(), pet => Assert.True(pet.IsSameGang(Scene.GetEntityData(pet.belongID)!)));

        players.Exit();
        Entities.ProcessRequests();
        Assert.Empty(GetOtherEntities());
    }

    [Fact]
    public void Players_for_a_war_stand_in_rings_of_ten_around_the_hero()
    {
        const int PLAYERS = 25, PLAYERS_PER_RING = 10;
        const float RING_DISTANCE = 2;
        mHero.coreData.position = new(100, 0, 50);
        mHero.coreData.forward = Vector3.UnitX;
        // Each ring begins on the right of the hero.
        Vector3 heroRight = -Vector3.UnitZ;
        var war = new TestWarCase();
        // The players have no pets and the fourth profession, and they fight.
        war.Enter([$"{PLAYERS}", "0", "4", "1"]);

        RunFrames(war, FRAMES_TO_CREATE);

        EntityData[] crowd = GetOtherEntities();
        Assert.Equal(PLAYERS, crowd.Length);
        for (int i = 0; i < crowd.Length; i++)
        {
            int ring = i / PLAYERS_PER_RING + 1;
            Vector3 offset = crowd[i].coreData.position - mHero.coreData.position;
            Assert.Equal(ring * RING_DISTANCE, offset.Length(), 0.001f);
            bool isFirstInRing = i % PLAYERS_PER_RING == 0;
            if (isFirstInRing)
                Assert.Equal(0, Vector3.Distance(heroRight, Vector3.Normalize(offset)), 0.001f);
        }
    }

    [Fact]
    public void Players_for_a_war_have_a_fixed_level_and_the_client_controls_them_from_the_next_frame_on()
    {
        const int PLAYERS = 25, WITHOUT_PETS = 0, PROFESSION = 4, FIGHT_WITH_FIXED_LEVEL = 1, FIGHTER_LEVEL = 60;
        var war = new TestWarCase();
        war.Enter([$"{PLAYERS}", $"{WITHOUT_PETS}", $"{PROFESSION}", $"{FIGHT_WITH_FIXED_LEVEL}"]);

        RunFrames(war, FRAMES_TO_CREATE);
        EntityData[] crowd = GetOtherEntities();
        Assert.Equal(PLAYERS, crowd.Length);
        Assert.All(crowd, data =>
        {
            Assert.Equal(PROFESSION, data.coreData.prof);
            Assert.Equal(FIGHTER_LEVEL, data.coreProp.GetIntProp(PropDefine.level, withVariation: false));
            // In this mode, the server controls the player.
            Assert.Equal(EntityMode.MULT, data.GetMode());
        });

        RunFrames(war, 1);
        // In this mode, the client does.
        Assert.All(crowd, data => Assert.Equal(EntityMode.SINGLE, data.GetMode()));
        // About half of the players are in another gang than the hero.
        Assert.Contains(crowd, mHero.IsEnemy);
    }

    [Fact]
    public void One_player_of_each_profession_walks_back_and_forth_and_then_mounts()
    {
        const int WALK_INTERVAL = 60, MOUNT_MODEL = 51;
        const float STEP = 2;
        var row = new TestFashionCase();
        // The other parameters only matter if all mounts are shown.
        row.Enter(["0", "0", $"{MOUNT_MODEL}", "0"]);
        RunFrames(row, FRAMES_TO_CREATE);

        EntityData[] players = GetOtherEntities();
        Assert.Equal([1, 2, 3, 4, 5], players.Select(data => data.coreData.prof));
        Assert.Equal([4 * STEP, 3 * STEP, 2 * STEP, STEP, 0], players.Select(data => (data.coreData.position - mHero.coreData.position).Z));

        foreach (float distance in (float[])[STEP, -STEP])
        {
            RunFrames(row, WALK_INTERVAL);
            var offset = new Vector3(distance, 0, distance);
            Assert.All(players, data => Assert.Equal(data.coreData.distData.bornPos + offset, Entities[data.id].WalkTarget));
        }

        // Two intervals have passed. The players mount at the end of the third one.
        Assert.DoesNotContain(players, IsOnMount);
        RunFrames(row, WALK_INTERVAL);
        Assert.All(players, data => Assert.True(IsOnMount(data)));

        static bool IsOnMount(EntityData data) =>
            data.outlook.rideModelId == MOUNT_MODEL && data.coreProp.GetIntProp(PropDefine.rideId, withVariation: false) == 1;
    }

    [Fact]
    public void All_entities_except_the_hero_are_removed()
    {
        CreatePlayer(OTHER_PLAYER, new(900, 0, 0));
        CreateMonster(MONSTER);
        Step(1, 1);
        // This search finds only the hero and the monster, because the player is 900 metres away. A search shortly afterwards
        // returns the same list, even with a larger radius. The case must still find the player.
        Assert.Equal(2, mHero.GetPosData().GetAroundList(0).Count);

        var removal = new TestRemoveEnitty();
        RunFrames(removal, 2);
        Assert.True(removal.CanQuit());
        Entities.ProcessRequests();

        Assert.Empty(GetOtherEntities());
        Assert.NotNull(Scene.GetHeroData());
    }

    [Fact]
    public void The_hero_and_the_pet_receive_random_clothes()
    {
        PetData pet = CreatePet(id: 7, owner: HERO);
        var clothes = new TestHeroRandomCase();
        clothes.Enter(["0", "0", "0", "0"]);
        Step(1, 1);

        RunFrames(clothes, 3);

        Assert.True(clothes.CanQuit());
        // The pet has one item. The hero's list has one entry for each type of item.
        const int TYPES_OF_ITEMS = 9;
        Assert.Single(pet.coreData.magicalList!);
        Assert.Equal(TYPES_OF_ITEMS, mHero.coreData.magicalList!.Length);
        // The four parameters turn off the types with the indexes 2 to 5, so their entries are 0.
        Assert.Equal([0, 0, 0, 0], mHero.coreData.magicalList[2..6]);
    }

    private void RunFrames(BaseCase testCase, int frames)
    {
        for (int i = 0; i < frames; i++)
        {
            testCase.Update();
            Entities.ProcessRequests();
        }
    }

    /// <summary>Returns all entities except the hero and the pet: those that a case has created, and those of the test.</summary>
    private EntityData[] GetOtherEntities()
    {
        const int MAX_LOCAL_ENTITIES = 100;
        IEnumerable<long> localIds = Enumerable.Range(0, MAX_LOCAL_ENTITIES).Select(i => KxData.FIRST_LOCAL_ID + i);
        return [.. localIds.Append(OTHER_PLAYER).Append(MONSTER).Select(Scene.GetEntityData).OfType<EntityData>()];
    }
}
