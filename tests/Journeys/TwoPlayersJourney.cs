using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;
using Kestrun.Tests.Net;
using Kestrun.UI;

namespace Kestrun.Journeys;

/// <summary>The player meets another player, Anna, whose requests the test sends itself.</summary>
public sealed class TwoPlayersJourney : GameJourney
{
    private static SceneManager Scene => GlobalContext.sceneManager;

    [Fact]
    public void Two_players_can_chat_and_ride_together_and_see_each_other_walk_and_attack()
    {
        StartGame();
        LogInAndEnter();
        HeroEntity? hero = null;
        Until(() =>
        {
            hero = Scene.GetObjectById<HeroEntity>(Scene.GetHeroID());
            return hero is not null;
        }, "the hero");
        using Bot anna = AddPlayer("Anna", CurrentPlace);
        PlayerEntity? annasEntity = null;
        Until(() =>
        {
            annasEntity = Scene.GetObjectById<PlayerEntity>(anna.EntityId);
            return annasEntity is { isActive: true };
        }, "Anna");

        Chat(anna, hero!);
        Vector3 position = Walk(anna, annasEntity!);
        ClickAnna(annasEntity!);
        Attack(anna, annasEntity!, position);
        RideTogether(anna, hero!, position);
    }

    /// <summary>Anna writes a message. The player answers it only to her, by a click and by a tap on her name.</summary>
    private void Chat(Bot anna, HeroEntity hero)
    {
        anna.Request("say", ("text", "Hello!"));
        KxLinkText messages = SceneObject.Find("Windows/valley/messages/lines")!.GetComponent<KxLinkText>()!;
        Until(() => messages.Value.EndsWith("</a>: Hello!"), "Anna's message");

        // The text that the player has begun stays in the input field.
        Press(Key.Enter);
        Input.Simulate.Type("Hello, ");
        Step(2);
        Click(FindLastLink(messages));
        Input.Simulate.Type("Anna!");
        Step();
        Press(Key.Enter);
        Until(() => messages.Value.EndsWith("</a>: Hello, Anna!"), "the first answer");
        Assert.Contains("\nTo <a", messages.Value);

        // The first touch shows the touch controls, for which the messages move.
        Tap(Camera.Main!.WorldToScreen(hero.position).AsVector2());
        Press(Key.Enter);
        Input.Simulate.Type("And ");
        Step(2);
        Tap(FindLastLink(messages));
        Input.Simulate.Type("you?");
        Step();
        Press(Key.Enter);
        Until(() => messages.Value.EndsWith("</a>: And you?"), "the second answer");
    }

    /// <summary>Returns the position on the screen of the last link, which has another colour than the text.</summary>
    private static Vector2 FindLastLink(KxLinkText text)
    {
        UIVertex corner = text.Generator.Vertices.Last(vertex => vertex.Color != (Color32)text.Color);
        // From the lower right corner of the last letter into the letter.
        return text.Transform.TransformPoint(corner.Position + new Vector3(-2, 2, 0)).AsVector2();
    }

    /// <summary>Anna walks two metres, and turns on the spot, as players do for a talk.</summary>
    /// <returns>Anna's position after that.</returns>
    private Vector3 Walk(Bot anna, PlayerEntity annasEntity)
    {
        Vector3 start = annasEntity.position, target = start + new Vector3(0, 0, -2);
        anna.Move(start, target);
        Until(() => annasEntity.IsStateOn(State.RUN), "Anna's walk");
        anna.Move(target, target);
        Until(() => IsStandingAtTarget(), "Anna's arrival");

        SpObject position = ProtoHelper.Vector3ToSpObj(target);
        anna.Request("move", ("curpos", position), ("tarpos", position), ("skilling", 0),
            ("forward", ProtoHelper.Vector3ToSpObj(Vector3.UnitX)));
        Until(() => IsStandingAtTarget() && annasEntity.forward.X > 0.7f, "Anna's turn");
        return target;

        bool IsStandingAtTarget() => annasEntity.IsStateOn(State.STAND) && Vector3.Distance(annasEntity.position, target) < 0.5f;
    }

