using System.Numerics;
using Kestrun.Config;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>Tests which items monsters drop, who can take them, and what they do. The rules for plants are the same.</summary>
public sealed class ItemTests : ServerWorldTest
{
    // Items that a dancer can wear.
    private const int TRAVELLERS_HAT = 1;
    private const int CRESCENT_SPEAR = 2;
    private const int WANDERERS_KITE = 14;
    // Items that nobody can wear. They restore some health instead.
    private const int DRINKING_HORN = 12;
    private const int SKYBELL = 13;

    private const int OLD_CAIRN = 23;

    /// <summary>Why an item can't be taken.</summary>
    public enum Obstacle
    {
        TooFarAway,
        AlreadyTaken,
        OwnedByOther,
        NotAnItem,
        UnknownId,
        HeroDefeated,
        HeroLeaving,
    }

    [Fact]
    public void A_monster_drops_an_item_that_its_killer_does_not_have_yet()
    {
        Monster ram = FindEntity<Monster>();
        FakePlayer player = AddPlayer("Wren", position: ram.Position), viewer = AddPlayer("Anna", position: ram.Position);

        AssertDropsAndTake(player, MOSSRAM, TRAVELLERS_HAT);
        // A mossram has nothing else that the hero can wear.
        AssertDropsAndTake(player, MOSSRAM, DRINKING_HORN);
        AssertDropsAndTake(player, OLD_CAIRN, CRESCENT_SPEAR);

        // Only the player who gets an item receives this event.
        Assert.Empty(viewer.GetEvents("Got"));
    }

    [Fact]
    public void Everybody_sees_how_a_hero_picks_up_items_and_wears_them()
    {
        Monster ram = FindEntity<Monster>();
        FakePlayer player = AddPlayer("Wren", position: ram.Position), viewer = AddPlayer("Anna", position: ram.Position);

        AssertDropsAndTake(player, MOSSRAM, TRAVELLERS_HAT);
        AssertDropsAndTake(player, OLD_CAIRN, CRESCENT_SPEAR);

        SpObject visibleItems = viewer.GetEvents("ChangeEffectList").Last();
        Assert.Equal(player.Hero!.Id, visibleItems["eid"]!.AsLong());
        Assert.Equal([TRAVELLERS_HAT, CRESCENT_SPEAR], ProtoHelper.ToIntArray(visibleItems["magicalList"])!);
        // In this state, the hero bends down.
        Assert.Contains(
            viewer.GetEvents("EntityInfoChanged"), record => record["extraAttr"]!["collectState"]?.AsBoolean() == true);
    }

    [Fact]
    public void A_hero_still_wears_its_items_after_the_next_login()
    {
        Monster ram = FindEntity<Monster>();
        FakePlayer player = AddPlayer("Wren", position: ram.Position), viewer = AddPlayer("Anna", position: ram.Position);
        AssertDropsAndTake(player, MOSSRAM, TRAVELLERS_HAT);
        AssertDropsAndTake(player, OLD_CAIRN, CRESCENT_SPEAR);
        Role role = player.Hero!.Role;

        World.Leave(player);
        World.Join(player, role);
        LeaveForPlace(player, VALLEY);

        Assert.Equal([TRAVELLERS_HAT, CRESCENT_SPEAR], ProtoHelper.ToIntArray(Request(player, "getPlayerInfo")["magicalList"])!);
        Request(player, "enterComplete");
        SpObject newEntity = viewer.GetEvents("EntityAdd").Last(record => record["name"]!.AsString() == "Wren");
        SpObject extra = FakePlayer.Decode("PlayerExtraInfo", newEntity["extra"]!);
        Assert.Equal([TRAVELLERS_HAT, CRESCENT_SPEAR], ProtoHelper.ToIntArray(extra["magicalList"])!);
    }

    /// <summary>Checks which item a kind of monster drops for a player, and lets the player's hero pick it up.</summary>
    private void AssertDropsAndTake(FakePlayer player, int kind, int expectedItem)
    {
        DroppedItem item = DropItem(player, kind);
        Assert.Equal(expectedItem, item.ItemId);
        Assert.Equal(SUCCESS, Take(player, item));
        Wait(1);
        Assert.Null(item.Place);
        Assert.Equal(expectedItem, player.GetEvents("Got").Last()["itemId"]!.AsInt());
    }

