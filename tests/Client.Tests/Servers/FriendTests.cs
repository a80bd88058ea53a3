using System.Numerics;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>Tests the events that players receive about their friends, also in other places.</summary>
public sealed class FriendTests : ServerWorldTest
{
    /// <summary>The number that events contain instead of a place if a player has left the game.</summary>
    private const int NO_PLACE = 0;
    /// <summary>Seconds until a defeated hero is a ghost. This takes 2 seconds.</summary>
    private const double GHOST_DELAY = 2.5;

    /// <summary>A position inside the gate from the valley to the hollow.</summary>
    private static readonly Vector3 mGate = new(-20.2f, 0.5f, -2.7f);

    [Fact]
    public void A_passenger_whose_driver_goes_through_a_gate_stays_in_front_of_it_and_everyone_is_informed()
    {
        FakePlayer driver = AddPlayer("Wren"), passenger = AddPlayer("Anna");
        driver.Hero!.Wear(PONY);
        Request(driver, "ride", ("isRiding", true));
        Request(passenger, "sitBehind", ("eid", driver.Hero.Id));
        // Another hero stands where the passenger would be put.
        Vector3 gateExit = World.GetGateExits(VALLEY).MinBy(exit => Vector3.Distance(exit, mGate));
        FakePlayer bystander = AddPlayer("Dov", position: gateExit);

        driver.Hero.Position = Valley.Ground.FindNearest(mGate);
        Wait(0.1);
        LeaveForPlace(driver, HOLLOW);

        Assert.Equal(Valley, passenger.Hero!.Place);
        Assert.False(passenger.Hero.Riding.IsPassenger);
        // The passenger stands beside the bystander, and not in the gate.
        float distanceToBystander = passenger.Hero.GetHorizontalDistance(bystander.Hero!.Position);
        Assert.InRange(distanceToBystander, Spacing.MIN_DISTANCE, 2 * Spacing.MIN_DISTANCE);
        Assert.True(passenger.Hero.GetHorizontalDistance(mGate) > 2);
        foreach (FakePlayer player in (FakePlayer[])[driver, passenger, bystander])
            AssertLastPlaceChange(player, "Wren", HOLLOW, passenger: "Anna");
    }

    [Fact]
    public void While_only_a_few_people_play_all_are_informed_when_a_player_changes_the_place()
    {
        FakePlayer player = AddPlayer("Wren");

        AddPlayer("Anna");

        AssertLastPlaceChange(player, "Anna", VALLEY);
    }

    /// <summary>Two players are friends if one of them has sent the other a private message.</summary>
    [Fact]
    public void In_a_crowd_only_friends_are_informed_when_a_player_changes_the_place()
    {
        FakePlayer player = AddPlayer("Wren");
        FakePlayer[] crowd = AddCrowd();
        FakePlayer friend = crowd[0];
        Request(friend, "say", ("text", "Good luck!"), ("to", "Wren"));

        GoTo(player, HOLLOW);
        AssertLastPlaceChange(friend, "Wren", HOLLOW);
        GoTo(player, VALLEY);
        AssertLastPlaceChange(friend, "Wren", VALLEY);

        // They are still friends after the friend has lost the connection and logged in again.
        World.Join(friend, friend.Hero!.Role);
        World.Leave(player);
        AssertLastPlaceChange(friend, "Wren", NO_PLACE);

        // The friend has received these three events, and the rest of the crowd nothing.
        Assert.Equal(3, crowd.Sum(member => member.GetEvents("Went").Count()));
    }

    [Fact]
    public void Only_the_last_few_players_who_have_sent_private_messages_count_as_friends()
    {
        const int MAX_FRIENDS = 5;
        FakePlayer player = AddPlayer("Anna");
        FakePlayer[] crowd = AddCrowd();
        foreach (FakePlayer member in crowd)
            Request(member, "say", ("text", "Hello!"), ("to", "Anna"));
        player.Events.Clear();

        foreach (FakePlayer member in crowd)
            World.Leave(member);

        // The crowd becomes smaller, until all remaining players count as friends. This can add up to two events.
        Assert.InRange(player.GetEvents("Went").Count(), MAX_FRIENDS, MAX_FRIENDS + 2);
    }

    /// <summary>Adds so many players that not all of them are friends, and clears their events.</summary>
    private FakePlayer[] AddCrowd()
    {
        const int COUNT = 12;
        FakePlayer[] crowd = [.. Enumerable.Range(0, COUNT).Select(number => AddPlayer($"Dov {number}"))];
        foreach (FakePlayer member in crowd)
            member.Events.Clear();
        return crowd;
    }