    /// <summary>
    /// Clicks Anna's body. As the hero can't do anything with her at the moment, the click selects her, but the hero goes to what lies
    /// behind her. A click on her name leads to her.
    /// </summary>
    private void ClickAnna(PlayerEntity annasEntity)
    {
        HeroControl.RunScript("""
            local task = require("play.task")
            restore = { approach = task.approach, walkTo = task.walkTo }
            task.approach = function(entity) clicked = entity.name end
            task.walkTo = function() clicked = "a position" end
            """);
        Click(Camera.Main!.WorldToScreen(annasEntity.position + 0.8f * Vector3.UnitY).AsVector2());
        Step(2);
        HeroControl.RunScript("""
            assert(clicked and clicked ~= "Anna", clicked)
            assert(require("play.target").get().name == "Anna")
            -- A monster near the click would be the target instead of the name.
            local target = require("play.target")
            local anna, findClicked = target.get(), target.findClicked
            target.findClicked = function() end
            require("play.controls").click({ named = anna, entities = {}, x = anna.x, y = anna.y, z = anna.z })
            target.findClicked = findClicked
            assert(clicked == "Anna", clicked)
            for name, operation in pairs(restore) do require("play.task")[name] = operation end
            """);
    }

    private void Attack(Bot anna, PlayerEntity annasEntity, Vector3 position)
    {
        anna.Request("skill", ("skill", LUNGE), ("pos", ProtoHelper.Vector3ToSpObj(position)),
            ("forward", ProtoHelper.Vector3ToSpObj(Vector3.UnitZ)), ("time", 7), ("tars", ProtoHelper.GetObj()), ("step", 1),
            ("bullet", 0), ("eids", ProtoHelper.GetObj()));
        Until(() => annasEntity.IsStateOn(State.SKILL), "Anna's attack");
    }

    /// <summary>The hero borrows a horse from the trader Odo, and Anna sits down behind it. The ride ends when the hero gets off.</summary>
    private void RideTogether(Bot anna, HeroEntity hero, Vector3 annasPosition)
    {
        HeroControl.RunScript("""
            local entities = require("entities")
            for _, entity in pairs(entities.all) do
                if entity.kind == entities.NPC then require("play.task").approach(entity) end
            end
            """);
        Until(() => SceneObject.Find("Windows/talk") != null, "the talk");
        HeroControl.RunScript("require('server').request('lendHorse', { eid = require('play.target').get().id })");
        Until(() => Scene.GetHeroData()!.outlook.rideModelId > 0, "the horse");
        HeroControl.RunScript("require('play.riding').toggle()");
        Vector3 odo = FindNearby<NpcData>().Single().coreData.position;
        Until(() => hero.IsStateOn(State.STAND) && Vector3.Distance(hero.position, odo) > 2.1f, "room for the horse beside Odo");

        Until(() =>
        {
            const float STEP = 0.12f;
            bool isSeated = anna.GetResultCode("sitBehind", ("eid", hero.id)) == 0;
            if (isSeated)
                return true;
            // The hero is still too far away. Anna follows it at walking speed.
            annasPosition += Vectors.NormalizeOrZero(hero.position - annasPosition) * STEP;
            anna.Move(annasPosition, annasPosition);
            return false;
        }, "a seat for Anna");
        Until(() => CommonHelper.FindChild(hero.transform, "multi_mount_1").OrNull()
            ?.SceneObject.GetInChildren<SkinnedMeshRenderer>() != null, "Anna's figure on the horse");
        var annasData = (PlayerData)Scene.GetEntityData(anna.EntityId)!;
        Assert.False(annasData.IsVisibleFlag());

        HeroControl.RunScript("require('play.riding').toggle()");
        Until(() => annasData.IsVisibleFlag() && !Scene.GetHeroData()!.isRide, "both on their feet");
    }
}
