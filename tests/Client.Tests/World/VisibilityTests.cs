/*
 * Checks how the scene decides which entities are visible, which are updated in each frame, and
 * which players get one of the limited places in a crowd. The constructor creates the hero, and
 * each test places other entities relative to him. Tests of the limit set it with SetPlayerLimit,
 * run frames with ChoosePlayers and compare GetShownPlayers. Tests of visibility use IsVisible,
 * which ignores the limit, so the two reasons for hiding an entity are checked apart from each
 * other.
 */
using Engine;
using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>Which entities are visible, which are updated, and which players are shown in a crowd.</summary>
public sealed class VisibilityTests : EntityDataTest
{
    /// <summary>The IDs of the players in these tests are from here on.</summary>
    private const int FIRST_PLAYER = 10;
    /// <summary>
    /// Covers the IDs 10 to 50. A test that uses a higher ID must raise this, or GetShownPlayers
    /// overlooks the player.
    /// </summary>
    private const int MAX_PLAYERS = 41;
    /// <summary>
    /// This is a long, like the other values that the tests set for the team, because SetProp is
    /// given values of different types.
    /// </summary>
    private const long TEAM = 9;

    private readonly HeroData mHero;

    /// <summary>
    /// The test framework creates a new instance for each test case, so each one starts with its
    /// own hero.
    /// </summary>
    public VisibilityTests() => mHero = CreateHero();

    [Theory]
    [InlineData(1)]
    [InlineData(4)]
    public void The_nearest_players_are_shown_and_a_player_who_disappears_is_replaced(int limit)
    {
        // The higher the ID, the nearer the player.
        const int LAST_PLAYER = 15;
        SetPlayerLimit(limit);
        for (int id = FIRST_PLAYER; id <= LAST_PLAYER; id++)
            CreatePlayer(id, new(0, 0, LAST_PLAYER + 1 - id));

        ChoosePlayers();
        // With a limit of 4, these are the players 12 to 15, at distances of 4 to 1. After player
        // 15 disappears, the expected range moves down by one, to 11 to 14.
        Assert.Equal(GetIds(LAST_PLAYER + 1 - limit, limit), GetShownPlayers());
        Assert.Equal(limit, Scene.GetInViewPlayerCount());

        // Without the nearest player, the next one is shown.
        Scene.GetEntityData(LAST_PLAYER)!.stateData.state = State.DISAPPEAR;
        ChoosePlayers();
        Assert.Equal(GetIds(LAST_PLAYER - limit, limit), GetShownPlayers());
    }

    [Fact]
    public void A_player_who_is_removed_is_replaced_at_once_and_shown_again_after_returning()
    {
        const long FIRST = 10, SECOND = 11;
        SetPlayerLimit(1);
        CreatePlayer(FIRST);
        CreatePlayer(SECOND);
        // One frame is enough here, while the other tests of the limit mostly run a whole period.
        // This checks that a free place is filled at once and not at the next regular choice.
        Scene.Loop();
        Assert.Equal([FIRST], GetShownPlayers());

        Scene.RemoveEntity(FIRST);
        Scene.Loop();
        // The data of the first player may still exist until the requests are processed, so the
        // test doesn't demand that the second is the only one in the list.
        Assert.Contains(SECOND, GetShownPlayers());
        Assert.False(Scene.IsEntityVisible(FIRST, checkHide: true));

        Scene.RemoveEntity(SECOND);
        // Completes the removals before the same ID is created again, so that the returning player
        // is a new entity and not the one that is leaving.
        Entities.ProcessRequests();
        CreatePlayer(FIRST);
        Scene.Loop();
        Assert.Equal([FIRST], GetShownPlayers());
    }

