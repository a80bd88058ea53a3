using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Server;

namespace Kestrun.Journeys;

/// <summary>
/// What players do in a <see cref="MultiplayerGame"/>, mostly by keys. An action is a sequence of steps. Each does something, and then
/// yields the number of frames to wait before the next one.
/// </summary>
internal sealed class PlayerActions
{
    /// <summary>Frames.</summary>
    private const int SECOND = 30;
    /// <summary>Rows of the table "magical_list": what a hero can wear.</summary>
    private const int PONY = 4, HOOD = 1;
    /// <summary>Rows of the table "buff".</summary>
    private const int TAILWIND = 101, STONE_WEIGHT = 102, RAM_SHAPE = 103, MIST = 104, STUNNED = 201, FROZEN = 202;
    private const int VALLEY = 1001, HOLLOW = 5001;
    private static readonly BeHitFlyParams mThrow = new() { dis = -4, duration = 0.5f };

    private readonly MultiplayerGame mGame;

    public PlayerActions(MultiplayerGame game)
    {
        mGame = game;
        Basic = new()
        {
            ["walks"] = player => HoldKey(player, Key.W, 30),
            ["takes half a step"] = player => HoldKey(player, Key.W, 2),
            ["steps back"] = player => InOrder(HoldKey(player, Key.W, 20), HoldKey(player, Key.S, 5)),
            ["turns around"] = player => InOrder(HoldKey(player, Key.W, 20), HoldKey(player, Key.S, 20)),
            ["walks in all directions"] = player => InOrder(
                HoldKey(player, Key.W, 10), HoldKey(player, Key.A, 10), HoldKey(player, Key.D, 12), HoldKey(player, Key.S, 3)),
            ["walks to a position"] = player => RunScript(player, "require('play.hero').walkTo(-4, 0, 2)", 60),
            ["rolls"] = player => PressKey(player, Key.Space, 20),
            ["rolls while walking"] = player => InOrder(HoldKey(player, Key.A, 15), PressKey(player, Key.Space, 20)),
            ["attacks"] = player => PressKey(player, Key.D1, 50),
            ["uses the second skill"] = player => RunScript(player, "require('play.hero').useSkill(2)", 70),
            ["uses the third skill"] = player => RunScript(player, "require('play.hero').useSkill(3)", 90),
            ["uses the fourth skill"] = player => RunScript(player, "require('play.hero').useSkill(4)", 90),
            ["talks to Odo"] = player => TalkToOdo(player),
            ["talks to Odo on horseback"] = player => InOrder(Mount(player), TalkToOdo(player)),
            ["waves"] = player => PressKey(player, Key.D5, 30),
            ["dances and walks on"] = player => InOrder(PressKey(player, Key.D6, 40), HoldKey(player, Key.W, 15)),
            ["sits down"] = player => PressKey(player, Key.D7, 30),
            ["sits and walks on"] = player => InOrder(PressKey(player, Key.D7, 40), HoldKey(player, Key.W, 25)),
            ["rides"] = player => InOrder(Mount(player), HoldKey(player, Key.W, 30)),
            ["rides and gets off"] = player => InOrder(Mount(player), HoldKey(player, Key.W, 30), PressKey(player, Key.R, 20)),
            ["sits and mounts"] = player => InOrder(PressKey(player, Key.D7, 30), Mount(player)),
            ["dances and rides off"] = player => InOrder(PressKey(player, Key.D6, 30), Mount(player), HoldKey(player, Key.W, 20)),
            ["hides and becomes visible"] = player => InOrder(Hide(player), AddBuff(player, TAILWIND, 30)),
            ["becomes a ram"] = player => AddBuff(player, RAM_SHAPE, 30),
            ["becomes a ram and changes back"] = player => InOrder(AddBuff(player, RAM_SHAPE, 30), RemoveBuff(player, RAM_SHAPE, 30)),
            ["puts on a hood"] = player => PutOn(player, HOOD, 30),
            ["is thrown"] = player => ThrowHero(player, 90),
            ["is thrown again in the air"] = player => InOrder(ThrowHero(player, 12), ThrowHero(player, 90)),
            ["is thrown again on the ground"] = player => InOrder(ThrowHero(player, 30), ThrowHero(player, 90)),
            ["reaches a new level"] = player => GainLevel(player, 30),
            ["is defeated and gets up"] = player => InOrder(DefeatHero(player, 120), GetUp(player, 60)),
        };
        Attacks = new()
        {
            ["attacks a ram"] = player => InOrder([.. Enumerable.Repeat(PressKey(player, Key.D1, 4), 8), [2 * SECOND]]),
            ["attacks a ram with the weight of a stone"] = player => InOrder(
                AddBuff(player, STONE_WEIGHT, 10), PressKey(player, Key.D1, 2 * SECOND)),
            ["uses the second skill on a ram"] = player => PressKey(player, Key.D2, 90),
            ["uses the third skill on a ram"] = player => PressKey(player, Key.D3, 90),
            ["uses the fourth skill on a ram"] = player => PressKey(player, Key.D4, 120),
        };
        Interruptions = new()
        {
            ["loses the connection"] = LoseConnection,
            ["gets no frames for a while"] = Pause,
            ["is defeated"] = player => ChangeHero(player, hero => hero.TakeDamage(hero, hero.MaxHealth), 20),
            ["is stunned"] = player => ChangeHero(player, hero => hero.Buffs.Add(STUNNED, hero), 20),
            ["is frozen"] = player => ChangeHero(player, hero => hero.Buffs.Add(FROZEN, hero), 20),
            ["is thrown"] = player => ChangeHero(player, hero => hero.FlyFromHit(mThrow), 10),
            ["becomes a ram"] = player => ChangeHero(player, hero => hero.Buffs.Add(RAM_SHAPE, hero), 10),
            ["reaches a new level"] = player => ChangeHero(player, hero => hero.AddExperience(10), 3),
            ["goes to another place and back"] = player => InOrder(ChangePlace(player, HOLLOW), ChangePlace(player, VALLEY)),
            ["flies by a kite"] = player => GoToNearest(player, "DOODAD", 120),
            ["picks a flower"] = player => InOrder(
                ChangeHero(player, hero => hero.TakeDamage(hero, 10), 3), GoToNearest(player, "PLANT", 90)),
            ["opens the menu"] = player => InOrder(PressKey(player, Key.Escape, 10), PressKey(player, Key.Escape, 10)),
            ["opens the chat"] = player => InOrder(PressKey(player, Key.Enter, 10), PressKey(player, Key.Enter, 10)),
        };
    }

