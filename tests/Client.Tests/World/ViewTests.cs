/*
 * Checks three decisions of the scene: which entities can be seen, whose trees are stepped in a
 * frame, and which players are shown when a limit applies. The constructor lets the hero enter,
 * and each test adds players, pets or monsters around him. For the limit, a test calls Limit, runs
 * enough frames with Check and reads the result with Shown. Visibility by itself is asked with
 * IsEntityVisible, whose second argument says whether hiding by the limit counts too.
 */
using Engine;
using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>Who is to be seen, who is stepped, and which players are shown.</summary>
public sealed class ViewTests : CastTest
{
    private readonly HeroData mHero;

    public ViewTests() => mHero = EnterHero();

    [Theory]
    [InlineData(1)]
    [InlineData(4)]
    public void The_nearest_players_are_shown_and_who_leaves_makes_room(int most)
    {
        Limit(most);
        for (int i = 10; i < 16; i++)
            EnterPlayer(i, new(0, 0, 16 - i));
        // The players stand at z = 16 - i, so 15 is the nearest at 1 and 10 the farthest at 6.
        // With a limit of 4, the players 12 to 15 are shown. When 15 disappears, 11 moves up and
        // the range is 11 to 14.
        Check();
        Assert.Equal(Enumerable.Range(16 - most, most).Select(id => (long)id), Shown());
        Assert.Equal(most, Scene.GetInViewPlayerCount());

        Scene.GetEntityData(15)!.stateData.state = State.DISAPPEAR;
        Check();
        Assert.Equal(Enumerable.Range(15 - most, most).Select(id => (long)id), Shown());
    }

    /// <summary>He isn't shown again on his way out, and neither is his place kept for him.</summary>
    [Fact]
    public void Who_is_sent_away_makes_room_at_once_and_is_shown_again_when_he_returns()
    {
        Limit(1);
        EnterPlayer(10);
        EnterPlayer(11);
        Scene.Loop();
        Assert.Equal([10], Shown());
        Scene.RemoveEntity(10);
        Scene.Loop();
        // This asks only for 11, because the data of 10 may still be there and count as shown
        // until the cast steps. The next line makes sure that 10 is invisible all the same.
        Assert.Contains(11, Shown());
        Assert.False(Scene.IsEntityVisible(10, true));

        Scene.RemoveEntity(11);
        Cast.Step();
        EnterPlayer(10);
        Scene.Loop();
        Assert.Equal([10], Shown());
    }

