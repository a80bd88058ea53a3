/*
 * Puts a hero, players, monsters and pets into a test scene, changes their data, and checks who
 * finds whom, which handlers are called and what the hero may see. Most tests follow one path:
 * enter the entities, set a property, mode or team, then query the data or count the calls of a
 * bound handler. Step moves the scene's time on, which matters wherever a result is kept for a
 * while. Entities read settings and the player's record when they enter, so tests that need those
 * set them first.
 */
using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>What the data of entities has in common, and what each kind adds.</summary>
public sealed class KindTests : CastTest
{
    [Fact]
    public void A_place_tells_of_its_changes_only_while_somebody_wants_them()
    {
        var place = new PosData();
        int told = 0;
        place.Bind(_ => told++);

        place.SetPos(new(3, 0, 0));
        Assert.Equal(0, told);
        // Turning this on counts as one change by itself, though the place hasn't moved since. The
        // second assignment has the same value and adds nothing, so the count is 1 and not 2.
        place.aysnState = true;
        place.aysnState = true;
        Assert.Equal(1, told);

        // Each axis is only about 0.005 away from (3, 0, 0), so the move is dropped and X stays
        // exactly 3.
        place.SetPos(new(3.005f, 0.005f, -0.005f));
        Assert.Equal(3, place.GetPos().X);
        // Z is now 0.02 away from the stored 0, which is enough to store the new position and
        // raise the count from 1 to 2.
        place.SetPos(new(3.005f, 0, 0.02f));
        Assert.Equal(0.02f, place.GetPos().Z);
        Assert.Equal(2, told);
    }

    [Fact]
    public void Those_around_stay_the_same_for_a_moment()
    {
        Step(10);
        PlayerData player = EnterPlayer(1);
        EnterPlayer(2, new(0, 0, 10));
        EnterPlayer(3, new(0, 0, 15));

        Assert.Equal([1, 2], player.GetPosData().GetAroundList(0));
        // Player 3 stands 15 away and would be found within 50, but the list from the call before
        // is still in use, so the new range has no effect yet. Both lists also contain the asking
        // player.
        Assert.Equal([1, 2], player.GetPosData().GetAroundList(50));
        // After this step the kept list is too old, so the next call searches again and finds
        // player 3.
        Step(7);
        Assert.Equal([1, 2, 3], player.GetPosData().GetAroundList(50));
    }

    [Fact]
    public void Only_the_hero_meets_both_what_the_server_drives_and_what_the_client_simulates()
    {
        Step(10);
        HeroData hero = EnterHero();
        MonsterData driven = EnterMonster(11), simulated = EnterMonster(0);
        // Both monsters need a camp other than the hero's to count as enemies.
        driven.camp = simulated.camp = Camp.Monster;

        Assert.Equal([driven, simulated], hero.GetAroundEnemy(20, false));
        // GetAttackList finds the same entities as GetAroundEnemy, but returns their place data
        // instead of the entities' data.
        Assert.Equal([driven.GetPosData(), simulated.GetPosData()], hero.GetAttackList(20, false));
        Assert.Equal([hero], driven.GetAroundEnemy(20, false));
        Assert.Equal([hero], simulated.GetAroundEnemy(20, false));

        // In this mode the hero and the driven monster no longer find each other, in either
        // direction. The simulated monster still finds the hero and is found by him.
        hero.SetMode(EntityMode.SINGLE);
        Assert.Empty(driven.GetAroundEnemy(20, false));
        Assert.Equal([hero], simulated.GetAroundEnemy(20, false));
        Assert.Equal([simulated], hero.GetAroundEnemy(20, false));
    }

    [Theory]
    [InlineData(PropDefine.hideState, true, 0)]
    [InlineData(PropDefine.isSoul, 1, 0)]
    [InlineData(PropDefine.isPhase, 1, 0)]
    [InlineData(PropDefine.isStory, 1, 0)]
    [InlineData(PropDefine.isStory, 0, 1)]
    public void Who_hides_or_is_elsewhere_can_not_be_aimed_at(string property, object value, int found)
    {
        // The last row of the theory is the counter-check: with isStory at 0 the player is found,
        // so the zeros of the other rows come from the property and not from distance or camp.
        Step(10);
        MonsterData monster = EnterMonster(11);
        monster.camp = Camp.Monster;
        EnterPlayer(2).coreProp.SetProp(property, value);

        Assert.Equal(found, monster.GetAttackList(20, true).Count);
    }

