using System.Globalization;
using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>Who may strike at whom.</summary>
public sealed class EnemyTests : CastTest
{
    private const long OWNER = 100;

    private long mId = 1000;

    public EnemyTests()
    {
        ConfigHelper.GetParamConfig()!.SetValue("pkOpenLevel", "30");
        ConfigHelper.GetParamConfig()!.SetValue("evilValueThreshold", "50");
    }

    [Theory]
    // Players: first their company, then their place and level, then what they want.
    [InlineData("player pkMode=3", "player", true)]
    [InlineData("player pkMode=3 teamId=7", "player teamId=7", false)]
    [InlineData("player pkMode=3 gangId=7", "player gangId=7", false)]
    [InlineData("player pkMode=3", "player isSafeArea=1", false)]
    [InlineData("player pkMode=3", "player level=30", false)]
    [InlineData("player pkMode=3 level=30", "player", false)]
    [InlineData("player pkMode=3 evil=50", "player", false)]
    [InlineData("player pkMode=3", "player campId=0", false)]
    [InlineData("player pkMode=1", "player", false)]
    [InlineData("player pkMode=2", "player pkMode=3", true)]
    [InlineData("player pkMode=2", "player pkMode=1", false)]
    [InlineData("player pkMode=4 gangId=7 campId=21", "player pkMode=4 gangId=7 campId=22", true)]
    [InlineData("player pkMode=4 campId=21", "player pkMode=4 campId=21", false)]
    [InlineData("player pkMode=4 campId=21", "player pkMode=4 campId=22 isSafeArea=1", false)]
    [InlineData("player pkMode=1", "monster campId=2", true)]
    [InlineData("player gangId=7", "monster campId=2 gangId=7", false)]
    [InlineData("player", "monster", false)]
    [InlineData("player pkMode=3", "pet", false)]
    [InlineData("player pkMode=3", "deputy", false)]
    // Monsters: the two war camps know neither teams nor guilds.
    [InlineData("monster campId=2", "player", true)]
    [InlineData("monster campId=2 teamId=7", "player teamId=7", false)]
    [InlineData("monster campId=2 gangId=7", "player gangId=7", false)]
    [InlineData("monster campId=21 teamId=7", "player teamId=7", true)]
    [InlineData("monster campId=21", "monster campId=21", false)]
    [InlineData("monster campId=21", "npc campId=3", false)]
    [InlineData("monster", "player", false)]
    // Deputies: any other camp.
    [InlineData("deputy", "player", true)]
    [InlineData("deputy", "player isSafeArea=1", false)]
    [InlineData("deputy", "deputy", false)]
    // Pets and bullets: their owner, who is a peaceful player.
    [InlineData("pet", "monster campId=2", true)]
    [InlineData("pet", "monster campId=2 isSafeArea=1", false)]
    [InlineData("pet", "player", false)]
    [InlineData("bullet", "monster campId=2", true)]
    [InlineData("bullet", "monster", false)]
    public void Everybody_has_his_enemies(string striker, string target, bool isEnemy)
    {
        EnterPlayer(OWNER).coreProp.Parse(new() { ["level"] = 40, ["pkMode"] = 1 });

        Assert.Equal(isEnemy, Enter(striker).IsEnemy(Enter(target)));
    }

    [Fact]
    public void Who_was_attacked_may_strike_back_whatever_peace_he_keeps()
    {
        var player = (PlayerData)Enter("player pkMode=1");
        EntityData other = Enter("player"), friend = Enter("player gangId=7");
        player.coreProp.SetProp(PropDefine.gangId, 7L);

        player.AddFightBack(other.id);
        player.AddFightBack(other.id);
        player.AddFightBack(friend.id);
        Assert.True(player.IsEnemy(other));
        Assert.False(player.IsEnemy(friend));

        player.RemoveFightBack(other.id);
        Assert.False(player.IsEnemy(other));
    }

    [Fact]
    public void Nobody_strikes_himself_his_owner_or_for_an_owner_who_has_gone()
    {
        PlayerData owner = EnterPlayer(OWNER);
        EntityData pet = Enter("pet"), bullet = Enter("bullet"), monster = Enter("monster campId=2");
        owner.coreProp.SetProp(PropDefine.campId, 21);

        Assert.False(owner.IsEnemy(owner));
        Assert.False(owner.IsEnemy(null));
        Assert.False(pet.IsEnemy(owner));
        Assert.True(bullet.IsEnemy(monster));
        Scene.RemoveEntity(OWNER);
        Cast.Step();
        Assert.False(pet.IsEnemy(monster));
        Assert.False(bullet.IsEnemy(monster));
    }

    [Fact]
    public void Pets_that_the_server_gives_to_each_other_have_no_enemies()
    {
        var pet = Enter<PetData>(new PetCoreData { id = 5, etype = EntityType.Pet, belongID = 6 });
        Enter<PetData>(new PetCoreData { id = 6, etype = EntityType.Pet, belongID = 5 });

        Assert.False(pet.IsEnemy(Enter("monster campId=2")));
    }

    /// <param name="text">"player pkMode=3 level=40"</param>
    private EntityData Enter(string text)
    {
        string[] words = text.Split(' ');
        BaseCoreData core = words[0] switch
        {
            "player" => new PlayerCoreData { etype = EntityType.Player, level = 40 },
            "monster" => new MonsterCoreData { etype = EntityType.Monster },
            "npc" => new NpcCoreData { etype = EntityType.Npc },
            "pet" => new PetCoreData { etype = EntityType.Pet, belongID = OWNER },
            "deputy" => new DeputyCoreData { etype = EntityType.Deputy },
            _ => new BulletCoreData { etype = EntityType.Bullet, belongID = OWNER },
        };
        core.id = mId++;
        EntityData data = Enter<EntityData>(core);
        foreach (string[] pair in words.Skip(1).Select(word => word.Split('=')))
        {
            int value = int.Parse(pair[1], CultureInfo.InvariantCulture);
            if (pair[0] == PropDefine.campId)
                data.camp = (Camp)value;
            else
                data.coreProp.SetProp(pair[0], value);
        }
        return data;
    }
}
