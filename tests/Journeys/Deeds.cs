/*
 * Builds what test players do as lazy sequences of frame counts: the code before a yield acts, and
 * the yielded number tells how many frames must pass before the next step. Hold, Press and Run
 * work through keys and scripts, Happen chooses between the friend's client and the hero that
 * Friends holds, and One chains steps into longer deeds. Alone, Fights and Troubles map a phrase
 * to a function that makes the deed for a given friend. A deed acts when Do or DoAll enumerates
 * it, and Interrupt puts one deed into the middle of another.
 */
using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Server;

namespace Kestrun.Journeys;

/// <summary>
/// What friends do, mostly by keys. Each deed is a row of steps, after which he goes on like that for so many frames.
/// </summary>
internal sealed class Deeds
{
    /// <summary>
    /// Items for Wear. Mount needs PONY to be put on before R is pressed.
    /// </summary>
    private const int PONY = 4, HOOD = 1;
    private const int TAILWIND = 101, WEIGHT = 102, RAM = 103, MIST = 104, STUNNED = 201, FROZEN = 202;
    private const int VALLEY = 1001, HOLLOW = 5001;
    /// <summary>
    /// In frames. A throw of 0.5 seconds therefore takes 15 of them.
    /// </summary>
    private const int SECOND = 30;
    /// <summary>
    /// The distance is negative for Hero.Throw; the client's own throw gets it with the sign
    /// turned, as 4.
    /// </summary>
    private static readonly BeHitFlyParams mThrow = new() { dis = -4, duration = 0.5f };

    private readonly Friends mFriends;

    public Deeds(Friends friends)
    {
        mFriends = friends;
        // The waits are part of what is tried. A throw lasts about 15 frames, so the second one
        // after 12 frames meets him still in the air, and the one after 30 frames meets him when
        // he has landed.
        Alone = new()
        {
            ["walks"] = friend => Hold(friend, 30, Key.W),
            ["takes half a step"] = friend => Hold(friend, 2, Key.W),
            ["steps back"] = friend => One(Hold(friend, 20, Key.W), Hold(friend, 5, Key.S)),
            ["turns about"] = friend => One(Hold(friend, 20, Key.W), Hold(friend, 20, Key.S)),
            ["wanders"] = friend => One(Hold(friend, 10, Key.W), Hold(friend, 10, Key.A), Hold(friend, 12, Key.D), Hold(friend, 3, Key.S)),
            ["walks to a place"] = friend => Run(friend, "require('play.hero').walkTo(-4, 0, 2)", 60),
            ["rolls"] = friend => Press(friend, Key.Space, 20),
            ["rolls on his way"] = friend => One(Hold(friend, 15, Key.A), Press(friend, Key.Space, 20)),
            ["strikes"] = friend => Press(friend, Key.D1, 50),
            ["uses his second skill"] = friend => Run(friend, "require('play.hero').useSkill(2)", 70),
            ["uses his third skill"] = friend => Run(friend, "require('play.hero').useSkill(3)", 90),
            ["uses his fourth skill"] = friend => Run(friend, "require('play.hero').useSkill(4)", 90),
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
                Bless(friend, TAILWIND, 30)),
            ["becomes a ram"] = friend => Bless(friend, RAM, 30),
            ["is himself again"] = friend => One(
                Bless(friend, RAM, 30),
                Bless(friend, RAM, 30, isTaken: true)),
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
        // Repeating one sequence works because each enumeration of it starts from its beginning. A
        // press takes 2 + 1 + 4 = 7 frames, so eight strikes take 56, and 60 more let the last one
        // play out.
        Fights = new()
        {
            ["strikes a ram"] = friend => One([.. Enumerable.Repeat(Press(friend, Key.D1, 4), 8), [2 * SECOND]]),
            ["strikes a ram with the weight of a stone"] = friend => One(Bless(friend, WEIGHT, 10), Press(friend, Key.D1, 2 * SECOND)),
            ["strikes a ram by his second skill"] = friend => Press(friend, Key.D2, 90),
            ["strikes a ram by his third skill"] = friend => Press(friend, Key.D3, 90),
            ["strikes a ram by his fourth skill"] = friend => Press(friend, Key.D4, 120),
        };
        // The entries that use Touch act on the hero from HeroOf without asking who decides,
        // unlike those of the same name in Alone. Going elsewhere ends in the valley again, and
        // the second press of Escape or Enter is there to end what the first one began.
        Troubles = new()
        {
            ["loses his connection"] = LoseConnection,
            ["gets no frames for a while"] = Sleep,
            ["falls"] = friend => Touch(friend, hero => hero.TakeDamage(hero, hero.MaxLife), 20),
            ["is stunned"] = friend => Touch(friend, hero => hero.Buffs.Add(STUNNED, hero), 20),
            ["is frozen"] = friend => Touch(friend, hero => hero.Buffs.Add(FROZEN, hero), 20),
            ["is thrown"] = friend => Touch(friend, hero => hero.Throw(mThrow), 10),
            ["becomes a ram"] = friend => Touch(friend, hero => hero.Buffs.Add(RAM, hero), 10),
            ["rises"] = friend => Touch(friend, hero => hero.AddExperience(10), 3),
            ["goes elsewhere"] = friend => One(GoTo(friend, HOLLOW), GoTo(friend, VALLEY)),
            ["flies by a kite"] = friend => Meet(friend, "DOODAD", 120),
            ["picks a flower"] = friend => One(Touch(friend, hero => hero.TakeDamage(hero, 10), 3), Meet(friend, "PLANT", 90)),
            ["looks at the menu"] = friend => One(Press(friend, Key.Escape, 10), Press(friend, Key.Escape, 10)),
            ["writes"] = friend => One(Press(friend, Key.Enter, 10), Press(friend, Key.Enter, 10)),
        };
    }