    [Fact]
    public void Each_victory_over_the_guardian_gives_a_level_and_a_better_item_until_the_last_level()
    {
        // On this level, a hero is strong enough for the guardian.
        const int FIRST_LEVEL = 3;
        const int LAST_LEVEL = 10;
        Hero hero = AddPlayer("Wren").Hero!;
        MonsterConfig guardian = Tables.Find<MonsterConfig>(ResourceDefine.MonsterCfg, OLD_CAIRN)!;
        hero.Wear(TRAVELLERS_HAT);
        hero.AddExperience(Levels.GetStartExperience(FIRST_LEVEL) + 1);

        for (int level = FIRST_LEVEL; level < LAST_LEVEL; level++)
        {
            int item = DroppedItem.ChooseItem(guardian, hero.Place!, hero)!.Value;
            int strengthBefore = hero.Gear.Attack + hero.Gear.Health;
            hero.Wear(item);
            Assert.True(hero.Gear.Attack + hero.Gear.Health > strengthBefore, $"item {item} doesn't make the hero stronger");

            hero.AddExperience(Levels.GetExperienceToNext(level));
            Assert.Equal(level + 1, hero.Level);
        }
        Assert.Equal(0, Levels.GetExperienceToNext(LAST_LEVEL));
    }

    [Fact]
    public void A_worn_hat_gives_more_health_and_a_worn_spear_more_damage()
    {
        FakePlayer player = AddPlayer("Wren");
        Hero hero = player.Hero!;
        int ownHealth = hero.MaxHealth;
        float ownAttack = hero.Data.coreProp.GetIntProp("atk", withVariation: false);
        float ownDamageFactor = hero.DamageFactor;

        hero.Wear(TRAVELLERS_HAT);
        hero.Wear(CRESCENT_SPEAR);

        Assert.Equal(ownHealth + GetRow(TRAVELLERS_HAT).moreLife, hero.MaxHealth);
        Assert.Equal(hero.MaxHealth, player.GetEvents("PropsSync").Last()["extraAttr"]!["hpMax"]!.AsInt());
        // The hero's damage grows in the same proportion as its attack.
        Assert.Equal(ownDamageFactor * (1 + GetRow(CRESCENT_SPEAR).moreAttack / ownAttack), hero.DamageFactor, 1e-4f);
        Assert.True(hero.DamageFactor > ownDamageFactor);
    }

    [Fact]
    public void A_hero_with_a_kite_recovers_faster_after_a_fight()
    {
        Monster ram = FindEntity<Monster>();
        Hero hero = AddPlayer("Wren", position: ram.Position + new Vector3(0, 0, 30)).Hero!;
        hero.Wear(WANDERERS_KITE);
        hero.TakeDamage(ram, 500);
        int healthAfterHit = hero.Health;

        // The hero recovers for the first time when it is calm, and the next time a second later.
        Wait(Tables.Parameters.GetFloat("heroCalm") + 0.5);

        float recoveredPart = Tables.Parameters.GetFloat("heroRecovers") * (1 + GetRow(WANDERERS_KITE).moreRecovery / 100f);
        Assert.Equal((int)(hero.MaxHealth * recoveredPart), hero.Health - healthAfterHit);
    }

    [Fact]
    public void A_hero_that_wears_items_is_as_strong_in_the_next_place_and_after_the_next_login()
    {
        FakePlayer player = AddPlayer("Wren");
        Hero hero = player.Hero!;
        hero.Wear(TRAVELLERS_HAT);
        hero.Wear(CRESCENT_SPEAR);
        int healthWithHat = hero.MaxHealth;

        foreach (int place in (int[])[HOLLOW, VALLEY])
        {
            SpObject attributes = LeaveForPlace(player, place)["extraAttr"]!;
            Request(player, "enterComplete");
            Assert.Equal(healthWithHat, hero.Health);
            Assert.Equal(healthWithHat, attributes["hp"]!.AsInt());
            Assert.Equal(healthWithHat, attributes["hpMax"]!.AsInt());
        }

        World.Leave(player);
        World.Join(player, hero.Role);
        LeaveForPlace(player, VALLEY);
        Assert.Equal(healthWithHat, player.Hero!.MaxHealth);
        Assert.Equal(hero.DamageFactor, player.Hero.DamageFactor);
    }

    [Fact]
    public void Items_that_an_update_has_removed_from_the_game_are_neither_worn_nor_handed_over_but_stay_saved()
    {
        const int REMOVED_ITEM = 999;
        FakePlayer player = AddPlayer("Wren");
        Role role = player.Hero!.Role;
        role.Worn = [REMOVED_ITEM, TRAVELLERS_HAT];
        // These items are reserved for the hero, who gets them in the next place.
        role.Won = [REMOVED_ITEM, CRESCENT_SPEAR];

        // The hero wears the spear as soon as it leaves for the next place. The player is informed on arrival.
        LeaveForPlace(player, VALLEY);
        Assert.Equal([TRAVELLERS_HAT, CRESCENT_SPEAR], ProtoHelper.ToIntArray(Request(player, "getPlayerInfo")["magicalList"])!);

        Request(player, "enterComplete");
        Assert.Equal(CRESCENT_SPEAR, Assert.Single(player.GetEvents("Got"))["itemId"]!.AsInt());

        Assert.Contains(REMOVED_ITEM, role.Worn);
        Assert.Equal([REMOVED_ITEM], role.Won);
    }