    /// <summary>What can happen to a player in the middle of any other action.</summary>
    public Dictionary<string, Func<GameClient, IEnumerable<int>>> Interruptions { get; }

    /// <summary>Attacks on a monster that stands in front of the hero.</summary>
    public Dictionary<string, Func<GameClient, IEnumerable<int>>> Attacks { get; }

    /// <summary>Actions that need no monster and no other player.</summary>
    public Dictionary<string, Func<GameClient, IEnumerable<int>>> Basic { get; }

    /// <summary>Runs one action to its end. The game goes on for all players.</summary>
    public void Run(IEnumerable<int> action)
    {
        foreach (int frames in action)
            mGame.Step(frames);
    }

    /// <summary>Runs several actions at the same time, until all have ended.</summary>
    public void RunTogether(IEnumerable<IEnumerable<int>> actions)
    {
        (IEnumerator<int> Steps, int RemainingFrames)[] running = [.. actions.Select(action => (action.GetEnumerator(), 0))];
        bool isAnyRunning;
        do
        {
            isAnyRunning = false;
            for (int i = 0; i < running.Length; i++)
            {
                while (running[i].RemainingFrames == 0 && running[i].Steps.MoveNext())
                    running[i].RemainingFrames = running[i].Steps.Current;
                if (running[i].RemainingFrames == 0)
                    continue;
                isAnyRunning = true;
                running[i].RemainingFrames--;
            }
            mGame.Step();
        }
        while (isAnyRunning);
    }

    /// <summary>Runs another action in the middle of one.</summary>
    /// <param name="after">The frame of the first action after which the other one begins.</param>
    public static IEnumerable<int> Interrupt(IEnumerable<int> action, int after, IEnumerable<int> interruption)
    {
        int framesBefore = after;
        bool isInterrupted = false;
        foreach (int frames in action)
        {
            if (isInterrupted || frames < framesBefore)
            {
                yield return frames;
                framesBefore -= frames;
                continue;
            }
            yield return framesBefore;
            foreach (int interruptionFrames in interruption)
                yield return interruptionFrames;
            yield return frames - framesBefore;
            isInterrupted = true;
        }
    }

