using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;
using Kestrun.Server;
using Lua;

namespace Kestrun.Journeys;

/// <summary>The beasts of the server's valley, as the player's client meets them.</summary>
public sealed class FightJourney : GameJourney
{
    private const int MOSSRAM = 21;

    private static SceneManager Scene => GlobalContext.sceneManager;
    private static HeroData Hero => Scene.GetHeroData()!;

    protected override string StateDescription => base.StateDescription + (IsShown("valley") ? string.Concat(FindNearby<MonsterData>()
        .Where(beast => beast.coreData.configID == MOSSRAM).Select(beast => $"; a ram: {Describe(beast)}")) : "");

    [Fact]
    public void A_ram_strikes_back_and_falls_and_the_hero_sees_all_of_it()
    {
        StartGame();
        LogInAndEnter();
        HeroEntity? hero = null;
        MonsterEntity? ram = null;
        Until(() => (hero = Scene.GetObjectById<HeroEntity>(Hero.id)) is not null && (ram = FindNearest()) is not null, "a ram");
        var beast = (FightData)Scene.GetEntityData(ram!.id)!;
        Assert.Equal(360, beast.coreProp.GetLongProp(PropDefine.hpMax));
        var numbers = new List<long>();
        Scene.AddEvent(MgrEvent.OnRoleDamage, args => numbers.Add((long)args[1]!));
        var sounds = new HashSet<string>();
        TurnAwayFrom(ram, hero!);

        // It stands in peace, and cries. On its way and in the midst of its own blows it may not.
        float speed = SetSpeed(beast.id, 0);
        Until(() => ram.IsStateOn(State.STAND), "its rest");
        Until(() =>
        {
            Attack(hero!, beast);
            Listen();
            return numbers.Contains(beast.id) && sounds.Contains("bleat");
        }, "the first blow");
        SetSpeed(beast.id, speed);
        Until(() =>
        {
            Listen();
            return Hero.coreProp.GetLongProp(PropDefine.hp) < Hero.coreProp.GetLongProp(PropDefine.hpMax);
        }, "its own blow");
        Until(() =>
        {
            Attack(hero!, beast);
            Listen();
            return beast.isDead;
        }, "its end");
        Assert.Contains(Hero.id, numbers);
        Assert.Superset(new HashSet<string> { "snort", "bleat", "hit" }, sounds);
        Until(() => ram.IsStateOn(State.DIE), "its fall");
        Until(() => Scene.GetEntityData(beast.id) == null, "its going");

        void Listen()
        {
            foreach (AudioSource source in ram.transform!.SceneObject.GetComponents<AudioSource>())
                sounds.Add(Path.GetFileNameWithoutExtension(source.Clip.OrNull()?.Name ?? ""));
        }
    }

    /// <returns>What it was before.</returns>
    private float SetSpeed(long beast, float speed)
    {
        float before = 0;
        ChangeServerWorld(world =>
        {
            PropData props = ((Fighter)world.StartPlace.Find(beast)!).Data.coreProp;
            before = props.GetFloatProp(PropDefine.speed, false);
            props.SetProp(PropDefine.speed, speed);
        });
        return before;
    }

    /// <summary>The camera finds whom the hero strikes at, when the player doesn't turn it himself.</summary>
    private void TurnAwayFrom(MonsterEntity ram, HeroEntity hero)
    {
        float Ahead() => Vector3.Dot(Camera.Main!.Transform.Forward, Vector3.Normalize(ram.position - hero.position));
        Until(() => SceneObject.Find("Windows/valley") != null, "the window");
        HeroControl.RunScript("""require("play.camera").turn(720, 0)""");
        Step(60);
        Assert.True(Ahead() < 0);
        HeroControl.RunScript($"""require("play.task").approach(require("entities").all[{ram.id}])""");
        Until(() => Camera.Main!.WorldToViewport(ram.position) is { X: > 0 and < 1, Y: > 0 and < 1, Z: > 0 }, "the ram in the picture");
        HeroControl.RunScript("""require("play.task").stop()""");
    }

    [Fact]
    public void Scripts_ask_the_server_and_hear_what_it_refuses()
    {
        StartGame();
        LogInAndEnter();
        HeroControl.RunScript("""
            require("server").request("getUp", nil, function(reply) assert(reply.retcode == 306) answered = true end)
            """);
        Until(() => Global("answered") is true, "the answer");
    }

    [Fact]
    public void The_server_hears_what_the_player_says()
    {
        StartGame();
        LogInAndEnter();
        Until(() => SceneObject.Find("Windows/valley") != null, "the window");
        HeroControl.RunScript("""
            require("server").listen("Said", function(said) heard = said.text end)
            require("play.chat").say("Hello <b>you</b>!")
            """);
        // It comes back to him as to all others.
        Until(() => Global("heard") is "Hello <b>you</b>!", "the server's word");
        Until(() => MessageText.EndsWith(" Hello ‹b>you‹/b>!"), "his words");
    }

    private static object? Global(string name)
    {
        using LuaTable globals = GlobalContext.luaManager.Machine!.GetGlobals();
        return globals[name];
    }

    private static MonsterEntity? FindNearest() => FindNearby<MonsterData>()
        .Where(beast => beast.coreData.configID == MOSSRAM)
        .Select(beast => Scene.GetObjectById<MonsterEntity>(beast.id))
        .MinBy(beast => Vector3.Distance(beast!.position, Hero.coreData.position));
}
