using System.Numerics;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>
/// Tests the flying entities of the valley: windlings, which are monsters that throw heroes and steal items, and the
/// players' kestrels.
/// </summary>
public sealed class WindlingTests : ServerWorldTest
{
    private const int TRAVELLERS_HAT = 1;
    private const int WANDERERS_KITE = 14;
    /// <summary>The third item that monsters drop for a player is stolen, and then every twelfth one after it.</summary>
    private const int FIRST_STOLEN_ITEM = 3;
    private const int SECOND_STOLEN_ITEM = FIRST_STOLEN_ITEM + 12;
    /// <summary>Seconds until a stolen item has certainly returned. This takes 2 seconds.</summary>
    private const double RETURN_TIME = 3;

    [Fact]
    public void A_windling_steals_the_third_item_which_returns_to_the_player_who_defeats_the_windling()
    {
        FakePlayer player = AddPlayer("Wren");
        Hero hero = player.Hero!;
        Monster[] rams = [.. Valley.Entities.OfType<Monster>().Where(monster => monster.MonsterId != WINDLING)];

        foreach (Monster ram in rams.Take(FIRST_STOLEN_ITEM))
            ram.TakeDamage(hero, ram.MaxHealth);

        Assert.Equal(FIRST_STOLEN_ITEM - 1, Valley.Entities.OfType<DroppedItem>().Count());
        SpObject theft = Assert.Single(player.GetEvents("Stolen"));
        Monster thief = FindEntity<Monster>(monster => monster.Id == theft["eid"]!.AsLong());
        Assert.Equal(WINDLING, thief.MonsterId);
        // The first stolen item is always the kite.
        Assert.Equal(WANDERERS_KITE, theft["itemId"]!.AsInt());
        Assert.Equal(WANDERERS_KITE, Assert.Single(thief.StolenItems).Item);

        // The kite flies back to the hero, which keeps it.
        thief.TakeDamage(hero, thief.MaxHealth);
        Assert.Equal(hero.Id, Assert.Single(player.GetEvents("WonBack"))["eid"]!.AsLong());
        Assert.Empty(player.GetEvents("Got"));
        WaitUntil(() => player.GetEvents("Got").Any(item => item["itemId"]!.AsInt() == WANDERERS_KITE), RETURN_TIME);
        Assert.Contains(WANDERERS_KITE, hero.Role.Worn);
    }

    [Fact]
    public void Windlings_steal_other_items_when_the_hero_has_the_kite()
    {
        FakePlayer player = AddPlayer("Wren");
        Hero hero = player.Hero!;
        hero.Wear(WANDERERS_KITE);
        // A windling steals the next item that a monster drops for the hero.
        hero.DroppedItemCount = SECOND_STOLEN_ITEM - 1;
        Monster ram = FindEntity<Monster>(monster => monster.MonsterId != WINDLING);

        ram.TakeDamage(hero, ram.MaxHealth);

        Assert.NotEqual(WANDERERS_KITE, Assert.Single(player.GetEvents("Stolen"))["itemId"]!.AsInt());
    }