    [Fact]
    public void Monsters_do_not_drop_an_item_that_the_hero_has_had_or_that_already_lies_on_the_ground_for_it()
    {
        Monster ram = FindEntity<Monster>();
        FakePlayer player = AddPlayer("Wren", position: ram.Position);
        Hero hero = player.Hero!;
        // The second item isn't another hat, although the hero hasn't picked up the first one yet.
        DropItem(player, OLD_CAIRN);
        DropItem(player, OLD_CAIRN);
        Assert.Equal(
            [TRAVELLERS_HAT, CRESCENT_SPEAR],
            Valley.Entities.OfType<DroppedItem>().Select(item => item.ItemId).Order());

        // The hero has had the hat, but doesn't wear it any more.
        hero.Wear(TRAVELLERS_HAT);
        hero.Role.Worn = [];
        Assert.False(Items.IsNewFor(hero, TRAVELLERS_HAT));
    }

    /// <summary>The hero can have the same item from somewhere else, for example from a defeated thief.</summary>
    [Fact]
    public void An_item_disappears_from_the_ground_when_its_owner_leaves_even_if_the_hero_already_has_the_same_one()
    {
        FakePlayer player = AddPlayer("Wren");
        DropItem(player, MOSSRAM);
        DropItem(player, OLD_CAIRN);
        Assert.Equal(2, Valley.Entities.OfType<DroppedItem>().Count());
        Items.Give(player.Hero!, TRAVELLERS_HAT);

        World.Leave(player);

        Assert.Empty(Valley.Entities.OfType<DroppedItem>());
    }

    [Fact]
    public void An_item_that_is_new_for_its_owner_stays_while_other_items_disappear()
    {
        Monster ram = FindEntity<Monster>();
        FakePlayer player = AddPlayer("Wren", position: ram.Position);
        // An item is new for a hero who can wear it and has never worn it. This is true for the hat, but no hero can wear a horn.
        DroppedItem hat = DropItem(player, MOSSRAM);
        DroppedItem.PutOnGround(Valley, ram.Position, DRINKING_HORN, player.Hero);
        DroppedItem horn = FindEntity<DroppedItem>(item => item.ItemId == DRINKING_HORN);

        // The horn disappears after 60 seconds. The event "Passes" warns the player 10 seconds before.
        WaitUntil(() => player.GetEvents("Passes", horn).Any(), maxSeconds: 60);
        Assert.NotNull(horn.Place);
        WaitUntil(() => horn.Place is null, maxSeconds: 15);

        Wait(300);
        Assert.Equal(Valley, hat.Place);
        Assert.Single(player.GetEvents("Passes"));
    }

    /// <param name="hasLoggedOut">
    /// True if the player has logged out, or lost the connection. False if the hero only goes to another place.
    /// </param>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_new_item_on_the_ground_follows_its_owner_to_the_next_place(bool hasLoggedOut)
    {
        Monster ram = FindEntity<Monster>();
        FakePlayer player = AddPlayer("Wren", position: ram.Position), other = AddPlayer("Anna", position: ram.Position);
        DroppedItem hat = DropItem(player, MOSSRAM);

        if (hasLoggedOut)
        {
            Role role = player.Hero!.Role;
            World.Leave(player);
            World.Join(player, role);
        }
        LeaveForPlace(player, HOLLOW);
        Assert.Null(hat.Place);
        Assert.Equal([TRAVELLERS_HAT], ProtoHelper.ToIntArray(Request(player, "getPlayerInfo")["magicalList"])!);
        Assert.Empty(player.GetEvents("Got"));

        // The player is informed on arrival, and only once.
        Request(player, "enterComplete");
        SpObject receivedItem = Assert.Single(player.GetEvents("Got"));
        Assert.Equal(TRAVELLERS_HAT, receivedItem["itemId"]!.AsInt());
        Assert.True(receivedItem["isLate"]!.AsBoolean());
        GoTo(player, VALLEY);
        Assert.Single(player.GetEvents("Got"));
        Assert.Empty(other.GetEvents("Got"));
    }