    /// <summary>Most friends are too far away to be visible.</summary>
    [Fact]
    public void Players_receive_the_positions_of_their_friends_every_second()
    {
        FakePlayer player = AddPlayer("Wren"), friend = AddPlayer("Anna");
        Vector3 position = Valley.Ground.FindNearest(player.Hero!.Position + new Vector3(12, 0, -12));
        player.Hero.Position = position;
        Wait(1);
        SpObject report = friend.GetEvents("Roams").Last();
        Assert.Equal("Wren", report["name"]!.AsString());
        Assert.Equal(VALLEY, report["place"]!.AsInt());
        Assert.Equal(FixedPoint.From(position.X), report["pos"]!["x"]!.AsLong());

        GoTo(player, HOLLOW);
        Wait(1);
        report = friend.GetEvents("Roams").Last();
        Assert.Equal("Wren", report["name"]!.AsString());
        Assert.Equal(HOLLOW, report["place"]!.AsInt());

        World.Leave(player);
        friend.Events.Clear();
        Wait(2);
        Assert.Empty(friend.GetEvents("Roams"));
    }

    [Fact]
    public void Chat_messages_reach_players_in_all_places_and_contain_the_place_of_the_sender()
    {
        FakePlayer player = AddPlayer("Wren"), friend = AddPlayer("Anna"), other = AddPlayer("Dov");

        LeaveForPlace(player, HOLLOW);
        Request(player, "say", ("text", "On my way."));
        Request(player, "enterComplete");
        GoTo(other, HOLLOW);
        Request(player, "say", ("text", "It's big."));
        Request(friend, "say", ("text", "Roll!"), ("to", "Wren"));

        Assert.Equal(["On my way.", "It's big."], other.GetEvents("Said").Select(message => message["text"]!.AsString()));
        Assert.All(other.GetEvents("Said"), message => Assert.Equal(HOLLOW, message["place"]!.AsInt()));
        SpObject lastMessage = player.GetEvents("Said").Last();
        Assert.Equal("Roll!", lastMessage["text"]!.AsString());
        Assert.Equal(VALLEY, lastMessage["place"]!.AsInt());

        World.Leave(player);
        Assert.Equal(Refusal.NO_SUCH_PLAYER, GetReplyCode(friend, "say", ("text", "Well?"), ("to", "Wren")));
    }

    [Fact]
    public void Friends_are_informed_of_a_defeat()
    {
        FakePlayer player = AddPlayer("Anna"), friend = AddPlayer("Wren");

        player.Hero!.TakeDamage(FindEntity<Monster>(), player.Hero.MaxHealth);

        Assert.Equal("Anna", friend.GetEvents("Fell").Single()["name"]!.AsString());
        Assert.Empty(player.GetEvents("Fell"));
    }

    [Fact]
    public void Other_players_see_the_body_of_a_defeated_hero_and_not_its_ghost()
    {
        FakePlayer player = AddPlayer("Anna"), friend = AddPlayer("Wren");
        Hero hero = player.Hero!;
        Vector3 bodyPosition = hero.Position;
        Vector3 bodyDirection = hero.Forward;
        Wait(0.1);
        friend.Events.Clear();

        hero.TakeDamage(FindEntity<Monster>(), hero.MaxHealth);
        Wait(GHOST_DELAY);
        Vector3 ghostPosition = Valley.Ground.FindNearest(bodyPosition + new Vector3(1, 0, 0));
        hero.TurnTo(ghostPosition);
        hero.Position = ghostPosition;
        hero.SendPosition(0);

        // Only the hero's own player is informed that it is a ghost now.
        Assert.Single(player.GetEvents("EntityInfoChanged"), record => record["extraAttr"]?["isSoul"]?.AsInt() == 1);
        Assert.DoesNotContain(friend.GetEvents("EntityInfoChanged"), record => record["extraAttr"]?["isSoul"] is not null);
        // Players who come later receive these values. They are still those of the body, although the ghost has moved.
        Assert.Equal(bodyPosition, hero.VisiblePosition);
        Assert.Equal(bodyDirection, hero.Forward);
        Assert.Equal(0, hero.DescribeAttributes()["hp"]!.AsInt());
        Wait(1);
        Assert.Equal(0, friend.GetEvents("Roams").Last()["life"]!.AsLong());

        Request(player, "getUp");
        Assert.Equal(Valley.ShrinePosition, hero.VisiblePosition);
        Assert.Single(friend.GetEvents("EntityRevive"));
    }

