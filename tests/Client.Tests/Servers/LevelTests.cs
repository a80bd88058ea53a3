using System.Numerics;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>What victories are worth.</summary>
public sealed class LevelTests : ValleyTest
{
    private const int LUNGE = 101;
    private const int STOOP = 401;
    private const int HORN = 12;

    [Fact]
    public void Defeated_beasts_bring_a_hero_on_and_everybody_sees_a_new_level()
    {
        Monster ram = Find<Monster>(beast => beast.Name == "Mossram");
        Listener wren = Enter("Wren", place: ram.Position), anna = Enter("Anna", place: ram.Position);
        Hero hero = wren.Hero!;
        hero.TakeDamage(ram, 300);
        ram.TakeDamage(hero, ram.Life);
        Assert.Equal((1, 1000, 700, 1f), (hero.Level, hero.MaxLife, hero.Life, hero.DamageFactor));
        Assert.Equal(ram.Level, wren.All("PropsSync").Single()["extraAttr"]!["exp"]!.AsInt());
        Assert.Empty(wren.All("Risen"));

        hero.AddExperience(4);
        Assert.Equal((2, 1100, 1100), (hero.Level, hero.MaxLife, hero.Life));
        Assert.True(hero.DamageFactor > 1);
        Assert.All([wren, anna], player =>
        {
            SpObject risen = player.All("Risen").Single();
            Assert.Equal((hero.Id, 2), (risen["eid"]!.AsLong(), risen["level"]!.AsInt()));
            Assert.Equal(1100, player.All("EntityInfoChanged").Last()["extraAttr"]!["hpMax"]!.AsInt());
        });
        Assert.Equal(2, wren.All("PropsSync").Last()["extraAttr"]!["level"]!.AsInt());

        // He comes again as he went.
        Role role = hero.Role;
        World.Leave(wren);
        World.Join(wren, role);
        Assert.Equal((2, 1100), (wren.Hero!.Level, wren.Hero.Life));
        hero.Role.Experience = int.MaxValue / 2;
        World.Join(wren, role);
        Assert.Equal(10, wren.Hero.Level);
    }

    [Fact]
    public void Nobody_rises_from_the_dead_by_a_new_level()
    {
        Hero hero = Enter("Wren").Hero!;
        hero.TakeDamage(Find<Monster>(), hero.MaxLife);
        hero.AddExperience(6);
        Assert.Equal((2, 0), (hero.Level, hero.Life));
        // Nor does a shade by the next one, and it walks on.
        Pass(2.5);
        hero.AddExperience(20);
        Pass(1);
        Assert.Equal((3, 1, true), (hero.Level, hero.Life, hero.Data.IsSoulState()));
        Assert.True(hero.Movement.TryMoveTo(World.StartPlace.Ground.FindNearest(hero.Position + new Vector3(1, 0, 0))));
    }

    /// <summary>His client leads the fight in the hollow.</summary>
    [Fact]
    public void Only_who_has_struck_for_long_enough_has_defeated_a_guardian_and_only_once()
    {
        Listener wren = Enter("Wren"), anna = Enter("Anna");
        Assert.NotEqual(0, Defeat());
        Assert.NotEqual(0, Lose());
        SetOut(wren, HOLLOW);
        Ask(wren, "enterComplete");
        Assert.NotEqual(0, Defeat());
        // Her friends hear how it goes.
        Assert.Equal(0, Lose());
        Assert.NotEqual(0, Lose());
        Assert.Equal("Wren", anna.All("Fell").Single()["name"]!.AsString());
        // So many at once aren't possible, nor are those of another calling.
        for (int i = 0; i < 1000; i++)
            Ask(wren, "strikeGuardian", ("skill", LUNGE), ("striker", i % 2 == 0 ? Data.EntityType.Hero : Data.EntityType.Deputy));
        for (int i = 0; i < 100; i++)
        {
            Pass(1);
            Ask(wren, "strikeGuardian", ("skill", 201), ("striker", Data.EntityType.Hero));
        }
        Assert.NotEqual(0, Defeat());

        // Her kestrel helps her.
        for (int i = 0; i < 45; i++)
        {
            Pass(1);
            Ask(wren, "strikeGuardian", ("skill", STOOP), ("striker", Data.EntityType.Pet));
            Ask(wren, "strikeGuardian", ("skill", LUNGE), ("striker", Data.EntityType.Hero));
        }
        Assert.NotEqual(0, SeeItFall());
        Assert.Empty(anna.All("Won"));
        Assert.Equal(0, Defeat());
        Assert.Equal("Wren", anna.All("Won").Single()["name"]!.AsString());
        Assert.NotEqual(0, Lose());
        // It is his from now on, but lies there only once he has seen how the guardian fell.
        Assert.Empty(wren.Hero!.Place!.Entities.OfType<DroppedItem>());
        Assert.Single(wren.Hero.Role.Won);
        Assert.Equal(0, SeeItFall());
        Assert.NotEqual(0, SeeItFall());
        DroppedItem drop = wren.Hero.Place.Entities.OfType<DroppedItem>().Single();
        Assert.Equal(2, wren.Hero.Level);
        Assert.NotEqual(0, Defeat());
        // Where he stands there only his client knows.
        Ask(wren, "take", ("eid", drop.Id));
        Pass(1);
        Assert.Equal(drop.ItemId, wren.All("Got").Single()["itemId"]!.AsInt());
        // Nor does anybody else know how he is.
        int told = wren.All("EntityHp").Count();
        DroppedItem.PutOnGround(wren.Hero.Place, default, HORN, wren.Hero);
        Ask(wren, "take", ("eid", wren.Hero.Place.Entities.OfType<DroppedItem>().Single().Id));
        Pass(1);
        Assert.Equal(HORN, wren.All("Got").Last()["itemId"]!.AsInt());
        Assert.Equal(told, wren.All("EntityHp").Count());

        int Defeat() => Try(wren, "defeatGuardian")["retcode"]!.AsInt();

        int Lose() => Try(wren, "loseToGuardian")["retcode"]!.AsInt();

        int SeeItFall() => Try(wren, "seeGuardianFall")["retcode"]!.AsInt();
    }
}
