using System.Numerics;
using Engine;
using Kestrun.Server;

namespace Kestrun.Journeys;

/// <summary>
/// Random actions of several players, who do them at the same time in the valley, among its monsters. At the end each hero must be where
/// the other clients and the server have it, and must be able to walk, attack and ride.
/// </summary>
internal sealed class RandomGroupStory
{
    private const int VALLEY = 1001, HOLLOW = 5001;
    /// <summary>Frames.</summary>
    private const int SECOND = 30;
    private const int ACTIONS_PER_PLAYER = 6;
    /// <summary>One of this number of actions is interrupted, or involves another player or place.</summary>
    private const int COMPLEX_ACTION_INTERVAL = 2;
    /// <summary>An interruption comes within this number of frames.</summary>
    private const int MAX_FRAMES_BEFORE_INTERRUPTION = 40;

    private readonly MultiplayerGame mGame;
    private readonly PlayerActions mActions;
    private readonly Random mRandom;
    /// <summary>All players' actions. Each player does its own ones in this order.</summary>
    private readonly List<StoryAction> mStory;
    /// <summary>Where each of the heroes stands at the beginning.</summary>
    private readonly Vector3[] mStartPositions;

    /// <param name="actions">The indices of the actions to play. Null for all.</param>
    public RandomGroupStory(MultiplayerGame game, int seed, IReadOnlyCollection<int>? actions = null)
    {
        mGame = game;
        mActions = new(game);
        mRandom = new(seed);
        mStory = [.. game.Clients.SelectMany(player => Enumerable.Range(0, ACTIONS_PER_PLAYER).Select(_ => CreateAction(player)))];
        mStartPositions = [.. game.Clients.Select(_ => new Vector3(mRandom.Next(-8, 6), 0, mRandom.Next(2, 9)))];
        if (actions is not null)
            mStory = [.. actions.Select(index => mStory[index])];
    }

    private sealed record StoryAction(GameClient Player, string Name, Func<IEnumerable<int>> Start);

    public int ActionCount => mStory.Count;

    /// <summary>Lists the actions of each player.</summary>
    public override string ToString() => string.Join("; ", mStory.GroupBy(action => action.Player)
        .Select(actions => $"{actions.Key.Name} {string.Join(", ", actions.Select(action => action.Name))}"));

    /// <summary>Plays the story, and checks all heroes after it.</summary>
    /// <returns>What is wrong, or an empty text.</returns>
    public string PlayAndCheck()
    {
        foreach ((GameClient player, Vector3 position) in mGame.Clients.Zip(mStartPositions))
            mGame.MoveHero(player, position);
        mGame.SetMonstersPresent(true);
        mActions.RunTogether(mGame.Clients.Select(PlayAll));

        mGame.SetMonstersPresent(false);
        // Monsters may have defeated a hero after its last action. Give the clients time to learn about that and about the last actions.
        mGame.Synchronize();
        mGame.Step(SECOND);
        mActions.RunTogether(mGame.Clients.Select(mActions.Recover));
        // Otherwise the heroes would still regain health during the comparison.
        mGame.ChangeServerWorld(world => world.PlayerHeroes.ToList().ForEach(hero => hero.RestoreHealth(1)));
        mGame.Step(2 * SECOND);

        string differences = FindDifferences();
        if (differences != "")
            return differences;
        string problems = "";
        foreach (GameClient player in mGame.Clients)
            problems += CheckBasicActions(player);
        return problems + FindDifferences();
    }

    private StoryAction CreateAction(GameClient player)
    {
        bool isSimple = mRandom.Next(COMPLEX_ACTION_INTERVAL) > 0;
        if (isSimple)
        {
            (string name, Func<GameClient, IEnumerable<int>> action) = mActions.Basic.ElementAt(mRandom.Next(mActions.Basic.Count));
            return new(player, name, () => action(player));
        }

        bool isInterrupted = mRandom.Next(2) > 0;
        if (isInterrupted)
        {
            (string name, Func<GameClient, IEnumerable<int>> action) = mActions.Basic.ElementAt(mRandom.Next(mActions.Basic.Count));
            (string interruptionName, Func<GameClient, IEnumerable<int>> interruption) =
                mActions.Interruptions.ElementAt(mRandom.Next(mActions.Interruptions.Count));
            int after = mRandom.Next(MAX_FRAMES_BEFORE_INTERRUPTION);
            return new(player, $"{name}, and after {after} frames {interruptionName}",
                () => PlayerActions.Interrupt(action(player), after, interruption(player)));
        }

        GameClient other = mGame.Clients[mRandom.Next(mGame.Clients.Count)];
        return other == player
            ? new(player, "goes to the other place", () => mActions.ChangePlace(player, player.PlaceId == VALLEY ? HOLLOW : VALLEY))
            : new(player, $"sits down behind {other.Name}", () => mActions.SitBehind(player, other));
    }

    /// <summary>Does all actions of a player. After that its hero is in the valley.</summary>
    private IEnumerable<int> PlayAll(GameClient player)
    {
        foreach (StoryAction action in mStory.Where(action => action.Player == player))
        {
            foreach (int frames in action.Start())
                yield return frames;
        }
        if (player.PlaceId == VALLEY)
            yield break;
        foreach (int frames in mActions.ChangePlace(player, VALLEY))
            yield return frames;
    }

    /// <summary>Compares each hero on its own client with the other clients and the server.</summary>
    private string FindDifferences()
    {
        mGame.Synchronize();
        // Half a second later, the server sends all positions again. Some heroes then have to walk or turn a little.
        mGame.Step(2 * SECOND);
        string differences = "";
        foreach (GameClient player in mGame.Clients)
        {
            foreach (GameClient? other in mGame.Clients.Where(other => other != player).Append(null))
            {
                string difference = mGame.DescribeDifference(player, other);
                if (difference != "")
                    differences += difference + ". ";
            }
        }
        return differences;
    }

    /// <summary>Makes a hero walk, attack and mount.</summary>
    /// <returns>What the hero can't do, or an empty text.</returns>
    private string CheckBasicActions(GameClient player)
    {
        Hero hero = mGame.GetServerHero(player);
        List<string> failed = [];
        // A wall may be in the way in some directions.
        if (!new[] { Key.W, Key.S, Key.A, Key.D }.Any(CanWalk))
            failed.Add("walk");

        // This attacks the air. With a target, the hero would have to walk there first.
        player.RunScript("require('play.hero').useSkill(1)");
        if (!HappensSoon(() => player.GetEntityState(player.HeroId).Properties[IsolatedClient.STATE] == $"{Data.State.SKILL}"))
            failed.Add("attack");
        mGame.Step(2 * SECOND);

        mActions.Run(mActions.Basic["rides"](player));
        if (!HappensSoon(() =>
            player.GetEntityState(player.HeroId).Properties[IsolatedClient.SEAT] == "horse" && hero.Riding.SpeedFactor > 1))
            failed.Add("mount");
        mActions.Run(mActions.Recover(player));
        return failed.Count == 0 ? "" : $"{player.Name} can't {string.Join(" or ", failed)}. ";

        bool CanWalk(Key key)
        {
            Vector3 start = hero.Position;
            player.Press(key, down: true);
            mGame.Step(SECOND / 2);
            player.Press(key, down: false);
            mGame.Synchronize();
            return hero.GetHorizontalDistance(start) > 1;
        }
    }

    private bool HappensSoon(Func<bool> condition)
    {
        for (int frame = 0; frame < SECOND; frame++)
        {
            if (condition())
                return true;
            mGame.Step();
        }
        return false;
    }
}
