using Engine;
using Kestrun.Server;

namespace Kestrun.Journeys;

/// <summary>
/// What chance lets friends do at the same time in the valley, among its beasts. At its end everybody has to be where the others
/// and the server have him, and to be able to go on.
/// </summary>
internal sealed class Story(Friends friends, int seed)
{
    private const int VALLEY = 1001, HOLLOW = 5001;
    private const int SECOND = 30;
    /// <summary>Deeds of each, and one of how many is something that needs others or another place.</summary>
    private const int DEEDS = 6;
    private const int GREAT = 5;

    private readonly Deeds mDeeds = new(friends);
    private readonly Random mDice = new(seed);
    private readonly List<string> mTold = [];

    /// <summary>Who did what, in its order.</summary>
    public string Told => string.Join(", ", mTold);

    /// <returns>What is wrong at the end; nothing when all is well.</returns>
    public string Play()
    {
        foreach (Friend friend in friends.All)
            friends.Put(friend, new(mDice.Next(-8, 6), 0, mDice.Next(2, 9)));
        friends.LetBeasts(areThere: true);
        mDeeds.DoAll(friends.All.Select(Live));
        friends.LetBeasts(areThere: false);
        friends.Step(2 * SECOND);
        friends.Settle();
        friends.Step(SECOND);
        string wrong = Compare();
        if (wrong != "")
            return wrong;
        foreach (Friend friend in friends.All)
            wrong += GoOn(friend);
        return wrong + Compare();
    }

    private IEnumerable<int> Live(Friend friend)
    {
        for (int i = 0; i < DEEDS; i++)
            foreach (int frames in mDice.Next(GREAT) == 0 ? DoGreatThing(friend) : DoSmallThing(friend))
                yield return frames;
        if (friend.Place != VALLEY)
            foreach (int frames in mDeeds.GoTo(friend, VALLEY))
                yield return frames;
        // Nobody fights on, or lies there.
        foreach (int frames in mDeeds.Rest(friend))
            yield return frames;
    }

    private IEnumerable<int> DoSmallThing(Friend friend)
    {
        (string name, Func<Friend, IEnumerable<int>> deed) = mDeeds.Alone.ElementAt(mDice.Next(mDeeds.Alone.Count));
        mTold.Add($"{friend.Name} {name}");
        return deed(friend);
    }

    private IEnumerable<int> DoGreatThing(Friend friend)
    {
        Friend other = friends.All[mDice.Next(friends.All.Count)];
        if (other != friend)
        {
            mTold.Add($"{friend.Name} sits down behind {other.Name}");
            return mDeeds.SitBehind(friend, other);
        }
        int place = friend.Place == VALLEY ? HOLLOW : VALLEY;
        mTold.Add($"{friend.Name} goes to {place}");
        return mDeeds.GoTo(friend, place);
    }

    private string Compare() => string.Concat(friends.All
        .SelectMany(friend => friends.All.Where(other => other != friend).Append(null).Select(other => friends.Compare(friend, other)))
        .Where(difference => difference != "").Select(difference => difference + ". "));

    /// <returns>What he can't do any more.</returns>
    private string GoOn(Friend friend)
    {
        Hero hero = friends.HeroOf(friend);
        List<string> wrong = [];
        if (!new[] { Key.W, Key.S, Key.A, Key.D }.Any(Walks))
            wrong.Add("walk");
        // Not at anybody, to whom he would have to go first.
        friend.Run("require('play.hero').use(1)");
        if (!Comes(() => friend.See(friend.Hero).Traits["does"] == $"{Data.State.SKILL}"))
            wrong.Add("strike");
        friends.Step(2 * SECOND);
        mDeeds.Do(mDeeds.Alone["rides"](friend));
        if (!Comes(() => friend.See(friend.Hero).Traits["seat"] == "horse" && hero.Saddle.Haste > 1))
            wrong.Add("mount");
        mDeeds.Do(mDeeds.Rest(friend));
        return wrong.Count == 0 ? "" : $"{friend.Name} can't {string.Join(" or ", wrong)}. ";

        bool Walks(Key key)
        {
            var start = hero.Position;
            friend.Press(key, down: true);
            friends.Step(SECOND / 2);
            friend.Press(key, down: false);
            friends.Settle();
            return hero.DistanceTo(start) > 1;
        }
    }

    private bool Comes(Func<bool> holds)
    {
        for (int i = 0; i < SECOND; i++, friends.Step())
            if (holds())
                return true;
        return false;
    }
}