    [Fact]
    public void A_team_is_whoever_has_its_number()
    {
        Step(10);
        HeroData hero = EnterHero();
        PlayerData friend = EnterPlayer(2), other = EnterPlayer(3);

        Assert.True(hero.IsTeamMember(hero));
        // Neither player has been given a team number here, and that doesn't make them a team.
        Assert.False(hero.IsTeamMember(friend));
        // The hero isn't listed either, although IsTeamMember accepts him as his own member.
        Assert.Empty(hero.GetAroundTeam(20));

        hero.coreProp.SetProp(PropDefine.teamId, 9L);
        friend.coreProp.SetProp(PropDefine.teamId, 9L);
        Assert.True(hero.IsTeamMember(friend));
        Assert.False(hero.IsTeamMember(other));
        // With a number set, the hero is part of his own team's list, and player 3 without that
        // number is left out.
        Assert.Equal([hero.GetPosData(), friend.GetPosData()], hero.GetAroundTeam());
    }

    [Theory]
    [InlineData(SpecialEffect.WhiteScreen, 2, false, 0)]
    [InlineData(SpecialEffect.WhiteScreen, HERO, false, 1)]
    [InlineData(SpecialEffect.RadialBlur, 2, false, 0)]
    [InlineData(SpecialEffect.BehitColor, 2, false, 0)]
    [InlineData(SpecialEffect.BehitColor, 7, false, 1)]
    [InlineData(SpecialEffect.ShakeCamera, 2, false, 0)]
    [InlineData(SpecialEffect.ShakeCamera, 2, true, 1)]
    [InlineData(SpecialEffect.Fade, 2, false, 1)]
    public void The_screen_is_the_heros(SpecialEffect effect, long target, bool isForAll, int count)
    {
        EnterHero();
        // Pet 7 belongs to the hero, which is why BehitColor on target 7 is shown while the same
        // effect on player 2 is not.
        Enter<PetData>(new PetCoreData { id = 7, etype = EntityType.Pet, belongID = HERO });
        // The node is that of player 3, so the outcome depends on the target and isForAll, not on
        // the hero owning the node.
        EffectData node = EnterPlayer(3).effect;
        int told = 0;
        node.Bind(_ => told++);

        node.Trigger(effect, target, 0.5f, isForAll);

        Assert.Equal(count, told);
        // A refused effect leaves the parameters empty. A shown one stores the two values passed
        // here, followed by four numbers that the test doesn't pass.
        Assert.Equal(count == 0 ? [] : [0.5f, isForAll, 3, 4, 5, 6], node.dataParams);
    }

    [Fact]
    public void The_hero_gets_what_the_players_record_and_the_server_know_of_him()
    {
        // The record must be filled before EnterHero, because the hero takes his health and looks
        // from it when he enters.
        Player.magicalList = [2];
        Player.UpdateProps(new Dictionary<string, object?> { ["hpMax"] = 500, ["hp"] = 400L });
        HeroData hero = EnterHero();

        Assert.False(hero.isDead);
        Assert.Equal(400, hero.coreProp.GetLongProp(PropDefine.hp));
        Assert.Equal(Camp.Player, hero.camp);
        Assert.Equal(11, hero.outlook.rightWeaponID);

        bool wasDead = false;
        // The handler reads isDead during the change of hp. It must already be true then, so that
        // whoever listens to hp sees a consistent hero.
        hero.coreProp.GetProp(PropDefine.hp)!.Bind(_ => wasDead = hero.isDead);
        hero.ParseProp(new() { ["hp"] = 0 });
        Assert.True(wasDead);
        // An update without hp must not revive him: isDead stays as the last hp left it.
        hero.ParseProp(new() { ["level"] = 3 });
        Assert.True(hero.isDead);
    }