    /// <summary>The players appear one after another. The nearest one, with the lowest ID, comes last.</summary>
    [Fact]
    public void In_a_crowd_the_nearest_players_are_shown_and_those_who_fight_or_team_up_with_the_hero()
    {
        const int NEAREST = 11, TEAM_MEMBER = 48, TARGET = 49, ATTACKER = 50, LIMIT = 8;
        SetPlayerLimit(LIMIT);
        mHero.coreProp.SetProp(PropDefine.teamId, TEAM);
        for (int id = ATTACKER; id >= NEAREST; id--)
        {
            // Player 50 is 40 metres away and player 11 only 1 metre. Because a frame runs after
            // each one, the distant players come first and must give up their places later.
            PlayerData player = CreatePlayer(id, new(0, 0, id - NEAREST + 1));
            player.coreProp.SetProp(PropDefine.teamId, id == TEAM_MEMBER ? TEAM : 0L);
            Scene.Loop();
        }
        ChoosePlayers();
        // The team member at 38 metres takes one of the 8 places, so the 7 nearest players, 11 to
        // 17, get the others.
        Assert.Equal([.. GetIds(NEAREST, LIMIT - 1), TEAM_MEMBER], GetShownPlayers());

        // The hero hits a player, who dodges, and another player hits the hero.
        Scene.SendEvent(MgrEvent.OnRoleDamage, HERO, TARGET, 0, (int)DamageType.DODGE, true);
        Scene.SendEvent(MgrEvent.OnRoleDamage, [(long)ATTACKER, HERO, 5L, (int)DamageType.HERO_HURT, true]);
        ChoosePlayers();
        // The team member, the target and the attacker take three places, which leaves 5 for the
        // nearest players, 11 to 15. The players 16 and 17 have to go, although they are much
        // nearer than those three.
        Assert.Equal([.. GetIds(NEAREST, LIMIT - 3), TEAM_MEMBER, TARGET, ATTACKER], GetShownPlayers());

        // After some time without hits, the fights are over.
        Step(seconds: 60);
        ChoosePlayers();
        Assert.Equal([.. GetIds(NEAREST, LIMIT - 1), TEAM_MEMBER], GetShownPlayers());
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_player_on_the_same_mount_as_the_hero_is_shown_even_beyond_the_limit(bool isHeroPassenger)
    {
        const long FRIEND = 10, OTHER = 11;
        PlayerData friend = CreatePlayer(FRIEND);
        CreatePlayer(OTHER);
        // With a limit of 0 nobody is shown at first, so the friend's place later can come only
        // from the shared mount. The other player stays hidden and shows that the limit itself
        // still applies.
        SetPlayerLimit(0);
        ChoosePlayers();
        Assert.Empty(GetShownPlayers());

        PlayerData passenger = isHeroPassenger ? mHero : friend;
        PlayerData driver = isHeroPassenger ? friend : mHero;
        // Both the driver's ID and the carried state are set on the passenger. The two cases swap
        // the roles, since the link is stored on the hero in one and on the friend in the other.
        passenger.coreProp.SetProp(PropDefine.driverId, driver.id);
        passenger.SetCarried(true);
        ChoosePlayers();

        Assert.Equal([FRIEND], GetShownPlayers());
    }

    [Fact]
    public void Small_movements_in_a_crowd_do_not_change_who_is_shown()
    {
        // A shown player is replaced only by one who is at least 4 metres nearer. If both move, that is 2 metres for each.
        const float MAX_MOVEMENT = 1.9f;
        SetPlayerLimit(15);
        var random = new Random(7);
        // The players stand half a metre apart, from 5 to 24.5 metres. The order of neighbours
        // therefore changes often, and a choice by distance alone would change with it.
        PlayerData[] crowd = [.. Enumerable.Range(FIRST_PLAYER, 40).Select(id => CreatePlayer(id, new(0, 0, id / 2f)))];
        Scene.Loop();
        List<long> shown = GetShownPlayers();

        for (int i = 0; i < 20; i++)
        {
            foreach (PlayerData player in crowd)
            {
                // Lies between -1.9 and 1.9 metres around the player's first position. For
                // example, player 24 may move from 12 to 13.9 and player 25 from 12.5 to 10.6.
                // Player 25 is then 3.3 metres nearer, which isn't enough to replace the other.
                float movement = MAX_MOVEMENT * (random.NextSingle() * 2 - 1);
                player.coreData.position = new(0, 0, player.id / 2f + movement);
            }
            ChoosePlayers();
            Assert.Equal(shown, GetShownPlayers());
        }
    }

    [Theory]
    [InlineData(0, false)]
    [InlineData(1, true)]
    public void Settings_for_effects_and_pets_also_apply_to_entities_that_are_still_being_created(int setting, bool isShown)
    {
        const long PLAYER = 11;
        // CreateEntityAndData returns the data before the entity is complete. No requests are
        // processed in this test, so both stay in that state while the settings change.
        var player = (PlayerData)Scene.CreateEntityAndData(new PlayerCoreData { id = PLAYER, etype = EntityType.Player })!;
        var pet = (PetData)Scene.CreateEntityAndData(
            new PetCoreData { id = 12, etype = EntityType.Pet, belongID = PLAYER })!;
        // First set the opposite, so that the setting is a change.
        Scene.SendEvent(MgrEvent.OnEffectChange, 1 - setting);
        Scene.SendEvent(MgrEvent.OnShowPetChange, 1 - setting);

        Scene.SendEvent(MgrEvent.OnEffectChange, setting);
        Scene.SendEvent(MgrEvent.OnShowPetChange, setting);

        // The setting for effects applies to players and pets alike, the one for pets to whether a
        // pet can be shown at all.
        Assert.Equal(isShown, player.isShowEffect);
        Assert.Equal(isShown, pet.isShowEffect);
        Assert.Equal(isShown, pet.isCanShow);
    }

    [Fact]
    public void A_game_without_the_parameter_for_the_limit_shows_no_players()
    {
        CreatePlayer(FIRST_PLAYER);
        SetPlayerLimit(5);
        ChoosePlayers();
        Assert.Equal([FIRST_PLAYER], GetShownPlayers());

        // This is the value of a missing parameter.
        GlobalConstant.MAX_PLAYER = -1;
        // The limit is sent again with the same value as before, so the different result comes
        // from the parameter alone.
        SetPlayerLimit(5);
        ChoosePlayers();
        Assert.Empty(GetShownPlayers());
    }

    [Fact]
    public void The_lower_limit_of_the_game_and_the_players_settings_applies()
    {
        _ = new SceneObject("camera", typeof(Camera)) { Tag = "MainCamera" };
        for (int i = 0; i < 6; i++)
            CreatePlayer(FIRST_PLAYER + i);

        GlobalContext.performManager.SetSetting(Setting.PLAYER_COUNTS, 4);
        // Applies the limit from the player's settings and the game's parameter, without an event
        // for it. The setting remains 4 in the second half, where the parameter of 2 is lower and
        // decides.
        Scene.DoChangeAfter();
        ChoosePlayers();
        Assert.Equal(4, GetShownPlayers().Count);

        ConfigHelper.GetParamConfig()!.SetValue("maxPlayer", "2");
        Scene.DoChangeAfter();
        ChoosePlayers();
        Assert.Equal(2, GetShownPlayers().Count);
    }

    [Fact]
    public void Out_of_view_only_team_members_and_simulated_entities_are_updated()
    {
        PlayerData stranger = CreatePlayer(10), teamMember = CreatePlayer(11);
        MonsterData simulated = CreateSimulatedMonster();
        mHero.coreProp.SetProp(PropDefine.teamId, TEAM);
        teamMember.coreProp.SetProp(PropDefine.teamId, TEAM);
        List<long> updated = [];
        foreach (EntityData data in (EntityData[])[stranger, teamMember, simulated])
        {
            // In this state, an entity isn't visible.
            data.stateData.state = State.DISAPPEAR;
            // Records the ID at each update. The hero has no such function, so he is missing from
            // the lists although he is in view.
            data.Bind(node => updated.Add(node.id));
        }

        Scene.Loop();
        Assert.Equal([teamMember.id, simulated.id], updated);
        // Only the hero is in view.
        Assert.Equal(1, Scene.GetInViewCount());

        updated.Clear();
        stranger.stateData.state = State.STAND;
        Scene.Loop();
        // The stranger comes first again, as the entities are updated in the order in which they
        // were created.
        Assert.Equal([stranger.id, teamMember.id, simulated.id], updated);
    }

    [Fact]
    public void An_error_in_the_data_of_one_entity_does_not_stop_the_update_of_the_others()
    {
        int updates = 0;
        // This monster is created before the other one and so is updated first. If its exception
        // ended the loop, the counter below would stay at 0.
        CreateMonster(10).Bind(_ => throw new InvalidOperationException("test error"));
        CreateMonster(11).Bind(_ => updates++);

        Scene.Loop();

        Assert.Equal(1, updates);
        Assert.StartsWith("DataMgr OnLoop() error = test error StackTrace = ", Errors[0]);
    }

    [Fact]
    public void Only_the_visible_flag_can_hide_the_hero()
    {
        // Both the state and the property make other players invisible, but neither has an effect
        // on the hero.
        mHero.stateData.state = State.DISAPPEAR;
        mHero.coreProp.SetProp(PropDefine.hideState, true);
        Assert.True(IsVisible(HERO));

        mHero.coreProp.SetProp(PropDefine.visibleFlag, false);
        Assert.False(IsVisible(HERO));
    }

    /// <summary>
    /// Other players are invisible in a phase or a story, because they see their own version of the scene. This doesn't
    /// apply to players whom the client simulates.
    /// </summary>
    [Theory]
    [InlineData(PropDefine.hideState, true, false)]
    [InlineData(PropDefine.isSoul, 1, false)]
    [InlineData(PropDefine.isPhase, 1, true)]
    [InlineData(PropDefine.isStory, 1, true)]
    public void Some_properties_make_a_player_invisible(string property, object value, bool isVisibleIfSimulated)
    {
        PlayerData player = CreatePlayer(FIRST_PLAYER);
        Assert.True(IsVisible(player.id));

        player.coreProp.SetProp(property, value);
        Assert.False(IsVisible(player.id));

        // From here on the client simulates the player. For isPhase the result changes from
        // invisible to visible, while for hideState it stays invisible.
        player.SetMode(EntityMode.SINGLE);
        Assert.Equal(isVisibleIfSimulated, IsVisible(player.id));
    }

    [Fact]
    public void Hidden_team_members_and_the_heros_own_hidden_pet_are_visible()
    {
        PlayerData teamMember = CreatePlayer(10);
        // The second pet belongs to a team member. It stays hidden, so the exception for the team
        // doesn't extend to the pets of its members.
        PetData ownPet = CreatePet(11, owner: HERO), otherPet = CreatePet(12, owner: teamMember.id);
        mHero.coreProp.SetProp(PropDefine.teamId, TEAM);
        teamMember.coreProp.SetProp(PropDefine.teamId, TEAM);

        foreach (FightData data in (FightData[])[teamMember, ownPet, otherPet])
            data.coreProp.SetProp(PropDefine.hideState, true);

        Assert.True(IsVisible(teamMember.id));
        Assert.True(IsVisible(ownPet.id));
        Assert.False(IsVisible(otherPet.id));
    }

    [Fact]
    public void During_a_story_only_simulated_entities_are_visible()
    {
        const long SERVER_ID = 10;
        MonsterData fromServer = CreateMonster(SERVER_ID), simulated = CreateSimulatedMonster();
        // Read before the story starts, because creating the monster may have caused updates
        // already. The story must add exactly one.
        int previousUpdates = Entities[SERVER_ID].VisibilityUpdateCount;

        Scene.SetStoryMode(isStoryMode: true, isUpdateEntity: true);
        Assert.False(IsVisible(SERVER_ID));
        Assert.True(IsVisible(simulated.id));
        Assert.Equal(previousUpdates + 1, Entities[SERVER_ID].VisibilityUpdateCount);

        // An entity without a mode is visible in any case.
        fromServer.SetMode(EntityMode.NONE);
        Assert.True(IsVisible(SERVER_ID));
    }

    /// <summary>Returns whether an entity is visible, even if the limit of shown players hides it.</summary>
    private bool IsVisible(long id) => Scene.IsEntityVisible(id, checkHide: false);

    /// <summary>Runs so many frames that the scene chooses again which players it shows.</summary>
    private void ChoosePlayers()
    {
        // The choice is made once in MAX_CALC_FRAME frames, so this many include one, whatever the
        // count was at the start. With fewer frames, a test might still see the previous choice.
        for (int i = 0; i < GlobalConstant.MAX_CALC_FRAME; i++)
            Scene.Loop();
    }

    /// <summary>
    /// Sends the same kind of event as for a changed setting. The tests run at least one frame
    /// afterwards before they look at the result.
    /// </summary>
    private void SetPlayerLimit(int limit) => Scene.SendEvent(MgrEvent.OnMaxPlayerChange, limit);

    /// <summary>
    /// The result is in ascending order of IDs and not of distance, so expected lists must be
    /// sorted in the same way. A removed player has no data, which the pattern treats as not shown.
    /// </summary>
    private List<long> GetShownPlayers() =>
        [.. GetIds(FIRST_PLAYER, MAX_PLAYERS).Where(id => Scene.GetEntityData(id) is { isInHide: false })];

    /// <summary>Returns consecutive IDs.</summary>
    private static IEnumerable<long> GetIds(int first, int count) => Enumerable.Range(first, count).Select(id => (long)id);
}
