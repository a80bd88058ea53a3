using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Server;

namespace Kestrun.Journeys;

/// <summary>
/// What friends do, mostly by keys. Each deed is a row of steps, after which he goes on like that for so many frames.
/// </summary>
internal sealed class PlayerActions
{
    private const int PONY = 4, HOOD = 1;
    private const int TAILWIND = 101, WEIGHT = 102, RAM = 103, MIST = 104, STUNNED = 201, FROZEN = 202;
    private const int VALLEY = 1001, HOLLOW = 5001;
    private const int SECOND = 30;
    private static readonly BeHitFlyParams mThrow = new() { dis = -4, duration = 0.5f };

    private readonly MultiplayerGame mFriends;

    public PlayerActions(MultiplayerGame friends)
    {
        mFriends = friends;
        Basic = new()
        {
            ["walks"] = friend => Hold(friend, 30, Key.W),
            ["takes half a step"] = friend => Hold(friend, 2, Key.W),
            ["steps back"] = friend => One(Hold(friend, 20, Key.W), Hold(friend, 5, Key.S)),
            ["turns about"] = friend => One(Hold(friend, 20, Key.W), Hold(friend, 20, Key.S)),
            ["wanders"] = friend => One(Hold(friend, 10, Key.W), Hold(friend, 10, Key.A), Hold(friend, 12, Key.D), Hold(friend, 3, Key.S)),
            ["walks to a place"] = friend => RunScript(friend, "require('play.hero').walkTo(-4, 0, 2)", 60),
            ["rolls"] = friend => Press(friend, Key.Space, 20),
            ["rolls on his way"] = friend => One(Hold(friend, 15, Key.A), Press(friend, Key.Space, 20)),
            ["strikes"] = friend => Press(friend, Key.D1, 50),
            ["uses his second skill"] = friend => RunScript(friend, "require('play.hero').useSkill(2)", 70),
            ["uses his third skill"] = friend => RunScript(friend, "require('play.hero').useSkill(3)", 90),
            ["uses his fourth skill"] = friend => RunScript(friend, "require('play.hero').useSkill(4)", 90),
            ["speaks with Odo"] = friend => SpeakWithOdo(friend),
            ["speaks with Odo on horseback"] = friend => One(Mount(friend), SpeakWithOdo(friend)),
            ["waves"] = friend => Press(friend, Key.D5, 30),
            ["dances and walks on"] = friend => One(Press(friend, Key.D6, 40), Hold(friend, 15, Key.W)),
            ["sits down"] = friend => Press(friend, Key.D7, 30),
            ["sits and walks on"] = friend => One(Press(friend, Key.D7, 40), Hold(friend, 25, Key.W)),
            ["rides"] = friend => One(Mount(friend), Hold(friend, 30, Key.W)),
            ["rides and gets off"] = friend => One(Mount(friend), Hold(friend, 30, Key.W), Press(friend, Key.R, 20)),
            ["sits and mounts"] = friend => One(Press(friend, Key.D7, 30), Mount(friend)),
            ["dances and rides off"] = friend => One(Press(friend, Key.D6, 30), Mount(friend), Hold(friend, 20, Key.W)),
            ["hides and shows himself"] = friend => One(
                Hide(friend),
                AddBuff(friend, TAILWIND, 30)),
            ["becomes a ram"] = friend => AddBuff(friend, RAM, 30),
            ["is himself again"] = friend => One(
                AddBuff(friend, RAM, 30),
                AddBuff(friend, RAM, 30, isTaken: true)),
            ["puts on a hood"] = friend => Wear(friend, HOOD, 30),
            ["is thrown"] = friend => Throw(friend, 90),
            ["is thrown again"] = friend => One(
                Throw(friend, 12),
                Throw(friend, 90)),
            ["is thrown where he lies"] = friend => One(
                Throw(friend, 30),
                Throw(friend, 90)),
            ["rises"] = friend => Rise(friend, 30),
            ["falls and gets up"] = friend => One(
                Fall(friend, 120),
                GetUp(friend, 60)),
        };
        Attacks = new()
        {
            ["strikes a ram"] = friend => One([.. Enumerable.Repeat(Press(friend, Key.D1, 4), 8), [2 * SECOND]]),
            ["strikes a ram with the weight of a stone"] = friend => One(AddBuff(friend, WEIGHT, 10), Press(friend, Key.D1, 2 * SECOND)),
            ["strikes a ram by his second skill"] = friend => Press(friend, Key.D2, 90),
            ["strikes a ram by his third skill"] = friend => Press(friend, Key.D3, 90),
            ["strikes a ram by his fourth skill"] = friend => Press(friend, Key.D4, 120),
        };
        Interruptions = new()
        {
            ["loses his connection"] = LoseConnection,
            ["gets no frames for a while"] = Sleep,
            ["falls"] = friend => AffectHero(friend, hero => hero.TakeDamage(hero, hero.MaxLife), 20),
            ["is stunned"] = friend => AffectHero(friend, hero => hero.Buffs.Add(STUNNED, hero), 20),
            ["is frozen"] = friend => AffectHero(friend, hero => hero.Buffs.Add(FROZEN, hero), 20),
            ["is thrown"] = friend => AffectHero(friend, hero => hero.Throw(mThrow), 10),
            ["becomes a ram"] = friend => AffectHero(friend, hero => hero.Buffs.Add(RAM, hero), 10),
            ["rises"] = friend => AffectHero(friend, hero => hero.AddExperience(10), 3),
            ["goes elsewhere"] = friend => One(ChangePlace(friend, HOLLOW), ChangePlace(friend, VALLEY)),
            ["flies by a kite"] = friend => GoToNearest(friend, "DOODAD", 120),
            ["picks a flower"] = friend => One(AffectHero(friend, hero => hero.TakeDamage(hero, 10), 3), GoToNearest(friend, "PLANT", 90)),
            ["looks at the menu"] = friend => One(Press(friend, Key.Escape, 10), Press(friend, Key.Escape, 10)),
            ["writes"] = friend => One(Press(friend, Key.Enter, 10), Press(friend, Key.Enter, 10)),
        };
    }

