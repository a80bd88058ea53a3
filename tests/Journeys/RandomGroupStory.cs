using System.Numerics;
using Engine;
using Kestrun.Server;

namespace Kestrun.Journeys;

/// <summary>
/// What chance lets friends do at the same time in the valley, among its beasts. At its end everybody has to be where the others
/// and the server have him, and to be able to go on.
/// </summary>
internal sealed class RandomGroupStory
{
    private const int VALLEY = 1001, HOLLOW = 5001;
    private const int SECOND = 30;
    /// <summary>Deeds of each, and one of how many is interrupted, or needs others or another place.</summary>
    private const int DEEDS = 6;
    private const int GREAT = 2;
    /// <summary>Frames after which something comes in between.</summary>
    private const int LATEST = 40;

    private readonly MultiplayerGame mFriends;
    private readonly PlayerActions mDeeds;
    private readonly Random mDice;
    /// <summary>In the order in which each of them does it.</summary>
    private readonly List<Act> mActs;

    /// <param name="told">The numbers of those deeds that happen; null for all.</param>
    public RandomGroupStory(MultiplayerGame friends, int seed, IReadOnlyCollection<int>? told = null)
    {
        mFriends = friends;
        mDeeds = new(friends);
        mDice = new(seed);
        mActs = [.. friends.Clients.SelectMany(friend => Enumerable.Range(0, DEEDS).Select(_ => Invent(friend)))];
        Beginnings = [.. friends.Clients.Select(_ => new Vector3(mDice.Next(-8, 6), 0, mDice.Next(2, 9)))];
        if (told is not null)
            mActs = [.. told.Select(number => mActs[number])];
    }

    private sealed record Act(GameClient Friend, string Name, Func<IEnumerable<int>> Do);

    /// <summary>Where each of them stands at first.</summary>
    private Vector3[] Beginnings { get; }

    public int ActionCount => mActs.Count;

    /// <summary>What each of them did.</summary>
    public override string ToString() => string.Join("; ", mActs.GroupBy(act => act.Friend)
        .Select(acts => $"{acts.Key.Name} {string.Join(", ", acts.Select(act => act.Name))}"));

    /// <returns>What is wrong at the end; nothing when all is well.</returns>
    public string PlayAndCheck()
    {
        foreach ((GameClient friend, Vector3 place) in mFriends.Clients.Zip(Beginnings))
            mFriends.MoveHero(friend, place);
        mFriends.SetMonstersPresent(areThere: true);
        mDeeds.RunTogether(mFriends.Clients.Select(Live));
        mFriends.SetMonstersPresent(areThere: false);
        // Who was done first may have been beaten while he waited for the others, and who mounted last may not have heard of it.
        mFriends.Synchronize();
        mFriends.Step(SECOND);
        mDeeds.RunTogether(mFriends.Clients.Select(mDeeds.Recover));
        // Otherwise they would still get better while it is compared.
        mFriends.ChangeServerWorld(world => world.PlayerHeroes.ToList().ForEach(hero => hero.RestoreLife(1)));
        mFriends.Step(2 * SECOND);
        string wrong = Compare();
        if (wrong != "")
            return wrong;
        foreach (GameClient friend in mFriends.Clients)
            wrong += GoOn(friend);
        return wrong + Compare();
    }

    private Act Invent(GameClient friend)
    {
        if (mDice.Next(GREAT) > 0)
        {
            (string name, Func<GameClient, IEnumerable<int>> deed) = mDeeds.Basic.ElementAt(mDice.Next(mDeeds.Basic.Count));
            return new(friend, name, () => deed(friend));
        }
        if (mDice.Next(2) > 0)
        {
            (string name, Func<GameClient, IEnumerable<int>> deed) = mDeeds.Basic.ElementAt(mDice.Next(mDeeds.Basic.Count));
            (string trouble, Func<GameClient, IEnumerable<int>> comes) =
                mDeeds.Interruptions.ElementAt(mDice.Next(mDeeds.Interruptions.Count));
            int after = mDice.Next(LATEST);
            return new(friend, $"{name}, and after {after} frames {trouble}", () =>
                PlayerActions.Interrupt(deed(friend), after, comes(friend)));
        }
        GameClient other = mFriends.Clients[mDice.Next(mFriends.Clients.Count)];
        return other == friend
            ? new(friend, "goes elsewhere", () => mDeeds.ChangePlace(friend, friend.PlaceId == VALLEY ? HOLLOW : VALLEY))
            : new(friend, $"sits down behind {other.Name}", () => mDeeds.SitBehind(friend, other));
    }

    private IEnumerable<int> Live(GameClient friend)
    {
        foreach (Act act in mActs)
            if (act.Friend == friend)
                foreach (int frames in act.Do())
                    yield return frames;
        if (friend.PlaceId != VALLEY)
            foreach (int frames in mDeeds.ChangePlace(friend, VALLEY))
                yield return frames;
    }

    /// <summary>Once all have heard of everything: on a busy machine their last words take longer than their deeds.</summary>
    private string Compare()
    {
        mFriends.Synchronize();
        // Half a second later the server tells once more where everybody stands, and then some have to walk and turn.
        mFriends.Step(2 * SECOND);
        return string.Concat(mFriends.Clients
            .SelectMany(friend => mFriends.Clients.Where(other => other != friend).Append(null)
                .Select(other => mFriends.DescribeDifference(friend, other)))
            .Where(difference => difference != "").Select(difference => difference + ". "));
    }

    /// <returns>What he can't do any more.</returns>
    private string GoOn(GameClient friend)
    {
        Hero hero = mFriends.GetServerHero(friend);
        List<string> wrong = [];
        if (!new[] { Key.W, Key.S, Key.A, Key.D }.Any(Walks))
            wrong.Add("walk");
        // Not at anybody, to whom he would have to go first.
        friend.RunScript("require('play.hero').useSkill(1)");
        if (!Comes(() => friend.GetEntityState(friend.HeroId).Traits["does"] == $"{Data.State.SKILL}"))
            wrong.Add("strike");
        mFriends.Step(2 * SECOND);
        mDeeds.Run(mDeeds.Basic["rides"](friend));
        if (!Comes(() => friend.GetEntityState(friend.HeroId).Traits["seat"] == "horse" && hero.Riding.SpeedFactor > 1))
            wrong.Add("mount");
        mDeeds.Run(mDeeds.Recover(friend));
        return wrong.Count == 0 ? "" : $"{friend.Name} can't {string.Join(" or ", wrong)}. ";

        bool Walks(Key key)
        {
            var start = hero.Position;
            friend.Press(key, down: true);
            mFriends.Step(SECOND / 2);
            friend.Press(key, down: false);
            mFriends.Synchronize();
            return hero.DistanceTo(start) > 1;
        }
    }

    private bool Comes(Func<bool> holds)
    {
        for (int i = 0; i < SECOND; i++, mFriends.Step())
            if (holds())
                return true;
        return false;
    }
}