    [Fact]
    public void Only_a_living_friend_beside_the_body_can_help_a_defeated_hero_up()
    {
        FakePlayer player = AddPlayer("Anna"), friend = AddPlayer("Wren");
        Hero hero = player.Hero!, helper = friend.Hero!;
        Vector3 bodyPosition = hero.Position;
        helper.Position = bodyPosition;
        // The hero isn't defeated yet.
        Assert.Equal(Refusal.NOT_NOW, HelpUp(friend, hero));

        // The ghost walks away from the body. It can't help itself.
        BecomeGhost(hero);
        hero.Position = Valley.Ground.FindNearest(bodyPosition + new Vector3(8, 0, 0));
        Assert.Equal(Refusal.NOT_NOW, HelpUp(player, hero));

        // This friend is near the ghost, but too far away from the body.
        helper.Position = Valley.Ground.FindNearest(bodyPosition + new Vector3(6, 0, 0));
        Assert.Equal(Refusal.TOO_FAR, HelpUp(friend, hero));

        helper.Position = bodyPosition;
        helper.TakeDamage(FindEntity<Monster>(), helper.MaxHealth);
        Assert.Equal(Refusal.NOT_NOW, HelpUp(friend, hero));

        // The friend gets up at the shrine, returns, and can help now.
        Wait(3);
        Assert.True(helper.Defeat.TryGetUp());
        helper.Position = bodyPosition;
        Assert.Equal(SUCCESS, HelpUp(friend, hero));
    }

    [Fact]
    public void A_friend_who_is_defeated_while_bending_down_does_not_help_the_hero_up()
    {
        Hero hero = AddPlayer("Anna").Hero!;
        FakePlayer friend = AddPlayer("Wren");
        friend.Hero!.Position = hero.Position;
        BecomeGhost(hero);

        Assert.Equal(SUCCESS, HelpUp(friend, hero));
        friend.Hero.TakeDamage(FindEntity<Monster>(), friend.Hero.MaxHealth);
        Wait(1);

        Assert.True(hero.Defeat.IsDefeated);
    }

    [Fact]
    public void A_hero_gets_up_with_a_friends_help_where_it_fell_and_monsters_spare_it_for_a_moment()
    {
        // The part of its full health with which the hero gets up.
        const float HELPED_HEALTH = 0.4f;
        FakePlayer player = AddPlayer("Anna"), friend = AddPlayer("Wren"), viewer = AddPlayer("Dov");
        Hero hero = player.Hero!;
        Vector3 bodyPosition = hero.Position;
        friend.Hero!.Position = bodyPosition;
        BecomeGhost(hero);
        hero.Position = Valley.Ground.FindNearest(bodyPosition + new Vector3(8, 0, 0));
        player.Events.Clear();

        Assert.Equal(SUCCESS, HelpUp(friend, hero));
        Wait(1);

        Assert.True(hero.CanBeHit);
        Assert.Equal(bodyPosition, hero.Position);
        Assert.Equal((int)(HELPED_HEALTH * hero.MaxHealth), hero.Health);
        Assert.Equal(hero.Health, player.GetEvents("EntityHp").Last()["hp"]!.AsInt());
        foreach (FakePlayer receiver in (FakePlayer[])[player, friend, viewer])
        {
            SpObject report = receiver.GetEvents("HelpedUp").Single();
            Assert.Equal(hero.Id, report["eid"]!.AsLong());
            Assert.Equal(friend.Hero.Id, report["friend"]!.AsLong());
        }

        Monster ram = FindEntity<Monster>();
        Assert.False(ram.IsEnemy(hero));
        Wait(3);
        Assert.True(ram.IsEnemy(hero));
    }

    /// <summary>Lets a hero be defeated, and waits until it walks around as a ghost.</summary>
    private void BecomeGhost(Hero hero)
    {
        hero.TakeDamage(FindEntity<Monster>(), hero.MaxHealth);
        Wait(GHOST_DELAY);
    }

    /// <summary>Lets a friend's hero help another one up, and returns the reply's code.</summary>
    private int HelpUp(FakePlayer friend, Hero hero) => GetReplyCode(friend, "helpUp", ("eid", hero.Id));

    /// <summary>Checks the last event that a player has received about a hero that has changed the place.</summary>
    /// <param name="passenger">The name of the passenger that has stayed behind; empty if there was none.</param>
    private static void AssertLastPlaceChange(FakePlayer player, string name, int place, string passenger = "")
    {
        SpObject change = player.GetEvents("Went").Last();
        Assert.Equal(name, change["name"]!.AsString());
        Assert.Equal(place, change["place"]!.AsInt());
        Assert.Equal(passenger, change["guest"]!.AsString());
    }
}