    /// <summary>What comes in between, whatever he is about.</summary>
    public Dictionary<string, Func<GameClient, IEnumerable<int>>> Interruptions { get; }

    /// <summary>What one can do to a beast that stands before him.</summary>
    public Dictionary<string, Func<GameClient, IEnumerable<int>>> Attacks { get; }

    /// <summary>What one can do by himself.</summary>
    public Dictionary<string, Func<GameClient, IEnumerable<int>>> Basic { get; }

    /// <summary>Until it is done; time passes for everybody.</summary>
    public void Run(IEnumerable<int> deed)
    {
        foreach (int frames in deed)
            mFriends.Step(frames);
    }

    /// <summary>He stands on his own feet, in his own shape, and nobody disturbs him.</summary>
    public IEnumerable<int> Recover(GameClient friend)
    {
        // Nor goes on to where he was about to do something: that may be far.
        friend.RunScript("""
            require("play.task").stop()
            require("play.actions").cancel()
            require("play.hero").stop()
            """);
        Hero hero = mFriends.GetServerHero(friend);
        while (!hero.CanBeHit)
        {
            mFriends.ChangeServerWorld(_ => hero.Defeat.TryGetUp());
            yield return 10;
        }
        mFriends.ChangeServerWorld(_ =>
        {
            hero.Buffs.RemoveAll();
            hero.RestoreLife(1);
        });
        yield return 10;
        if (friend.GetEntityState(friend.HeroId).Traits["seat"] != "")
            foreach (int frames in Press(friend, Key.R, 20))
                yield return frames;
        yield return 20;
    }