    /// <summary>
    /// Ends everything that the hero is doing or that affects it. After that it stands on its feet, with full health and without buffs.
    /// </summary>
    public IEnumerable<int> Recover(GameClient player)
    {
        // The hero would otherwise go on with its task, which may lead it far away.
        player.RunScript("""
            require("play.task").stop()
            require("play.actions").cancel()
            require("play.hero").stop()
            """);
        Hero hero = mGame.GetServerHero(player);
        while (!hero.CanBeHit)
        {
            mGame.ChangeServerWorld(_ => hero.Defeat.TryGetUp());
            yield return 10;
        }
        mGame.ChangeServerWorld(_ =>
        {
            hero.Buffs.RemoveAll();
            hero.RestoreHealth(1);
        });
        yield return 10;

        bool isOnHorse = player.GetEntityState(player.HeroId).Properties[IsolatedClient.SEAT] != "";
        if (isOnHorse)
        {
            foreach (int frames in GetOff(player, 20))
                yield return frames;
        }
        yield return 20;
    }

    /// <summary>Drops the connection, and confirms the question whether to connect again.</summary>
    private static IEnumerable<int> LoseConnection(GameClient player)
    {
        player.DropConnection();
        while (!player.IsQuestionOpen)
            yield return 1;
        yield return 10;

        player.IsReconnecting = true;
        foreach (int frames in PressKey(player, Key.Enter, 3))
            yield return frames;
        while (!player.IsInGame)
            yield return 1;
        player.IsReconnecting = false;
        yield return 10;
    }

    private static IEnumerable<int> Pause(GameClient player)
    {
        const int PAUSE_SECONDS = 8;
        player.IsPaused = true;
        yield return PAUSE_SECONDS * SECOND;
        player.IsPaused = false;
        player.StepAfterPause(PAUSE_SECONDS);
        yield return 10;
    }

    /// <summary>Sends the hero to the nearest entity of a kind, to do what it is there for.</summary>
    /// <param name="kind">A kind of the script module "entities".</param>
    public IEnumerable<int> GoToNearest(GameClient player, string kind, int frames) => RunScript(player, $"""
        local entities, found = require("entities"), nil
        local own = entities.getHero()
        for _, entity in pairs(entities.all) do
            local isMeant = own and entity.kind == entities.{kind}
            if isMeant and (not found or entities.getDistance(own, entity) < entities.getDistance(own, found)) then found = entity end
        end
        if found then require("play.task").approach(found) end
        """, frames);

    /// <summary>Mounts the horse of another player, as a passenger.</summary>
    public IEnumerable<int> SitBehind(GameClient passenger, GameClient driver) =>
        RunScript(passenger, $"require('play.riding').sitBehind({{ id = {driver.HeroId} }})", 30);

    public IEnumerable<int> GetOff(GameClient player, int frames = 30) => PressKey(player, Key.R, frames);

    /// <summary>Sends a chat message to all players. The server may not have answered when this action ends.</summary>
    public IEnumerable<int> WriteMessage(GameClient player, string text) => InOrder(
        PressKey(player, Key.Enter, 1),
        RunScript(player, $"Engine.SceneObject.Find('Windows/valley/say'):GetComponent(Engine.InputField).Value = '{text}'", 1),
        HoldKey(player, Key.Enter, 1));

    public IEnumerable<int> ChangePlace(GameClient player, int placeId)
    {
        player.RunScript($"Kestrun.KxLuaHelper.DoSchemeChangeScene({placeId}, 0, 0, 0, 0)");
        yield return 10;
        while (!player.IsInGame || player.PlaceId != placeId)
            yield return 1;
    }

    /// <summary>Joins actions to one. Each begins when the one before has ended.</summary>
    private static IEnumerable<int> InOrder(params IEnumerable<int>[] actions) => actions.SelectMany(steps => steps);

    private static IEnumerable<int> HoldKey(GameClient player, Key key, int frames)
    {
        player.Press(key, down: true);
        yield return frames;
        player.Press(key, down: false);
        yield return 1;
    }

    /// <param name="frames">The frames to wait after the key is released.</param>
    private static IEnumerable<int> PressKey(GameClient player, Key key, int frames) => HoldKey(player, key, 2).Append(frames);

    /// <summary>Hides the hero from monsters, by a buff.</summary>
    public IEnumerable<int> Hide(GameClient player) => AddBuff(player, MIST, 30);