    [Fact]
    public void The_hero_recovers_where_he_plays_alone_and_sees_it()
    {
        HeroData hero = EnterHero();
        hero.coreProp.Parse(new() { ["hpMax"] = 100, ["hp"] = 95L, ["reversion"] = 3 });
        hero.isDead = false;
        List<string> shown = [];
        hero.damage.Bind(_ => shown.Add($"{hero.damage.type} {hero.damage.value}"));
        Step(10, 1);

        // The first call has neither condition and the second only oldAsynMode, so nothing is
        // shown until the mode is SINGLE as well.
        hero.OnUpdateReversion();
        Scene.oldAsynMode = true;
        hero.OnUpdateReversion();
        Assert.Empty(shown);
        hero.SetMode(EntityMode.SINGLE);
        // Each round calls twice at the same time, and the repeated call must not heal again. From
        // 95, one recovery adds 3 to make 98, the next only the 2 missing to 100, and the
        // remaining rounds add nothing.
        for (int i = 0; i < 4; i++)
        {
            hero.OnUpdateReversion();
            hero.OnUpdateReversion();
            Step(5, 1);
        }

        Assert.Equal(["CURE 3", "CURE 2"], shown);
    }

    [Fact]
    public void Others_effects_and_pets_are_shown_as_the_player_wishes()
    {
        // Both settings are off and loaded before anyone enters, so the entities start out with
        // them.
        GlobalContext.performManager.SetSetting(Setting.IS_SHOW_EFFECT, 0);
        GlobalContext.performManager.SetSetting(Setting.IS_SHOW_PET, 0);
        GlobalContext.performManager.DoLoad();
        HeroData hero = EnterHero();
        PlayerData other = EnterPlayer(2);
        PetData own = EnterPet(5, HERO), strange = EnterPet(6, 2);
        MonsterData monster = EnterMonster(7);

        // Only the other player and that player's pet lose their effects. The hero, his own pet
        // and the monster keep them.
        Assert.Equal([true, false, true, false, true],
            new EntityData[] { hero, other, own, strange, monster }.Select(data => data.isShowEffect));
        Assert.False(strange.isCanShow);

        // The events change entities that are already in the scene, without entering them again.
        Scene.SendEvent(MgrEvent.OnEffectChange, 1);
        Scene.SendEvent(MgrEvent.OnShowPetChange, 1);
        Assert.True(other.isShowEffect && strange.isShowEffect && strange.isCanShow);
        Assert.True(other.coreProp.GetBoolProp(PropDefine.isShowEffect));

        // Here the hero's own pet loses its effects too, although it had them when it entered
        // under the same setting. Only the hero is exempt from the event.
        Scene.SendEvent(MgrEvent.OnEffectChange, 0);
        Assert.Equal((true, false, false), (hero.isShowEffect, other.isShowEffect, own.isShowEffect));
    }

    [Fact]
    public void A_new_skill_ends_the_special_part_of_the_last_one()
    {
        // Skill 1 names a class for its special part and skill 2 names none, so starting skill 2
        // can only take the old part away.
        Replace("expression_skill", """
            { "1": { "id": 1, "specialSkillClass": "MoveRotate", "specialSkillData": "[4]" }, "2": { "id": 2 } }
            """);
        HeroData hero = EnterHero();

        hero.CreateSpecialSkill(1);
        SpecialSkillData skill = hero.specialSkillData!;
        List<bool> wasThere = [];
        // Records whether the part still hangs on the hero when its end is triggered. A single
        // true means that the trigger came once, and before the part was removed.
        skill.RegTrigger(SkillTriggerType.OnSkillEnd, _ => wasThere.Add(skill.parent == hero));
        hero.CreateSpecialSkill(2);

        Assert.Equal([true], wasThere);
        Assert.Null(skill.parent);
        Assert.Null(hero.GetData(DataDefine.SpecialSkill));
    }

    private PetData EnterPet(long id, long owner) =>
        Enter<PetData>(new PetCoreData { id = id, etype = EntityType.Pet, belongID = owner });
}