    /// <summary>Several at once, until the last one is done.</summary>
    public void RunTogether(IEnumerable<IEnumerable<int>> deeds)
    {
        (IEnumerator<int> Steps, int Left)[] all = [.. deeds.Select(deed => (deed.GetEnumerator(), 0))];
        for (bool isGoing = true; isGoing; mFriends.Step())
        {
            isGoing = false;
            for (int i = 0; i < all.Length; i++)
            {
                while (all[i].Left == 0 && all[i].Steps.MoveNext())
                    all[i].Left = all[i].Steps.Current;
                isGoing |= all[i].Left > 0;
                all[i].Left = Math.Max(0, all[i].Left - 1);
            }
        }
    }

    /// <summary>After so many frames of a deed something else happens, and then he goes on with it.</summary>
    public static IEnumerable<int> Interrupt(IEnumerable<int> deed, int after, IEnumerable<int> trouble)
    {
        foreach (int frames in deed)
        {
            if (after < 0 || frames < after)
            {
                yield return frames;
                after -= frames;
                continue;
            }
            yield return after;
            foreach (int more in trouble)
                yield return more;
            yield return frames - after;
            after = -1;
        }
    }

    /// <summary>And takes it up again.</summary>
    private static IEnumerable<int> LoseConnection(GameClient friend)
    {
        friend.DropConnection();
        while (!friend.IsQuestionOpen)
            yield return 1;
        yield return 10;
        friend.IsReconnecting = true;
        foreach (int frames in Press(friend, Key.Enter, 3))
            yield return frames;
        while (!friend.IsInGame)
            yield return 1;
        friend.IsReconnecting = false;
        yield return 10;
    }

    private static IEnumerable<int> Sleep(GameClient friend)
    {
        const int LONG = 8;
        friend.IsPaused = true;
        yield return LONG * SECOND;
        friend.IsPaused = false;
        friend.StepAfterPause(LONG);
        yield return 10;
    }

    /// <summary>The nearest of a kind.</summary>
    public IEnumerable<int> GoToNearest(GameClient friend, string kind, int frames) => RunScript(friend, $"""
        local entities, found = require("entities"), nil
        local own = entities.getHero()
        for _, entity in pairs(entities.all) do
            local isMeant = own and entity.kind == entities.{kind}
            if isMeant and (not found or entities.getDistance(own, entity) < entities.getDistance(own, found)) then found = entity end
        end
        if found then require("play.task").approach(found) end
        """, frames);

    /// <summary>Up behind somebody who rides.</summary>
    public IEnumerable<int> SitBehind(GameClient guest, GameClient rider) =>
        RunScript(guest, $"require('play.riding').sitBehind({{ id = {rider.HeroId} }})", 30);

    public IEnumerable<int> GetOff(GameClient friend) => Press(friend, Key.R, 30);

    /// <summary>To all; the server may not have answered yet.</summary>
    public IEnumerable<int> WriteMessage(GameClient friend, string text) => One(
        Press(friend, Key.Enter, 1),
        RunScript(friend, $"Engine.SceneObject.Find('Windows/valley/say'):GetComponent(Engine.InputField).Value = '{text}'", 1),
        Hold(friend, 1, Key.Enter));

    public IEnumerable<int> ChangePlace(GameClient friend, int place)
    {
        friend.RunScript($"Kestrun.KxLuaHelper.DoSchemeChangeScene({place}, 0, 0, 0, 0)");
        yield return 10;
        while (!friend.IsInGame || friend.PlaceId != place)
            yield return 1;
    }

    /// <summary>One after the other, and nothing before its turn.</summary>
    private static IEnumerable<int> One(params IEnumerable<int>[] deeds) => deeds.SelectMany(steps => steps);

    private static IEnumerable<int> Hold(GameClient friend, int frames, Key key)
    {
        friend.Press(key, down: true);
        yield return frames;
        friend.Press(key, down: false);
        yield return 1;
    }

    private static IEnumerable<int> Press(GameClient friend, Key key, int frames) => Hold(friend, 2, key).Append(frames);