    [Fact]
    public void A_picked_flower_restores_health_and_grows_again()
    {
        Plant flower = FindEntity<Plant>();
        FakePlayer player = AddPlayer("Wren", position: flower.Position);
        Hero hero = player.Hero!;
        hero.TakeDamage(FindEntity<Monster>(), hero.MaxHealth / 2);
        int healthBefore = hero.Health;

        Assert.Equal(SUCCESS, Take(player, flower));
        Wait(1);
        Assert.Equal(SKYBELL, player.GetEvents("Got").Single()["itemId"]!.AsInt());
        Assert.True(hero.Health > healthBefore);
        Assert.Null(flower.Place);

        WaitUntil(() => flower.Place == Valley);
        Assert.Equal(SUCCESS, Take(player, flower));
    }

    [Theory]
    [InlineData(Obstacle.TooFarAway, Refusal.TOO_FAR)]
    [InlineData(Obstacle.AlreadyTaken, Refusal.ITEM_GONE)]
    [InlineData(Obstacle.OwnedByOther, Refusal.NOT_YOURS)]
    [InlineData(Obstacle.NotAnItem, Refusal.ITEM_GONE)]
    [InlineData(Obstacle.UnknownId, Refusal.ITEM_GONE)]
    [InlineData(Obstacle.HeroDefeated, Refusal.NOT_NOW)]
    [InlineData(Obstacle.HeroLeaving, Refusal.NOT_NOW)]
    public void An_item_that_cannot_be_taken_is_refused_with_the_reason(Obstacle obstacle, int expectedCode)
    {
        Monster ram = FindEntity<Monster>();
        FakePlayer owner = AddPlayer("Wren", position: ram.Position), other = AddPlayer("Anna", position: ram.Position);
        DroppedItem item = DropItem(owner, MOSSRAM);
        FakePlayer player = obstacle == Obstacle.OwnedByOther ? other : owner;
        long requestedId = obstacle switch
        {
            Obstacle.NotAnItem => other.Hero!.Id,
            Obstacle.UnknownId => long.MinValue,
            _ => item.Id,
        };
        if (obstacle == Obstacle.TooFarAway)
            owner.Hero!.Position += new Vector3(0, 0, 6);
        else if (obstacle == Obstacle.AlreadyTaken)
            Assert.Equal(SUCCESS, Take(owner, item));
        else if (obstacle == Obstacle.HeroDefeated)
            owner.Hero!.TakeDamage(ram, int.MaxValue);
        else if (obstacle == Obstacle.HeroLeaving)
            LeaveForPlace(owner, HOLLOW);
        int receivedItems = player.GetEvents("Got").Count();

        Assert.Equal(expectedCode, GetReplyCode(player, "take", ("eid", requestedId)));

        Wait(0.2);
        Assert.Equal(receivedItems, player.GetEvents("Got").Count());
    }

    [Fact]
    public void A_hero_that_is_defeated_while_it_picks_up_an_item_does_not_get_it()
    {
        Monster ram = FindEntity<Monster>();
        FakePlayer player = AddPlayer("Wren", position: ram.Position);
        DroppedItem item = DropItem(player, MOSSRAM);

        // The hero bends down first, and is defeated before it can take the item.
        Assert.Equal(SUCCESS, Take(player, item));
        player.Hero!.TakeDamage(ram, player.Hero.MaxHealth);
        Wait(1);

        // The item still lies in the valley.
        Assert.Equal(Valley, item.Place);
        Assert.True(item.IsAvailable);
    }

    [Fact]
    public void A_request_without_an_item_is_invalid()
    {
        FakePlayer player = AddPlayer("Wren");

        Assert.Throws<InvalidDataException>(() => GetReplyCode(player, "take"));
    }

    private static MagicalConfig GetRow(int item) => Tables.Find<MagicalConfig>(ResourceDefine.MagicCfg, item)!;

    /// <summary>Drops an item beside a player's hero, as if the hero had defeated a monster of this kind.</summary>
    private DroppedItem DropItem(FakePlayer killer, int kind)
    {
        // The server only uses the position of this monster.
        Monster monster = FindEntity<Monster>();
        monster.Position = killer.Hero!.Position;
        // Thieves count the items that were dropped for a player, and steal the third one.
        killer.Hero.DroppedItemCount = 0;
        DroppedItem.DropItems(monster, Tables.Find<MonsterConfig>(ResourceDefine.MonsterCfg, kind)!, [killer.Hero]);
        return FindEntity<DroppedItem>();
    }

    private int Take(FakePlayer player, Pickup item) => GetReplyCode(player, "take", ("eid", item.Id));
}