    /// <summary>What comes in between, whatever he is about.</summary>
    public Dictionary<string, Func<Friend, IEnumerable<int>>> Troubles { get; }

    /// <summary>What one can do to a beast that stands before him.</summary>
    public Dictionary<string, Func<Friend, IEnumerable<int>>> Fights { get; }

    /// <summary>What one can do by himself.</summary>
    public Dictionary<string, Func<Friend, IEnumerable<int>>> Alone { get; }

    /// <summary>Until it is done; time passes for everybody.</summary>
    public void Do(IEnumerable<int> deed)
    {
        // Asking for the next number runs the deed's code up to its next yield, so a step acts
        // first and its frames pass afterwards.
        foreach (int frames in deed)
            mFriends.Step(frames);
    }

    /// <summary>He stands on his own feet, in his own shape, and nobody disturbs him.</summary>
    public IEnumerable<int> Rest(Friend friend)
    {
        // Nor goes on to where he was about to do something: that may be far.
        friend.Run("""
            require("play.task").stop()
            require("play.actions").cancel()
            require("play.hero").stop()
            """);
        Hero hero = mFriends.HeroOf(friend);
        // Getting up may be refused for a time, so he tries again every 10 frames. There is no
        // limit: the loop lasts until the hero can be hit.
        while (!hero.CanBeHit)
        {
            mFriends.Touch(_ => hero.Defeat.TryGetUp());
            yield return 10;
        }
        // This comes after he has got up, so that the buffs are removed and the life is restored
        // on a hero who stands.
        mFriends.Touch(_ =>
        {
            hero.Buffs.RemoveAll();
            hero.RestoreLife(1);
        });
        // The client needs some frames to learn of the change before its view of the seat is read
        // below.
        yield return 10;
        // R both mounts and dismounts. Pressed without this check, it could put a hero on
        // horseback who already stands on the ground.
        if (friend.See(friend.Hero).Traits["seat"] != "")
            foreach (int frames in Press(friend, Key.R, 20))
                yield return frames;
        yield return 20;
    }

    /// <summary>Several at once, until the last one is done.</summary>
    public void DoAll(IEnumerable<IEnumerable<int>> deeds)
    {
        (IEnumerator<int> Steps, int Left)[] all = [.. deeds.Select(deed => (deed.GetEnumerator(), 0))];
        // The step also runs after the round that finds all deeds done, so a single deed of 2
        // frames takes 3. That last frame follows the code behind the final yield.
        for (bool isGoing = true; isGoing; mFriends.Step())
        {
            isGoing = false;
            for (int i = 0; i < all.Length; i++)
            {
                // A loop rather than a single test, because a deed may yield 0, as Interrupt does:
                // such steps are passed over without costing a frame. A finished deed stays at 0
                // while the others go on.
                while (all[i].Left == 0 && all[i].Steps.MoveNext())
                    all[i].Left = all[i].Steps.Current;
                isGoing |= all[i].Left > 0;
                // Written through the array, since the tuples are values and a local copy would
                // lose the count.
                all[i].Left = Math.Max(0, all[i].Left - 1);
            }
        }
    }

