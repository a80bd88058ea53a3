using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>The data that all entities have, and the data of each type.</summary>
public sealed class EntityDataTests : EntityDataTest
{
    private const long HERO_PET = 7;
    private const long OTHER_PLAYER = 2;

    /// <summary>The radius in metres in which the tests look for other entities.</summary>
    private const float SEARCH_RADIUS = 20;

    /// <summary>
    /// Runs so many frames that positions compute their list of entities nearby again. They do so every 0.2 seconds, and for
    /// the first time after 0.2 seconds.
    /// </summary>
    private void WaitForNearbyLists() => Step(7);

    [Fact]
    public void A_position_calls_its_handlers_only_while_they_are_needed()
    {
        var position = new PosData();
        int calls = 0;
        position.Bind(_ => calls++);

        position.SetPos(new(3, 0, 0));
        Assert.Equal(0, calls);

        // While aysnState is true, handlers are called. They now receive the earlier change, but only once.
        position.aysnState = true;
        position.aysnState = true;
        Assert.Equal(1, calls);
    }

    [Fact]
    public void A_position_ignores_changes_of_less_than_a_centimetre()
    {
        // While aysnState is true, every change calls the handlers.
        var position = new PosData { aysnState = true };
        position.SetPos(new(3, 0, 0));
        int calls = 0;
        position.Bind(_ => calls++);

        position.SetPos(new(3.005f, 0.005f, -0.005f));
        Assert.Equal(3, position.GetPos().X);
        Assert.Equal(0, calls);

        position.SetPos(new(3.005f, 0, 0.02f));
        Assert.Equal(0.02f, position.GetPos().Z);
        Assert.Equal(1, calls);
    }

    [Fact]
    public void The_list_of_entities_nearby_stays_the_same_for_a_moment()
    {
        const long PLAYER = 1, NEAR = 2, FAR = 3;
        WaitForNearbyLists();
        PosData position = CreatePlayer(PLAYER).GetPosData();
        CreatePlayer(NEAR, new(0, 0, 10));
        CreatePlayer(FAR, new(0, 0, 15));

        // A radius of 0 stands for 15 metres. Entities at exactly this distance aren't included. A second call gets the same
        // list, even with another radius.
        Assert.Equal([PLAYER, NEAR], position.GetAroundList(0));
        Assert.Equal([PLAYER, NEAR], position.GetAroundList(50));

        WaitForNearbyLists();
        Assert.Equal([PLAYER, NEAR, FAR], position.GetAroundList(50));
    }

    [Fact]
    public void Only_the_hero_finds_both_simulated_monsters_and_those_of_the_server()
    {
        WaitForNearbyLists();
        HeroData hero = CreateHero();
        MonsterData fromServer = CreateMonster(11), simulated = CreateSimulatedMonster();
        // The monsters are enemies, but don't find each other. Each of them finds the hero.
        fromServer.camp = Camp.Monster;
        simulated.camp = Camp.Yan;
        Assert.True(fromServer.IsEnemy(simulated));

        Assert.Equal([fromServer, simulated], hero.GetAroundEnemy(SEARCH_RADIUS, checkHide: false));
        Assert.Equal([fromServer.GetPosData(), simulated.GetPosData()], hero.GetAttackList(SEARCH_RADIUS, checkHide: false));
        Assert.Equal([hero], fromServer.GetAroundEnemy(SEARCH_RADIUS, checkHide: false));
        Assert.Equal([hero], simulated.GetAroundEnemy(SEARCH_RADIUS, checkHide: false));

        // If the client simulates the hero, the hero finds only simulated monsters.
        hero.SetMode(EntityMode.SINGLE);
        Assert.Empty(fromServer.GetAroundEnemy(SEARCH_RADIUS, checkHide: false));
        Assert.Equal([hero], simulated.GetAroundEnemy(SEARCH_RADIUS, checkHide: false));
        Assert.Equal([simulated], hero.GetAroundEnemy(SEARCH_RADIUS, checkHide: false));
    }

