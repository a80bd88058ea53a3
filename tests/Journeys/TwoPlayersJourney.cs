using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;
using Kestrun.Tests.Net;
using Kestrun.UI;

namespace Kestrun.Journeys;

/// <summary>Two players in one valley: the game, and somebody who only speaks with the server.</summary>
public sealed class TwoPlayersJourney : GameJourney
{
    private static SceneManager Scene => GlobalContext.sceneManager;

    [Fact]
    public void Two_players_see_each_other_walk_and_fight_and_ride_one_horse()
    {
        StartGame();
        LogInAndEnter();
        HeroEntity? hero = null;
        Until(() => (hero = Scene.GetObjectById<HeroEntity>(Scene.GetHeroID())) is not null, "the hero");
        using Bot anna = AddPlayer("Anna", CurrentPlace);
        PlayerEntity? other = null;
        Until(() => (other = Scene.GetObjectById<PlayerEntity>(anna.EntityId)) is { isActive: true }, "Anna");
        var data = (PlayerData)Scene.GetEntityData(anna.EntityId)!;

        // She greets him, and he answers her alone by a click or a finger's tap on her name. What he has begun to write stays.
        anna.Request("say", ("text", "Hello!"));
        KxLinkText messages = SceneObject.Find("Windows/valley/messages/lines")!.GetComponent<KxLinkText>()!;
        Until(() => messages.Value.EndsWith("</a>: Hello!"), "her words");
        Press(Key.Enter);
        Input.Simulate.Type("Hello, ");
        Step(2);
        UIVertex letter = messages.Generator.Vertices.Last(corner => corner.Color != (Color32)messages.Color);
        Click(messages.Transform.TransformPoint(letter.Position + new Vector3(-2, 2, 0)).AsVector2());
        Input.Simulate.Type("Anna!");
        Step();
        Press(Key.Enter);
        Until(() => messages.Value.EndsWith("</a>: Hello, Anna!"), "his answer");
        Assert.Contains("\nTo <a", messages.Value);
        // Messages make room for the stick that comes with the first touch.
        Tap(Camera.Main!.WorldToScreen(hero!.position).AsVector2());
        Press(Key.Enter);
        Input.Simulate.Type("And ");
        Step(2);
        letter = messages.Generator.Vertices.Last(corner => corner.Color != (Color32)messages.Color);
        Tap(messages.Transform.TransformPoint(letter.Position + new Vector3(-2, 2, 0)).AsVector2());
        Input.Simulate.Type("you?");
        Step();
        Press(Key.Enter);
        Until(() => messages.Value.EndsWith("</a>: And you?"), "his second answer");

        Vector3 start = other!.position, next = start + new Vector3(0, 0, -2);
        anna.Move(start, next);
        Until(() => other.IsStateOn(State.RUN), "her first step");
        anna.Move(next, next);
        Until(() => other.IsStateOn(State.STAND) && Vector3.Distance(other.position, next) < 0.5f, "her last step");
        // She turns on the spot, as who speaks with somebody does.
        SpObject here = ProtoHelper.Vector3ToSpObj(next);
        anna.Request("move", ("curpos", here), ("tarpos", here), ("skilling", 0), ("forward", ProtoHelper.Vector3ToSpObj(Vector3.UnitX)));
        Until(() => other.IsStateOn(State.STAND) && other.forward.X > 0.7f && Vector3.Distance(other.position, next) < 0.5f, "her turn");
        // There is nothing to be done with her yet: a click on her is meant for what lies behind her.
        Run("""
            local task = require("play.task")
            restore = { approach = task.approach, walkTo = task.walkTo }
            task.approach = function(entity) meant = entity.name end
            task.walkTo = function() meant = "a place" end
            """);
        Click(Camera.Main!.WorldToScreen(other.position + 0.8f * Vector3.UnitY).AsVector2());
        Step(2);
        Run("""
            assert(meant and meant ~= "Anna", meant)
            assert(require("play.target").get().name == "Anna")
            -- Her name leads to her, where no ram is near it.
            local target = require("play.target")
            local anna, at = target.get(), target.findClicked
            target.findClicked = function() end
            require("play.controls").click({ named = anna, entities = {}, x = anna.x, y = anna.y, z = anna.z })
            target.findClicked = at
            assert(meant == "Anna", meant)
            for name, operation in pairs(restore) do require("play.task")[name] = operation end
            """);
        anna.Request("skill", ("skill", LUNGE), ("pos", here), ("forward", ProtoHelper.Vector3ToSpObj(Vector3.UnitZ)),
            ("time", 7), ("tars", ProtoHelper.GetObj()), ("step", 1), ("bullet", 0), ("eids", ProtoHelper.GetObj()));
        Until(() => other.IsStateOn(State.SKILL), "her lunge");

        // The hero asks Odo for his horse, and Anna sits up behind him.
        Run("""
            local entities = require("entities")
            for _, entity in pairs(entities.all) do
                if entity.kind == entities.NPC then require("play.task").approach(entity) end
            end
            """);
        Until(() => SceneObject.Find("Windows/talk") != null, "the talk");
        Run("require('server').request('lendHorse', { eid = require('play.target').get().id })");
        Until(() => Scene.GetHeroData()!.outlook.rideModelId > 0, "the horse");
        Run("require('play.riding').toggle()");
        Vector3 odo = FindNearby<NpcData>().Single().coreData.position;
        Until(() => hero!.IsStateOn(State.STAND) && Vector3.Distance(hero.position, odo) > 2.1f, "room for the horse beside Odo");
        Until(() =>
        {
            if (anna.GetResultCode("sitBehind", ("eid", hero!.id)) == 0)
                return true;
            // She goes after him, no faster than she can.
            next += Vectors.NormalizeOrZero(hero.position - next) * 0.12f;
            anna.Move(next, next);
            return false;
        }, "a seat for Anna");
        bool HasHorse() => CommonHelper.FindChild(hero!.transform, "multi_mount_1").OrNull()
            ?.SceneObject.GetInChildren<SkinnedMeshRenderer>() != null;
        Until(HasHorse, "her on the horse");
        Assert.False(data.IsVisibleFlag());

        // It ends when he gets off.
        Run("require('play.riding').toggle()");
        Until(() => data.IsVisibleFlag() && !Scene.GetHeroData()!.isRide, "both on their feet");
    }

    private static void Run(string script) => HeroControl.RunScript(script);
}
