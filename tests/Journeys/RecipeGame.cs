/*
 * Plays one session of the packed game from login to a second login, and uses the result of one
 * recipe after another. The checks build on each other, so their order matters: the monster check
 * defines the Lua function findEntity, which the checks of the place and the clothes call again,
 * and the clothes check needs the hero in the place that the check before it has reached. Results
 * that take time are awaited with Until, while plain assertions read what must already be there.
 */
using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Server;
using Kestrun.Tests;

namespace Kestrun.Journeys;

/// <summary>
/// Plays a game that contains all recipes of "docs/steps.md", and checks that each of them has the result that the page promises.
/// <see cref="RecipeJourney"/> loads this class again, together with the changed assemblies of the game.
/// </summary>
public sealed class RecipeGame : GameJourney
{
    /// <summary>The numbers that the page uses in the tables.</summary>
    private const int HARE = 900, HEIGHTS = 1101, WHIRL = 105, ARMOUR = 900;
    private const int MOSSRAM = 21;

    /// <param name="packedGame">The output of the packer.</param>
    public static void Play(string packedGame)
    {
        SamplePackage.UseOther(packedGame);
        // The game is disposed before the image effect is checked, because that check creates a
        // world and a window of its own.
        using (var game = new RecipeGame())
            game.CheckRecipes();
        RecipeImageEffect.Check();
    }

    private void CheckRecipes()
    {
        StartGame();
        LogInAndEnter();
        WaitForHero();

        CheckLanguage();
        CheckQuest();
        CheckWindow();
        CheckRequest();
        CheckMonsterAndSkill();
        CheckImageEffect();
        CheckPlace();
        CheckClothes();
    }

    private static void CheckLanguage() => Assert.True(HeroControl.CheckScript("require('texts').menu == 'Menü'"));

    private void CheckQuest()
    {
        // The variable is global on purpose: a local one would end with this script, and the
        // condition below runs as another. That condition tests getNext() first, so a missing
        // quest means further waiting instead of an error on nil.
        HeroControl.RunScript("quest = require('play.quest')");
        Until(() => HeroControl.CheckScript("quest.getNext() and quest.getNext().words.text == 'Ask Odo for a horse'"), "the quest");
    }

    private void CheckWindow()
    {
        // The same key opens and closes the window, so each press waits for the result of the one
        // before.
        Press(Key.N);
        Until(() => IsShown("news/body"), "the window with the news");
        Assert.Equal("The bridge is whole again.", SceneObject.Find("Windows/news/body")!.GetComponent<Text>()!.Value);

        Press(Key.N);
        Until(() => !IsShown("news"), "the end of this window");

        Press(Key.N);
        Until(() => IsShown("news"), "the window again");
        Press(Key.Escape);
        Until(() => !IsShown("news"), "its end after Escape");
    }

    private void CheckRequest()
    {
        Press(Key.C);
        Until(() => MessageText.Contains("Wren cheers!"), "the message");
    }

    /// <summary>The hero uses its new skill against the new monster, which fights back.</summary>
    private void CheckMonsterAndSkill()
    {
        // The listeners must exist before the fight starts. Both flags keep their value through
        // "or": once a hit by row 900 has set hasBeenHit, a later hit by another monster can't
        // clear it. The test for attacker covers one that is no longer in the list.
        HeroControl.RunScript($$"""
            function findEntity(kind, row)
                for _, entity in pairs(require("entities").all) do
                    if entity.kind == kind and entity.row == row then return entity end
                end
            end
            local data = require("data")
            data.listen(data.HERO, function(record) hasUsedSkill = hasUsedSkill or record.skill == {{WHIRL}} end)
            local entities, events = require("entities"), require("events")
            events.listen(events.DAMAGE, function(attackerId, id)
                local attacker = entities.all[attackerId]
                hasBeenHit = hasBeenHit or id == entities.heroId and attacker and attacker.row == {{HARE}}
            end)
            """);
        Until(() => HeroControl.CheckScript($"findEntity({EntityType.Monster}, {HARE})"), "the hare");
        Assert.True(HeroControl.CheckScript($"findEntity({EntityType.Monster}, {HARE}).name == 'Hare'"));

        HeroControl.RunScript($"require('play.task').approach(findEntity({EntityType.Monster}, {HARE}))");
        Press(Key.D4);
        Until(() => HeroControl.CheckScript("hasUsedSkill"), "the skill");

        Press(Key.D1);
        Until(() => HeroControl.CheckScript("hasBeenHit"), "a hit of the hare");
    }

    private void CheckImageEffect()
    {
        Press(Key.P);
        // This shows only that an effect is attached to the camera; its colours are checked in
        // RecipeImageEffect.
        Until(() => Camera.Main!.SceneObject.GetComponents<Effect.ImageEffect>().Any(), "the effect");
    }

    /// <summary>The hero walks through the new gate, and to the middle of the terrace behind it.</summary>
    private void CheckPlace()
    {
        // If no open gate leads to the new place, the script does nothing, and the wait below
        // fails.
        HeroControl.RunScript($"""
            for _, gate in ipairs(require("play.gates").getOpen()) do
                if gate.destination.sceneId == {HEIGHTS} then require("play.task").walkTo(gate.x, gate.y, gate.z) end
            end
            """);
        WaitForPlace(HEIGHTS);
        WaitForHero();
        Until(() => HeroControl.CheckScript($"findEntity({EntityType.Monster}, {MOSSRAM})"), "the ram");

        HeroControl.RunScript("require('play.task').walkTo(0, 0, 0)");
        Until(() => HintText == "The wind greets everyone who comes up here.", "the greeting");
    }

    /// <summary>The hero beats the ram, and puts on what it leaves behind. The window with the heroes shows it, too.</summary>
    private void CheckClothes()
    {
        // The damage equals the ram's whole health, so one blow on the server is enough. First()
        // needs both a monster and the hero in this place.
        ChangeServerWorld(world =>
        {
            Place place = world.FindOrCreatePlace(HEIGHTS)!;
            Monster ram = place.Entities.OfType<Monster>().First();
            ram.TakeDamage(place.Entities.OfType<Hero>().First(), ram.Health);
        });
        // The hare and the armour share the number 900, so only the kind tells them apart in
        // findEntity.
        Until(() => HeroControl.CheckScript($"findEntity({EntityType.Drop}, {ARMOUR})"), "the armour on the ground");
        HeroControl.RunScript($"require('play.task').approach(findEntity({EntityType.Drop}, {ARMOUR}))");
        // A list that is still null compares as not true, so the wait goes on.
        Until(() => HeroControl.Data.coreData.magicalList?.Contains(ARMOUR) == true, "the new armour");

        HeroControl.RunScript("require('session').returnToLogin()");
        WaitForScene(GlobalConstant.SCENE_LOGIN);
        LogIn();
        WaitForScene(GlobalConstant.SCENE_LEVEL_CREATE);
        Until(() => SceneObject.Find("stage/dancer_wardrobe/body_squire").OrNull()?.ActiveInHierarchy == true, "the armour on the stage");
    }
}