    /// <summary>After so many frames of a deed something else happens, and then he goes on with it.</summary>
    public static IEnumerable<int> Interrupt(IEnumerable<int> deed, int after, IEnumerable<int> trouble)
    {
        foreach (int frames in deed)
        {
            // Here "after" holds the frames left until the trouble, and is negative once it is
            // over. With steps of 2, 1 and 20 and a trouble after 10, it goes to 8 and 7; then the
            // 20 is split into 7, the trouble and 13. A deed that ends sooner is never disturbed.
            if (after < 0 || frames < after)
            {
                yield return frames;
                after -= frames;
                continue;
            }
            // The code of this step has already run, so a key that it pressed stays down during
            // the trouble. If the trouble falls on the end of the step, the rest yielded below is
            // 0.
            yield return after;
            foreach (int more in trouble)
                yield return more;
            yield return frames - after;
            after = -1;
        }
    }

    /// <summary>And takes it up again.</summary>
    private static IEnumerable<int> LoseConnection(Friend friend)
    {
        friend.LoseConnection();
        // Enter has a meaning here only once the client asks whether to connect again, so he waits
        // for the question, however long it takes.
        while (!friend.IsAsked)
            yield return 1;
        yield return 10;
        // Set before the key is pressed and cleared only when he is there, so that it covers the
        // whole return.
        friend.IsReturning = true;
        foreach (int frames in Press(friend, Key.Enter, 3))
            yield return frames;
        while (!friend.IsThere)
            yield return 1;
        friend.IsReturning = false;
        yield return 10;
    }

    /// <summary>
    /// He misses 8 * 30 = 240 frames while the others go on, and Wake is then told the same 8
    /// seconds.
    /// </summary>
    private static IEnumerable<int> Sleep(Friend friend)
    {
        const int LONG = 8;
        friend.IsAsleep = true;
        yield return LONG * SECOND;
        friend.IsAsleep = false;
        friend.Wake(LONG);
        yield return 10;
    }

    /// <summary>The nearest of a kind.</summary>
    public IEnumerable<int> Meet(Friend friend, string kind, int frames) => Run(friend, $"""
        local entities, found = require("entities"), nil
        local own = entities.getHero()
        for _, entity in pairs(entities.all) do
            local isMeant = own and entity.kind == entities.{kind}
            if isMeant and (not found or entities.getDistance(own, entity) < entities.getDistance(own, found)) then found = entity end
        end
        if found then require("play.task").approach(found) end
        """, frames);

    /// <summary>Up behind somebody who rides.</summary>
    public IEnumerable<int> SitBehind(Friend guest, Friend rider) =>
        Run(guest, $"require('play.riding').sitBehind({{ id = {rider.Hero} }})", 30);

    /// <summary>
    /// For one who rides: the same key would mount a hero who wears a pony.
    /// </summary>
    public IEnumerable<int> GetOff(Friend friend) => Press(friend, Key.R, 30);

    /// <summary>To all; the server may not have answered yet.</summary>
    public IEnumerable<int> Write(Friend friend, string text) => One(
        Press(friend, Key.Enter, 1),
        Run(friend, $"Engine.SceneObject.Find('Windows/valley/say'):GetComponent(Engine.InputField).Value = '{text}'", 1),
        Hold(friend, 1, Key.Enter));

    public IEnumerable<int> GoTo(Friend friend, int place)
    {
        // He may still count as being there just after the call, so 10 frames pass before the
        // first look. Comparing the place as well keeps the old one from passing for the new.
        friend.Run($"Kestrun.KxLuaHelper.DoSchemeChangeScene({place}, 0, 0, 0, 0)");
        yield return 10;
        while (!friend.IsThere || friend.Place != place)
            yield return 1;
    }

    /// <summary>One after the other, and nothing before its turn.</summary>
    private static IEnumerable<int> One(params IEnumerable<int>[] deeds) => deeds.SelectMany(steps => steps);

    /// <summary>
    /// Takes one frame more than it is told. Without that frame after the release, a following
    /// press of the same key would go down in the same frame and could be missed.
    /// </summary>
    private static IEnumerable<int> Hold(Friend friend, int frames, Key key)
    {
        friend.Press(key, down: true);
        yield return frames;
        friend.Press(key, down: false);
        yield return 1;
    }

    /// <summary>
    /// The wait comes on top of the key: with 20 frames, the whole takes 2 + 1 + 20 = 23.
    /// </summary>
    private static IEnumerable<int> Press(Friend friend, Key key, int frames) => Hold(friend, 2, key).Append(frames);

    public IEnumerable<int> Hide(Friend friend) => Bless(friend, MIST, 30);

