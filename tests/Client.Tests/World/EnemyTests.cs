using System.Globalization;
using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>The rules for which entities may attack each other.</summary>
public sealed class EnemyTests : EntityDataTest
{
    /// <summary>The player who owns all pets and bullets in these tests.</summary>
    private const long OWNER = 100;

    /// <summary>Players up to this level neither attack other players nor are attacked by them.</summary>
    private const int BEGINNER_LEVEL = 30;
    /// <summary>The level of players whose description has no level.</summary>
    private const int DEFAULT_LEVEL = 40;

    private long mNextId = 1000;

    public EnemyTests()
    {
        ConfigHelper.GetParamConfig()!.SetValue("pkOpenLevel", $"{BEGINNER_LEVEL}");
        // Players with this value of "evil" can't attack other players any more.
        ConfigHelper.GetParamConfig()!.SetValue("evilValueThreshold", "50");
    }

    /// <param name="attacker">The type of the attacker, and its properties.</param>
    [Theory]
    // Players in the mode "Kill" attack all other players, with some exceptions. Level 30 is still that of a beginner, and
    // a player whose "evil" is 50 can't attack any more.
    [InlineData("player pkMode=Kill", "player", true)]
    [InlineData("player pkMode=Kill teamId=7", "player teamId=7", false)]
    [InlineData("player pkMode=Kill gangId=7", "player gangId=7", false)]
    [InlineData("player pkMode=Kill", "player isSafeArea=1", false)]
    [InlineData("player pkMode=Kill", "player level=30", false)]
    [InlineData("player pkMode=Kill level=30", "player", false)]
    [InlineData("player pkMode=Kill evil=50", "player", false)]
    [InlineData("player pkMode=Kill", "player campId=None", false)]
    // In the other modes, players attack fewer players.
    [InlineData("player pkMode=Peace", "player", false)]
    [InlineData("player pkMode=Family", "player pkMode=Kill", true)]
    [InlineData("player pkMode=Family", "player pkMode=Peace", false)]
    [InlineData("player pkMode=Special gangId=7 campId=Yan", "player pkMode=Special gangId=7 campId=Huang", true)]
    [InlineData("player pkMode=Special campId=Yan", "player pkMode=Special campId=Yan", false)]
    [InlineData("player pkMode=Special campId=Yan", "player pkMode=Special campId=Huang isSafeArea=1", false)]
    // The mode doesn't matter for other targets.
    [InlineData("player pkMode=Peace", "monster campId=Monster", true)]
    [InlineData("player gangId=7", "monster campId=Monster gangId=7", false)]
    [InlineData("player", "monster", false)]
    [InlineData("player pkMode=Kill", "pet", false)]
    [InlineData("player pkMode=Kill", "deputy", false)]
    // Monsters attack other camps. Only those of the two camps at war also attack their own team and gang.
    [InlineData("monster campId=Monster", "player", true)]
    [InlineData("monster campId=Monster teamId=7", "player teamId=7", false)]
    [InlineData("monster campId=Monster gangId=7", "player gangId=7", false)]
    [InlineData("monster campId=Yan teamId=7", "player teamId=7", true)]
    [InlineData("monster campId=Yan", "monster campId=Yan", false)]
    [InlineData("monster campId=Yan", "npc campId=Npc", false)]
    [InlineData("monster", "player", false)]
    // Deputies attack any other camp.
    [InlineData("deputy", "player", true)]
    [InlineData("deputy", "player isSafeArea=1", false)]
    [InlineData("deputy", "deputy", false)]
    // Pets and bullets attack the same targets as their owner, who is a peaceful player.
    [InlineData("pet", "monster campId=Monster", true)]
    [InlineData("pet", "monster campId=Monster isSafeArea=1", false)]
    [InlineData("pet", "player", false)]
    [InlineData("bullet", "monster campId=Monster", true)]
    [InlineData("bullet", "monster", false)]
    public void Type_and_properties_decide_which_targets_are_enemies(string attacker, string target, bool isEnemy)
    {
        CreatePlayer(OWNER).coreProp.Parse(new() { ["level"] = DEFAULT_LEVEL, ["pkMode"] = (int)PkMode.Peace });

        Assert.Equal(isEnemy, CreateEntity(attacker).IsEnemy(CreateEntity(target)));
    }