    [Fact]
    public void A_stolen_item_lies_on_the_ground_if_its_owner_is_defeated_before_it_returns()
    {
        Hero hero = AddPlayer("Wren").Hero!;
        Monster thief = FindMonster(WINDLING);
        thief.StolenItems.Add((TRAVELLERS_HAT, hero.Id));

        thief.TakeDamage(hero, thief.MaxHealth);
        hero.TakeDamage(thief, hero.MaxHealth);

        WaitUntil(() => Valley.Entities.OfType<DroppedItem>().Any(IsStolenItem), RETURN_TIME);

        bool IsStolenItem(DroppedItem item) =>
            item.ItemId == TRAVELLERS_HAT && item.CanBeTakenBy(hero) && item.GetHorizontalDistance(thief.Position) < 2;
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_stolen_item_returns_to_its_owner_or_to_the_winner_if_the_owner_has_left(bool isOwnerThere)
    {
        FakePlayer owner = AddPlayer("Wren"), winner = AddPlayer("Anna");
        Monster thief = FindMonster(WINDLING);
        thief.StolenItems.Add((TRAVELLERS_HAT, owner.Hero!.Id));
        if (!isOwnerThere)
            LeaveForPlace(owner, HOLLOW);

        thief.TakeDamage(winner.Hero!, thief.MaxHealth);

        // Both are informed, each with the name of the other one.
        FakePlayer receiver = isOwnerThere ? owner : winner;
        AssertItemReturns(winner, friend: isOwnerThere ? "Wren" : "");
        if (isOwnerThere)
            AssertItemReturns(owner, friend: "Anna");
        WaitUntil(() => receiver.Hero!.Role.Worn.Contains(TRAVELLERS_HAT), RETURN_TIME);
        Assert.Single(new[] { owner, winner }.SelectMany(player => player.GetEvents("Got")));

        void AssertItemReturns(FakePlayer player, string friend)
        {
            SpObject flight = player.GetEvents("WonBack").Single();
            Assert.Equal(receiver.Hero!.Id, flight["eid"]!.AsLong());
            Assert.Equal(friend, flight["friend"]!.AsString());
        }
    }

    /// <summary>Friends can help to catch the thief.</summary>
    [Fact]
    public void Friends_in_the_same_place_are_informed_which_monster_is_a_thief_and_when_it_is_defeated()
    {
        const int NO_ITEM = 0;
        FakePlayer player = AddPlayer("Wren"), friend = AddPlayer("Anna"), friendElsewhere = AddPlayer("Mira");
        LeaveForPlace(friendElsewhere, HOLLOW);
        Hero hero = player.Hero!;
        // A windling steals the next item that a monster drops for the hero.
        hero.DroppedItemCount = FIRST_STOLEN_ITEM - 1;
        Monster ram = FindEntity<Monster>(monster => monster.MonsterId != WINDLING);

        ram.TakeDamage(hero, ram.MaxHealth);
        long thiefId = Assert.Single(player.GetEvents("Stolen"))["eid"]!.AsLong();
        FakePlayer laterFriend = AddPlayer("Ilka");
        foreach (FakePlayer informedFriend in (FakePlayer[])[friend, laterFriend])
        {
            SpObject theft = Assert.Single(informedFriend.GetEvents("Robbed"));
            AssertTheft(theft);
            Assert.True(theft["itemId"]!.AsInt() > NO_ITEM);
        }
        Assert.Empty(player.GetEvents("Robbed"));
        Assert.Empty(friendElsewhere.GetEvents("Robbed"));

        Monster thief = FindEntity<Monster>(monster => monster.Id == thiefId);
        thief.TakeDamage(hero, thief.MaxHealth);
        SpObject end = friend.GetEvents("Robbed").Last();
        AssertTheft(end);
        Assert.Equal(NO_ITEM, end["itemId"]!.AsInt());

        void AssertTheft(SpObject theft)
        {
            Assert.Equal(thiefId, theft["eid"]!.AsLong());
            Assert.Equal("Wren", theft["name"]!.AsString());
        }
    }

    [Fact]
    public void A_player_who_returns_to_the_valley_is_informed_which_thief_still_has_an_item()
    {
        FakePlayer player = AddPlayer("Wren");
        Monster thief = FindMonster(WINDLING);
        thief.StolenItems.Add((TRAVELLERS_HAT, player.Hero!.Id));

        GoTo(player, HOLLOW);
        GoTo(player, VALLEY);

        SpObject theft = Assert.Single(player.GetEvents("Stolen"));
        Assert.Equal(thief.Id, theft["eid"]!.AsLong());
        Assert.Equal(TRAVELLERS_HAT, theft["itemId"]!.AsInt());
        // Without a position, clients don't show how the item flies to the thief.
        Assert.Null(theft["pos"]);
    }

    [Fact]
    public void A_windling_throws_its_attacker_and_moves_around_it()
    {
        Monster windling = FindMonster(WINDLING);
        FakePlayer player = AddPlayer("Wren", position: windling.Position + new Vector3(-3, 0, 0));
        Hero hero = player.Hero!;
        hero.TurnTo(windling.Position);
        Vector3 start = hero.Position;

        windling.TakeDamage(hero, 1);
        // A gust throws the hero 3 metres, or less if the ground ends there.
        WaitUntil(() => player.GetEvents("EntityFly").Any());
        Assert.InRange(hero.GetHorizontalDistance(start), 1, 3.1f);

        Vector3 windlingStart = windling.Position;
        WaitUntil(() => windling.GetHorizontalDistance(windlingStart) > 2, maxSeconds: 4);

        // It stays near enough for the next attack.
        WaitUntil(() => player.GetEvents("EntityFly").Count() > 1, maxSeconds: 15);
        Assert.False(windling.IsAtPeace);
    }

    [Fact]
    public void A_gust_hits_a_hero_in_its_path_and_misses_its_target_if_that_has_left_the_path()
    {
        Monster windling = FindMonster(WINDLING);
        FakePlayer target = AddPlayer("Wren", position: windling.Position + new Vector3(-3, 0, 0));
        FakePlayer other = AddPlayer("Anna");
        windling.TakeDamage(target.Hero!, 1);
        WaitUntil(() => target.GetEvents("EntitySkillNew", windling).Any());

        Vector3 direction = windling.Forward;
        var right = new Vector3(direction.Z, 0, -direction.X);
        // The target steps aside, and the other hero steps into the path.
        target.Hero!.Position += 1.6f * right;
        other.Hero!.Position = windling.Position + 5 * direction;

        WaitUntil(() => other.GetEvents("EntityFly").Any(), maxSeconds: 2);
        Assert.Equal(target.Hero.MaxHealth, target.Hero.Health);
    }

    [Fact]
    public void A_hero_that_dodges_a_gust_is_not_thrown()
    {
        const int GUST = 302;
        Monster windling = FindMonster(WINDLING);
        FakePlayer player = AddPlayer("Wren");
        Hero hero = player.Hero!;
        var gust = new Skill(GUST, windling.ModelId);
        // Whether the hero dodges is random, so repeat the attack until it does.
        bool hasDodged = false;
        while (!hasDodged)
        {
            hero.RestoreHealth(1);
            // The last attack may have thrown the hero out of sight.
            hero.Position = windling.Position;
            player.Events.Clear();

            Attacks.HitTargets(windling, gust, step: 1, gust.Bullets[0].bulletId, [hero]);
            SpObject attack = player.GetEvents("EntityDamage").Single(record => record["exprId"] is not null);
            hasDodged = ProtoHelper.ToRecords(attack["list"]).Single()["isDodge"]!.AsBoolean();
            Wait(2);

            Assert.Equal(!hasDodged, player.GetEvents("EntityFly").Any());
        }
    }

    [Fact]
    public void A_kestrel_attacks_the_target_of_its_hero_and_the_target_then_attacks_the_hero()
    {
        Monster ram = FindEntity<Monster>();
        FakePlayer player = AddPlayerBeside(ram), viewer = AddPlayer("Anna");
        Kestrel kestrel = player.Hero!.Kestrel!;
        Assert.NotEmpty(viewer.GetEvents("EntityAdd", kestrel));

        Attack(player, ram);
        WaitUntil(() => viewer.GetDamageBy(kestrel).Any(), maxSeconds: 5);
        WaitUntil(() => viewer.GetDamageBy(ram).Any(), maxSeconds: 10);
        Assert.True(player.Hero.Health < player.Hero.MaxHealth);
        Assert.False(kestrel.IsDead);

        // The kestrel leaves the place together with its hero.
        LeaveForPlace(player, HOLLOW);
        Assert.Null(kestrel.Place);
    }
}