    /// <summary>As a ram.</summary>
    public IEnumerable<int> Charge(Friend friend) =>
        One(Bless(friend, RAM, 2 * SECOND), Press(friend, Key.D1, 4 * SECOND));

    public IEnumerable<int> Mount(Friend friend) =>
        One(Wear(friend, PONY, 10), Press(friend, Key.R, 30));

    /// <summary>He turns to him, if he is there, and says good-bye. From far away the talk is over at once.</summary>
    private static IEnumerable<int> SpeakWithOdo(Friend friend) => One(
        Run(friend, """
            local entities, odo = require("entities"), nil
            for _, entity in pairs(entities.all) do
                if entity.kind == entities.NPC then odo = entity end
            end
            talk = odo and require("ui.talk"):open(odo)
            """, 30),
        Run(friend, "if talk then talk:close() end", 1));

    /// <summary>
    /// The script runs when its turn comes, but its text is built when the deed is made, including
    /// any ids put into it.
    /// </summary>
    private static IEnumerable<int> Run(Friend friend, string script, int frames)
    {
        friend.Run(script);
        yield return frames;
    }

    /// <summary>
    /// As R changes between riding and standing, the second press puts him back on the pony only if
    /// the strike has taken him off.
    /// </summary>
    public IEnumerable<int> StrikeAndRide(Friend friend) =>
        One(Mount(friend), Press(friend, Key.D1, 40), Press(friend, Key.R, 30), Hold(friend, 20, Key.W));

    /// <param name="isTaken">It ends.</param>
    public IEnumerable<int> Bless(Friend friend, int buff, int frames, bool isTaken = false) => Happen(friend,
        () => friend.Run($"Kestrun.KxLuaWrapper.RoleBuff({friend.Hero}, {buff}, {(isTaken ? "false" : "true")})"),
        hero =>
        {
            if (isTaken)
                hero.Buffs.Remove(buff);
            else
                hero.Buffs.Add(buff, hero);
        }, frames);

    /// <summary>
    /// Whether he is alone is asked when the deed is made, not when its turn comes. Happen, in
    /// contrast, asks at its turn.
    /// </summary>
    private IEnumerable<int> Wear(Friend friend, int item, int frames) => friend.IsAlone
        ? Run(friend, $"require('offline.wardrobe').putOn({item})", frames)
        : Touch(friend, hero => hero.Wear(item), frames);

    private IEnumerable<int> Throw(Friend friend, int frames) =>
        Happen(friend, () => friend.Throw(-mThrow.dis, mThrow.duration), hero => hero.Throw(mThrow), frames);

    /// <summary>To a new level.</summary>
    private IEnumerable<int> Rise(Friend friend, int frames) => friend.IsAlone
        ? Run(friend, "require('offline.experience').gain({ guards = true })", frames)
        : Touch(friend, hero => hero.AddExperience(10), frames);

    /// <summary>
    /// Damage of his whole life fells him however much he has left, and he counts as his own
    /// attacker.
    /// </summary>
    private IEnumerable<int> Fall(Friend friend, int frames) => Happen(friend,
        () => friend.Run($"Kestrun.KxLuaWrapper.UpdateEntityProp({friend.Hero}, 'hp', 0)"),
        hero => hero.TakeDamage(hero, hero.MaxLife), frames);

    private IEnumerable<int> GetUp(Friend friend, int frames) =>
        Happen(friend, () => friend.Run("require('server').request('getUp')"), hero => hero.Defeat.TryGetUp(), frames);

    /// <summary>Others do something to him.</summary>
    /// <param name="here">Where his own client decides it.</param>
    private IEnumerable<int> Happen(Friend friend, Action here, Action<Hero> online, int frames)
    {
        // Decided when the step runs, so a deed made earlier follows the friend's state at that
        // moment.
        if (friend.Decides)
            here();
        else
            Affect(friend, online);
        yield return frames;
    }

    /// <summary>What happens to him.</summary>
    private IEnumerable<int> Touch(Friend friend, Action<Hero> happens, int frames)
    {
        Affect(friend, happens);
        yield return frames;
    }

    private void Affect(Friend friend, Action<Hero> happens)
    {
        Hero hero = mFriends.HeroOf(friend);
        mFriends.Touch(_ =>
        {
            // Checked inside the touch, when the action is about to happen: a hero who is in no
            // place just then, perhaps between two of them, is left alone. The frames of the step
            // pass all the same.
            if (hero.Place is not null)
                happens(hero);
        });
    }
}