    [Fact]
    public void A_peaceful_player_may_strike_back_at_an_attacker_from_another_gang()
    {
        const long GANG = 7;
        var player = (PlayerData)CreateEntity("player pkMode=Peace");
        player.coreProp.SetProp(PropDefine.gangId, GANG);
        EntityData attacker = CreateEntity("player"), gangMember = CreateEntity($"player gangId={GANG}");

        // Even if the attacker is added twice, it needs to be removed only once.
        player.AddFightBack(attacker.id);
        player.AddFightBack(attacker.id);
        player.AddFightBack(gangMember.id);
        Assert.True(player.IsEnemy(attacker));
        Assert.False(player.IsEnemy(gangMember));

        player.RemoveFightBack(attacker.id);
        Assert.False(player.IsEnemy(attacker));
    }

    [Fact]
    public void A_player_does_not_attack_itself_and_a_pet_does_not_attack_its_owner()
    {
        PlayerData owner = CreatePlayer(OWNER);
        EntityData pet = CreateEntity("pet");
        // The owner isn't an enemy even if it has another camp than its pet.
        owner.camp = Camp.Yan;

        Assert.False(owner.IsEnemy(owner));
        Assert.False(owner.IsEnemy(null));
        Assert.False(pet.IsEnemy(owner));
    }

    [Fact]
    public void Pets_and_bullets_without_their_owner_have_no_enemies()
    {
        CreatePlayer(OWNER);
        // CreateEntity creates pets and bullets that belong to OWNER.
        EntityData pet = CreateEntity("pet"), bullet = CreateEntity("bullet"), monster = CreateEntity("monster campId=Monster");
        Assert.True(bullet.IsEnemy(monster));

        Scene.RemoveEntity(OWNER);
        Entities.ProcessRequests();

        Assert.False(pet.IsEnemy(monster));
        Assert.False(bullet.IsEnemy(monster));
    }

    [Fact]
    public void Two_pets_that_own_each_other_have_no_enemies()
    {
        PetData pet = CreatePet(5, owner: 6);
        CreatePet(6, owner: 5);

        Assert.False(pet.IsEnemy(CreateEntity("monster campId=Monster")));
    }

    /// <summary>Creates an entity from a description.</summary>
    /// <param name="description">The type and the properties, for example "player pkMode=Kill level=40".</param>
    private EntityData CreateEntity(string description)
    {
        string[] words = description.Split(' ');
        BaseCoreData core = words[0] switch
        {
            "player" => new PlayerCoreData { etype = EntityType.Player, level = DEFAULT_LEVEL },
            "monster" => new MonsterCoreData { etype = EntityType.Monster },
            "npc" => new NpcCoreData { etype = EntityType.Npc },
            "pet" => new PetCoreData { etype = EntityType.Pet, belongID = OWNER },
            "deputy" => new DeputyCoreData { etype = EntityType.Deputy },
            "bullet" => new BulletCoreData { etype = EntityType.Bullet, belongID = OWNER },
            _ => throw new ArgumentException(description),
        };
        core.id = mNextId++;
        EntityData data = CreateEntity<EntityData>(core);
        foreach (string word in words.Skip(1))
        {
            string[] pair = word.Split('=');
            SetProperty(data, pair[0], pair[1]);
        }
        return data;
    }

    private static void SetProperty(EntityData data, string name, string value)
    {
        if (name == PropDefine.campId)
            data.camp = Enum.Parse<Camp>(value);
        else if (name == PropDefine.pkMode)
            data.coreProp.SetProp(name, (int)Enum.Parse<PkMode>(value));
        else
            data.coreProp.SetProp(name, int.Parse(value, CultureInfo.InvariantCulture));
    }
}
