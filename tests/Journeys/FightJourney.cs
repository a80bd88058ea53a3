using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;
using Kestrun.Server;
using Lua;

namespace Kestrun.Journeys;

/// <summary>What the player sees of a monster that the server controls, and what scripts exchange with the server.</summary>
public sealed class FightJourney : GameJourney
{
    private const int MOSSRAM = 21;
    /// <summary>The health of a mossram for a hero of level 1, by the formula in the table "monster".</summary>
    private const long MOSSRAM_HEALTH = 360;

    private static SceneManager Scene => GlobalContext.sceneManager;
    private static HeroData Hero => Scene.GetHeroData()!;

    protected override string StateDescription
    {
        get
        {
            if (!IsShown("valley"))
                return base.StateDescription;
            IEnumerable<MonsterData> rams = FindNearby<MonsterData>().Where(monster => monster.coreData.configID == MOSSRAM);
            return base.StateDescription + string.Concat(rams.Select(ram => $"; a ram: {Describe(ram)}"));
        }
    }

    [Fact]
    public void The_player_sees_and_hears_a_whole_fight_with_a_ram()
    {
        StartGame();
        LogInAndEnter();
        HeroEntity? hero = null;
        MonsterEntity? ram = null;
        Until(() =>
        {
            hero = Scene.GetObjectById<HeroEntity>(Hero.id);
            if (hero is not null)
                ram = FindNearestRam();
            return ram is not null;
        }, "a ram");
        var ramData = (FightData)Scene.GetEntityData(ram!.id)!;
        Assert.Equal(MOSSRAM_HEALTH, ramData.coreProp.GetLongProp(PropDefine.hpMax));
        var hitEntities = new List<long>();
        Scene.AddEvent(MgrEvent.OnRoleDamage, args => hitEntities.Add((long)args[1]!));
        var sounds = new HashSet<string>();
        CheckCameraFindsTarget(ram, hero!);

        // The ram bleats when it is hit, but not while it walks or attacks. So let it stand until then.
        float speed = SetSpeed(ramData.id, 0);
        Until(() => ram.IsStateOn(State.STAND), "the ram to stand still");
        Until(() =>
        {
            Attack(hero!, ramData);
            RecordSounds();
            return hitEntities.Contains(ramData.id) && sounds.Contains("bleat");
        }, "the first hit");

        SetSpeed(ramData.id, speed);
        Until(() =>
        {
            RecordSounds();
            return Hero.coreProp.GetLongProp(PropDefine.hp) < Hero.coreProp.GetLongProp(PropDefine.hpMax);
        }, "the ram's hit");
        Until(() =>
        {
            Attack(hero!, ramData);
            RecordSounds();
            return ramData.isDead;
        }, "the end of the fight");

        Assert.Contains(Hero.id, hitEntities);
        Assert.Superset(new HashSet<string> { "snort", "bleat", "hit" }, sounds);
        Until(() => ram.IsStateOn(State.DIE), "the ram's fall");
        Until(() => Scene.GetEntityData(ramData.id) == null, "the removal of the ram");

        void RecordSounds()
        {
            foreach (AudioSource source in ram.transform!.SceneObject.GetComponents<AudioSource>())
                sounds.Add(Path.GetFileNameWithoutExtension(source.Clip.OrNull()?.Name ?? ""));
        }
    }

    /// <summary>Changes a monster's speed on the server, and returns the previous one.</summary>
    private float SetSpeed(long monsterId, float speed)
    {
        float previous = 0;
        ChangeServerWorld(world =>
        {
            PropData props = ((Fighter)world.StartPlace.Find(monsterId)!).Data.coreProp;
            previous = props.GetFloatProp(PropDefine.speed, false);
            props.SetProp(PropDefine.speed, speed);
        });
        return previous;
    }

    /// <summary>Turns the camera away from a monster, and checks that it turns back by itself when the hero attacks.</summary>
    private void CheckCameraFindsTarget(MonsterEntity ram, HeroEntity hero)
    {
        const int HALF_TURN_PIXELS = 720;
        Until(() => SceneObject.Find("Windows/valley") != null, "the window");
        HeroControl.RunScript($"""require("play.camera").turn({HALF_TURN_PIXELS}, 0)""");
        Step(60);
        Vector3 toRam = Vector3.Normalize(ram.position - hero.position);
        Assert.True(Vector3.Dot(Camera.Main!.Transform.Forward, toRam) < 0);

        HeroControl.RunScript($"""require("play.task").approach(require("entities").all[{ram.id}])""");
        Until(() => Camera.Main!.WorldToViewport(ram.position) is { X: > 0 and < 1, Y: > 0 and < 1, Z: > 0 }, "the ram in the picture");
        HeroControl.RunScript("""require("play.task").stop()""");
    }

    [Fact]
    public void Scripts_receive_the_result_code_of_a_refused_request()
    {
        StartGame();
        LogInAndEnter();
        // A hero that isn't defeated can't get up.
        HeroControl.RunScript($$"""
            require("server").request("getUp", nil, function(reply)
                assert(reply.retcode == {{Refusal.NOT_NOW}})
                isAnswered = true
            end)
            """);
        Until(() => GetGlobal("isAnswered") is true, "the answer");
    }

    [Fact]
    public void The_player_who_writes_a_chat_message_also_receives_it_from_the_server()
    {
        StartGame();
        LogInAndEnter();
        Until(() => SceneObject.Find("Windows/valley") != null, "the window");
        HeroControl.RunScript("""
            require("server").listen("Said", function(event) received = event.text end)
            require("play.chat").say("Hello <b>you</b>!")
            """);
        Until(() => GetGlobal("received") is "Hello <b>you</b>!", "the server's event");
        // The brackets are replaced, so that players can't format their messages.
        Until(() => MessageText.EndsWith(" Hello ‹b>you‹/b>!"), "the message in the window");
    }

    /// <summary>Returns the value of a global variable of the scripts.</summary>
    private static object? GetGlobal(string name)
    {
        using LuaTable globals = GlobalContext.luaManager.Machine!.GetGlobals();
        return globals[name];
    }

    private static MonsterEntity? FindNearestRam() => FindNearby<MonsterData>()
        .Where(monster => monster.coreData.configID == MOSSRAM)
        .Select(monster => Scene.GetObjectById<MonsterEntity>(monster.id))
        .MinBy(monster => Vector3.Distance(monster!.position, Hero.coreData.position));
}