    public IEnumerable<int> ChargeAsRam(GameClient player) =>
        InOrder(AddBuff(player, RAM_SHAPE, 2 * SECOND), PressKey(player, Key.D1, 4 * SECOND));

    /// <summary>Gives the hero a horse, and mounts it.</summary>
    public IEnumerable<int> Mount(GameClient player) => InOrder(PutOn(player, PONY, 10), PressKey(player, Key.R, 30));

    /// <summary>
    /// Opens the talk with the trader Odo, if he is in this place, and closes it. From far away, the talk closes by itself at once.
    /// </summary>
    private static IEnumerable<int> TalkToOdo(GameClient player) => InOrder(
        RunScript(player, """
            local entities, odo = require("entities"), nil
            for _, entity in pairs(entities.all) do
                if entity.kind == entities.NPC then odo = entity end
            end
            talk = odo and require("ui.talk"):open(odo)
            """, 30),
        RunScript(player, "if talk then talk:close() end", 1));

    private static IEnumerable<int> RunScript(GameClient player, string script, int frames)
    {
        player.RunScript(script);
        yield return frames;
    }

    /// <summary>Attacks on horseback, which ends the ride, mounts again and rides on.</summary>
    public IEnumerable<int> AttackFromHorse(GameClient player) =>
        InOrder(Mount(player), PressKey(player, Key.D1, 40), PressKey(player, Key.R, 30), HoldKey(player, Key.W, 20));

    public IEnumerable<int> AddBuff(GameClient player, int buff, int frames) => ChangeHeroWhereSimulated(player,
        () => player.RunScript($"Kestrun.KxLuaWrapper.RoleBuff({player.HeroId}, {buff}, true)"),
        hero => hero.Buffs.Add(buff, hero), frames);

    private IEnumerable<int> RemoveBuff(GameClient player, int buff, int frames) => ChangeHeroWhereSimulated(player,
        () => player.RunScript($"Kestrun.KxLuaWrapper.RoleBuff({player.HeroId}, {buff}, false)"),
        hero => hero.Buffs.Remove(buff), frames);

    private IEnumerable<int> PutOn(GameClient player, int item, int frames) => player.IsSinglePlayer
        ? RunScript(player, $"require('offline.wardrobe').putOn({item})", frames)
        : ChangeHero(player, hero => hero.Wear(item), frames);

    private IEnumerable<int> ThrowHero(GameClient player, int frames) => ChangeHeroWhereSimulated(player,
        () => player.ThrowHero(-mThrow.dis, mThrow.duration),
        hero => hero.FlyFromHit(mThrow), frames);

    private IEnumerable<int> GainLevel(GameClient player, int frames) => player.IsSinglePlayer
        ? RunScript(player, "require('offline.experience').gain({ isGuardian = true })", frames)
        : ChangeHero(player, hero => hero.AddExperience(10), frames);

    private IEnumerable<int> DefeatHero(GameClient player, int frames) => ChangeHeroWhereSimulated(player,
        () => player.RunScript($"Kestrun.KxLuaWrapper.UpdateEntityProp({player.HeroId}, 'hp', 0)"),
        hero => hero.TakeDamage(hero, hero.MaxHealth), frames);

    private IEnumerable<int> GetUp(GameClient player, int frames) => ChangeHeroWhereSimulated(player,
        () => player.RunScript("require('server').request('getUp')"),
        hero => hero.Defeat.TryGetUp(), frames);

    /// <summary>Changes a hero in the client if that simulates it, or else on the server.</summary>
    private IEnumerable<int> ChangeHeroWhereSimulated(GameClient player, Action changeInClient, Action<Hero> changeOnServer, int frames)
    {
        if (player.SimulatesHero)
            changeInClient();
        else
            ChangeServerHero(player, changeOnServer);
        yield return frames;
    }

    /// <summary>Changes a hero on the server.</summary>
    private IEnumerable<int> ChangeHero(GameClient player, Action<Hero> change, int frames)
    {
        ChangeServerHero(player, change);
        yield return frames;
    }

    /// <summary>Does nothing while the hero is on its way from one place to another.</summary>
    private void ChangeServerHero(GameClient player, Action<Hero> change)
    {
        Hero hero = mGame.GetServerHero(player);
        mGame.ChangeServerWorld(_ =>
        {
            if (hero.Place is not null)
                change(hero);
        });
    }
}