    public IEnumerable<int> Hide(GameClient friend) => AddBuff(friend, MIST, 30);

    /// <summary>As a ram.</summary>
    public IEnumerable<int> ChargeAsRam(GameClient friend) =>
        One(AddBuff(friend, RAM, 2 * SECOND), Press(friend, Key.D1, 4 * SECOND));

    public IEnumerable<int> Mount(GameClient friend) =>
        One(Wear(friend, PONY, 10), Press(friend, Key.R, 30));

    /// <summary>He turns to him, if he is there, and says good-bye. From far away the talk is over at once.</summary>
    private static IEnumerable<int> SpeakWithOdo(GameClient friend) => One(
        RunScript(friend, """
            local entities, odo = require("entities"), nil
            for _, entity in pairs(entities.all) do
                if entity.kind == entities.NPC then odo = entity end
            end
            talk = odo and require("ui.talk"):open(odo)
            """, 30),
        RunScript(friend, "if talk then talk:close() end", 1));

    private static IEnumerable<int> RunScript(GameClient friend, string script, int frames)
    {
        friend.RunScript(script);
        yield return frames;
    }

    public IEnumerable<int> AttackFromHorse(GameClient friend) =>
        One(Mount(friend), Press(friend, Key.D1, 40), Press(friend, Key.R, 30), Hold(friend, 20, Key.W));

    /// <param name="isTaken">It ends.</param>
    public IEnumerable<int> AddBuff(GameClient friend, int buff, int frames, bool isTaken = false) => Happen(friend,
        () => friend.RunScript($"Kestrun.KxLuaWrapper.RoleBuff({friend.HeroId}, {buff}, {(isTaken ? "false" : "true")})"),
        hero =>
        {
            if (isTaken)
                hero.Buffs.Remove(buff);
            else
                hero.Buffs.Add(buff, hero);
        }, frames);

    private IEnumerable<int> Wear(GameClient friend, int item, int frames) => friend.IsSinglePlayer
        ? RunScript(friend, $"require('offline.wardrobe').putOn({item})", frames)
        : AffectHero(friend, hero => hero.Wear(item), frames);

    private IEnumerable<int> Throw(GameClient friend, int frames) =>
        Happen(friend, () => friend.ThrowHero(-mThrow.dis, mThrow.duration), hero => hero.Throw(mThrow), frames);

    /// <summary>To a new level.</summary>
    private IEnumerable<int> Rise(GameClient friend, int frames) => friend.IsSinglePlayer
        ? RunScript(friend, "require('offline.experience').gain({ isGuardian = true })", frames)
        : AffectHero(friend, hero => hero.AddExperience(10), frames);

    private IEnumerable<int> Fall(GameClient friend, int frames) => Happen(friend,
        () => friend.RunScript($"Kestrun.KxLuaWrapper.UpdateEntityProp({friend.HeroId}, 'hp', 0)"),
        hero => hero.TakeDamage(hero, hero.MaxLife), frames);

    private IEnumerable<int> GetUp(GameClient friend, int frames) =>
        Happen(friend, () => friend.RunScript("require('server').request('getUp')"), hero => hero.Defeat.TryGetUp(), frames);

    /// <summary>Others do something to him.</summary>
    /// <param name="here">Where his own client decides it.</param>
    private IEnumerable<int> Happen(GameClient friend, Action here, Action<Hero> online, int frames)
    {
        if (friend.SimulatesHero)
            here();
        else
            Affect(friend, online);
        yield return frames;
    }

    /// <summary>What happens to him.</summary>
    private IEnumerable<int> AffectHero(GameClient friend, Action<Hero> happens, int frames)
    {
        Affect(friend, happens);
        yield return frames;
    }

    private void Affect(GameClient friend, Action<Hero> happens)
    {
        Hero hero = mFriends.GetServerHero(friend);
        mFriends.ChangeServerWorld(_ =>
        {
            if (hero.Place is not null)
                happens(hero);
        });
    }
}