    [Theory]
    [InlineData(PropDefine.hideState, true, false)]
    [InlineData(PropDefine.isSoul, 1, false)]
    [InlineData(PropDefine.isPhase, 1, false)]
    [InlineData(PropDefine.isStory, 1, false)]
    [InlineData(PropDefine.isStory, 0, true)]
    public void Monsters_do_not_attack_players_who_are_hidden_or_in_their_own_version_of_the_scene(
        string property, object value, bool isAttacked)
    {
        WaitForNearbyLists();
        MonsterData monster = CreateMonster(11);
        monster.camp = Camp.Monster;
        PlayerData player = CreatePlayer(2);

        player.coreProp.SetProp(property, value);

        List<PosData> targets = monster.GetAttackList(SEARCH_RADIUS, checkHide: true);
        Assert.Equal(isAttacked ? [player.GetPosData()] : [], targets);
    }

    [Fact]
    public void Players_with_the_same_team_ID_are_a_team()
    {
        const long TEAM = 9;
        WaitForNearbyLists();
        HeroData hero = CreateHero();
        PlayerData friend = CreatePlayer(2), other = CreatePlayer(3);

        // Players without a team aren't in the same team.
        Assert.True(hero.IsTeamMember(hero));
        Assert.False(hero.IsTeamMember(friend));
        Assert.Empty(hero.GetAroundTeam(SEARCH_RADIUS));

        hero.coreProp.SetProp(PropDefine.teamId, TEAM);
        friend.coreProp.SetProp(PropDefine.teamId, TEAM);
        Assert.True(hero.IsTeamMember(friend));
        Assert.False(hero.IsTeamMember(other));
        Assert.Equal([hero.GetPosData(), friend.GetPosData()], hero.GetAroundTeam());
    }

    /// <param name="isForAll">True if a shake of the camera is shown even if it doesn't concern the hero.</param>
    [Theory]
    [InlineData(SpecialEffect.WhiteScreen, OTHER_PLAYER, false, false)]
    [InlineData(SpecialEffect.WhiteScreen, HERO, false, true)]
    [InlineData(SpecialEffect.RadialBlur, OTHER_PLAYER, false, false)]
    [InlineData(SpecialEffect.BehitColor, OTHER_PLAYER, false, false)]
    [InlineData(SpecialEffect.BehitColor, HERO_PET, false, true)]
    [InlineData(SpecialEffect.ShakeCamera, OTHER_PLAYER, false, false)]
    [InlineData(SpecialEffect.ShakeCamera, OTHER_PLAYER, true, true)]
    [InlineData(SpecialEffect.Fade, OTHER_PLAYER, false, true)]
    public void Some_effects_are_shown_only_if_they_concern_the_hero(
        SpecialEffect effect, long target, bool isForAll, bool isShown)
    {
        CreateHero();
        CreatePet(HERO_PET, owner: HERO);
        EffectData node = CreatePlayer(3).effect;
        int calls = 0;
        node.Bind(_ => calls++);

        const float STRENGTH = 0.5f;
        node.Trigger(effect, target, STRENGTH, isForAll);

        Assert.Equal(isShown ? 1 : 0, calls);
        // There are always six arguments, whose default values are the numbers from 1 to 6. Only the first two were sent here.
        Assert.Equal(isShown ? [STRENGTH, isForAll, 3, 4, 5, 6] : [], node.dataParams);
    }

    [Fact]
    public void The_hero_gets_its_properties_and_items_from_the_players_record()
    {
        // An item of the sample game, and its model.
        const int SWORD = 2, SWORD_MODEL = 11;
        Player.magicalList = [SWORD];
        Player.UpdateProps(new Dictionary<string, object?> { ["hpMax"] = 500, ["hp"] = 400L });

        HeroData hero = CreateHero();

        Assert.False(hero.isDead);
        Assert.Equal(400, hero.coreProp.GetLongProp(PropDefine.hp));
        Assert.Equal(Camp.Player, hero.camp);
        Assert.Equal(SWORD_MODEL, hero.outlook.rightWeaponID);
    }

    [Fact]
    public void Handlers_of_the_heros_health_already_see_whether_it_is_dead()
    {
        Player.UpdateProps(new Dictionary<string, object?> { ["hpMax"] = 500, ["hp"] = 400L });
        HeroData hero = CreateHero();
        bool wasDeadInHandler = false;
        hero.coreProp.GetProp(PropDefine.hp)!.Bind(_ => wasDeadInHandler = hero.isDead);

        hero.ParseProp(new() { ["hp"] = 0 });
        Assert.True(wasDeadInHandler);

        // A change of another property doesn't revive the hero.
        hero.ParseProp(new() { ["level"] = 3 });
        Assert.True(hero.isDead);
    }