    /// <summary>Whoever came first would have the places for good.</summary>
    [Fact]
    public void The_nearest_of_a_crowd_are_shown_though_they_come_last_beside_whom_the_hero_knows()
    {
        const int FRIEND = 48, STRUCK = 49, ARCHER = 50;
        Limit(8);
        mHero.coreProp.SetProp(PropDefine.teamId, 9L);
        // The farthest player, 50 at z = 40, enters first and the nearest, 11 at z = 1, last. The
        // loop after each entry gives the early ones a chance to take the places, which the nearer
        // ones must then win from them.
        for (int i = 50; i > 10; i--)
        {
            EnterPlayer(i, new(0, 0, i - 10)).coreProp.SetProp(PropDefine.teamId, i == FRIEND ? 9L : 0);
            Scene.Loop();
        }
        Check();
        // One of the 8 places goes to the friend at z = 38, which leaves 7 for the nearest, 11 to
        // 17.
        Assert.Equal([.. Enumerable.Range(11, 7), FRIEND], Shown());

        // A dodged hit with no damage counts as a fight too, and so does a hit in either
        // direction. With the friend, three places are taken, so only 11 to 15 remain of the
        // nearest.
        Scene.SendEvent(MgrEvent.OnRoleDamage, HERO, STRUCK, 0, (int)DamageType.DODGE, true);
        Scene.SendEvent(MgrEvent.OnRoleDamage, [(long)ARCHER, HERO, 5L, (int)DamageType.HERO_HURT, true]);
        Check();
        Assert.Equal([.. Enumerable.Range(11, 5), FRIEND, STRUCK, ARCHER], Shown());

        // A fight keeps a player's place only for a time. Once it has run out, 16 and 17 get their
        // places back.
        Step(seconds: 60);
        Check();
        Assert.Equal([.. Enumerable.Range(11, 7), FRIEND], Shown());
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Who_shares_the_heros_horse_is_shown_whatever_the_limit(bool isHeroGuest)
    {
        PlayerData friend = EnterPlayer(10);
        EnterPlayer(11);
        Limit(0);
        Check();
        Assert.Empty(Shown());
        // The driver's ID is set on the guest, whoever that is. The scene must therefore find the
        // friend both through the hero's data and through the friend's own.
        PlayerData guest = isHeroGuest ? mHero : friend, rider = isHeroGuest ? friend : mHero;
        guest.coreProp.SetProp(PropDefine.driverId, rider.id);
        guest.SetCarried(true);
        Check();
        Assert.Equal([10], Shown());
    }

    [Fact]
    public void Nobody_flickers_in_a_crowd_that_walks_about()
    {
        // Two players who both move up to 1.9 change their difference in distance by at most 3.8.
        // That must stay below the lead that a hidden player needs to replace a shown one.
        const float WALK = 1.9f;
        Limit(15);
        var random = new Random(7);
        PlayerData[] crowd = [.. Enumerable.Range(10, 40).Select(id => EnterPlayer(id, new(0, 0, id / 2f)))];
        Scene.Loop();
        List<long> shown = Shown();
        for (int i = 0; i < 20; i++)
        {
            // Each position is computed from the ID and not from the last position, so the steps
            // don't add up over the 20 rounds. The fixed seed makes each run the same.
            foreach (PlayerData player in crowd)
                player.coreData.position = new(0, 0, player.id / 2f + WALK * (random.NextSingle() * 2 - 1));
            Check();
            Assert.Equal(shown, Shown());
        }
    }

    /// <summary>In a crowd that is half of them.</summary>
    [Fact]
    public void The_players_choice_also_holds_for_who_is_just_coming()
    {
        EnterPlayer(10);
        // Only the data of these two is created here, without the rest of the entry that
        // EnterPlayer and Enter go through. The settings must reach them in that state as well.
        var player = (PlayerData)Scene.CreateEntityAndData(new PlayerCoreData { id = 11, etype = EntityType.Player })!;
        var pet = (PetData)Scene.CreateEntityAndData(new PetCoreData { id = 12, etype = EntityType.Pet, belongID = 10 })!;
        foreach (int choice in (int[])[0, 1])
        {
            Scene.SendEvent(MgrEvent.OnEffectChange, choice);
            Scene.SendEvent(MgrEvent.OnShowPetChange, choice);
            Assert.Equal((choice == 1, choice == 1, choice == 1), (player.isShowEffect, pet.isShowEffect, pet.isCanShow));
        }
    }

    [Fact]
    public void A_game_without_a_limit_for_players_shows_none()
    {
        EnterPlayer(10);
        Limit(5);
        Check();
        Assert.Equal([10], Shown());

        // The value -1 outweighs the limit of 5 that is sent again after it, so even the player
        // who was shown before is hidden.
        GlobalConstant.MAX_PLAYER = -1;
        Limit(5);
        Check();
        Assert.Empty(Shown());
    }

    [Fact]
    public void The_limit_is_the_games_or_the_players()
    {
        _ = new SceneObject("eye", typeof(Camera)) { Tag = "MainCamera" };
        for (int i = 10; i < 16; i++)
            EnterPlayer(i);
        // No limit is sent as an event here. DoChangeAfter has to pick it up, which is why it is
        // called again after each change. The setting stays at 4 when the parameter becomes 2, so
        // the second result shows that the lower one wins.
        GlobalContext.performManager.SetSetting(Setting.PLAYER_COUNTS, 4);
        Scene.DoChangeAfter();
        Check();
        Assert.Equal(4, Shown().Count);

        ConfigHelper.GetParamConfig()!.SetValue("maxPlayer", "2");
        Scene.DoChangeAfter();
        Check();
        Assert.Equal(2, Shown().Count);
    }

    [Fact]
    public void Who_is_out_of_view_rests_unless_he_matters()
    {
        PlayerData stranger = EnterPlayer(10), friend = EnterPlayer(11);
        MonsterData simulated = EnterMonster(0);
        mHero.coreProp.SetProp(PropDefine.teamId, 9L);
        friend.coreProp.SetProp(PropDefine.teamId, 9L);
        EntityData[] all = [stranger, friend, simulated];
        List<long> stepped = [];
        foreach (EntityData data in all)
        {
            data.stateData.state = State.DISAPPEAR;
            // The function that is bound runs whenever the entity is stepped, so the list records
            // who was stepped and in which order.
            data.Bind(node => stepped.Add(node.id));
        }

        Scene.Loop();
        Assert.Equal([11, simulated.id], stepped);
        Assert.Equal(1, Scene.GetInViewCount());
        stranger.stateData.state = State.STAND;
        Scene.Loop();
        // The list isn't cleared between the frames. The first two entries are from the first
        // frame, the other three from the second, in which the stranger is stepped again.
        Assert.Equal([11, simulated.id, 10, 11, simulated.id], stepped);
    }

    [Fact]
    public void A_fault_in_one_tree_leaves_the_others_alone()
    {
        int stepped = 0;
        // The faulty tree belongs to the monster that entered first, so the second is stepped only
        // if the loop goes on after the exception.
        EnterMonster(10).Bind(_ => throw new InvalidOperationException("stumbled"));
        EnterMonster(11).Bind(_ => stepped++);

        Scene.Loop();

        Assert.Equal(1, stepped);
        Assert.StartsWith("DataMgr OnLoop() error = stumbled StackTrace = ", Errors[0]);
    }

    [Fact]
    public void The_hero_is_seen_unless_he_is_switched_off()
    {
        mHero.stateData.state = State.DISAPPEAR;
        mHero.coreProp.SetProp(PropDefine.hideState, true);
        Assert.True(Scene.IsEntityVisible(HERO, false));

        mHero.coreProp.SetProp(PropDefine.visibleFlag, false);
        Assert.False(Scene.IsEntityVisible(HERO, false));
    }

    /// <summary>
    /// The last value tells whether the player is still seen once his mode is SINGLE. A hidden
    /// player or a soul stays unseen then, but a phase or a story no longer matters.
    /// </summary>
    [Theory]
    [InlineData(PropDefine.hideState, true, false)]
    [InlineData(PropDefine.isSoul, 1, false)]
    [InlineData(PropDefine.isPhase, 1, true)]
    [InlineData(PropDefine.isStory, 1, true)]
    public void Who_hides_is_not_seen_and_phases_are_each_players_own(string property, object value, bool isSeenAlone)
    {
        PlayerData player = EnterPlayer(10);
        Assert.True(Scene.IsEntityVisible(10, false));
        player.coreProp.SetProp(property, value);
        Assert.False(Scene.IsEntityVisible(10, false));

        player.SetMode(EntityMode.SINGLE);
        Assert.Equal(isSeenAlone, Scene.IsEntityVisible(10, false));
    }

    [Fact]
    public void Friends_and_the_heros_own_pet_are_seen_though_they_hide()
    {
        PlayerData friend = EnterPlayer(10);
        var pet = Enter<PetData>(new PetCoreData { id = 11, etype = EntityType.Pet, belongID = HERO });
        var strange = Enter<PetData>(new PetCoreData { id = 12, etype = EntityType.Pet, belongID = 10 });
        mHero.coreProp.SetProp(PropDefine.teamId, 9L);
        friend.coreProp.SetProp(PropDefine.teamId, 9L);
        foreach (FightData data in new FightData[] { friend, pet, strange })
            data.coreProp.SetProp(PropDefine.hideState, true);

        // The pet 12 belongs to the friend and not to the hero. Being in the hero's team helps the
        // friend himself, but not his pet.
        Assert.Equal([true, true, false], new long[] { 10, 11, 12 }.Select(id => Scene.IsEntityVisible(id, false)));
    }

    [Fact]
    public void A_story_shows_only_what_the_client_simulates()
    {
        MonsterData driven = EnterMonster(10), simulated = EnterMonster(0);
        int looks = Cast[10].Looks;

        Scene.SetStoryMode(true, true);
        Assert.False(Scene.IsEntityVisible(10, false));
        Assert.True(Scene.IsEntityVisible(simulated.id, false));
        // Starting the story makes the entity look at its visibility exactly once more.
        Assert.Equal(looks + 1, Cast[10].Looks);

        driven.SetMode(EntityMode.NONE);
        Assert.True(Scene.IsEntityVisible(10, false));
    }

    /// <summary>As many frames as lie between two decisions.</summary>
    private void Check()
    {
        // The scene decides once in so many frames. A full period includes a decision, wherever in
        // it the test begins.
        for (int i = 0; i < GlobalConstant.MAX_CALC_FRAME; i++)
            Scene.Loop();
    }

    private void Limit(int most) => Scene.SendEvent(MgrEvent.OnMaxPlayerChange, most);

    /// <summary>
    /// Looks at the IDs 10 to 50 in ascending order, so the hero isn't part of the result. IDs
    /// without data are skipped, because null doesn't match the pattern.
    /// </summary>
    private List<long> Shown() =>
        [.. Enumerable.Range(10, 41).Select(id => (long)id).Where(id => Scene.GetEntityData(id) is { isInHide: false })];
}