    [Fact]
    public void A_simulated_hero_regenerates_health_and_the_player_sees_it()
    {
        HeroData hero = CreateHero();
        hero.coreProp.Parse(new() { ["hpMax"] = 100, ["hp"] = 95L, ["reversion"] = 3 });
        hero.isDead = false;
        List<string> numbers = [];
        hero.damage.Bind(_ => numbers.Add($"{hero.damage.type} {hero.damage.value}"));
        // Health is restored every 5 seconds, so the first time has already come.
        Step(10, 1);

        // The client restores health only if it calculates fights itself (oldAsynMode) and also simulates the hero.
        hero.OnUpdateReversion();
        Scene.oldAsynMode = true;
        hero.OnUpdateReversion();
        Assert.Empty(numbers);

        hero.SetMode(EntityMode.SINGLE);
        for (int i = 0; i < 4; i++)
        {
            hero.OnUpdateReversion();
            // This call comes too early, so it has no effect.
            hero.OnUpdateReversion();
            Step(5, 1);
        }
        // Each time restores 3 points, up to the maximum: from 95 to 98, and then to 100.
        Assert.Equal(["CURE 3", "CURE 2"], numbers);
    }

    /// <summary>Changes the player's settings so that effects and pets of other players aren't shown.</summary>
    private static void HideEffectsAndPetsOfOthers()
    {
        GlobalContext.performManager.SetSetting(Setting.IS_SHOW_EFFECT, 0);
        GlobalContext.performManager.SetSetting(Setting.IS_SHOW_PET, 0);
        GlobalContext.performManager.DoLoad();
    }

    [Fact]
    public void The_settings_can_hide_effects_and_pets_of_other_players()
    {
        HideEffectsAndPetsOfOthers();

        HeroData hero = CreateHero();
        PlayerData other = CreatePlayer(OTHER_PLAYER);
        PetData ownPet = CreatePet(HERO_PET, owner: HERO), otherPet = CreatePet(6, owner: OTHER_PLAYER);
        MonsterData monster = CreateMonster(8);

        EntityData[] all = [hero, other, ownPet, otherPet, monster];
        Assert.Equal([hero, ownPet, monster], all.Where(data => data.isShowEffect));
        Assert.False(otherPet.isCanShow);
    }

    [Fact]
    public void A_change_of_the_settings_applies_to_existing_players_and_pets()
    {
        HideEffectsAndPetsOfOthers();
        HeroData hero = CreateHero();
        PlayerData other = CreatePlayer(OTHER_PLAYER);
        PetData ownPet = CreatePet(HERO_PET, owner: HERO), otherPet = CreatePet(6, owner: OTHER_PLAYER);

        Scene.SendEvent(MgrEvent.OnEffectChange, 1);
        Scene.SendEvent(MgrEvent.OnShowPetChange, 1);
        Assert.True(other.isShowEffect);
        Assert.True(otherPet.isShowEffect);
        Assert.True(otherPet.isCanShow);
        Assert.True(other.coreProp.GetBoolProp(PropDefine.isShowEffect));

        // This also turns off the effects of the hero's own pet.
        Scene.SendEvent(MgrEvent.OnEffectChange, 0);
        Assert.True(hero.isShowEffect);
        Assert.False(other.isShowEffect);
        Assert.False(ownPet.isShowEffect);
    }

    [Fact]
    public void A_new_skill_ends_the_special_part_of_the_last_one()
    {
        ReplaceTable("expression_skill", """
            { "1": { "id": 1, "specialSkillClass": "MoveRotate", "specialSkillData": "[4]" }, "2": { "id": 2 } }
            """);
        HeroData hero = CreateHero();
        hero.CreateSpecialSkill(1);
        SpecialSkillData special = hero.specialSkillData!;
        List<KxData?> parentsAtEnd = [];
        special.RegTrigger(SkillTriggerType.OnSkillEnd, _ => parentsAtEnd.Add(special.parent));

        hero.CreateSpecialSkill(2);

        // The special part receives the event of its end while it still belongs to the hero, and is removed after that.
        Assert.Equal([hero], parentsAtEnd);
        Assert.Null(special.parent);
        Assert.Null(hero.GetData(DataDefine.SpecialSkill));
    }
}
