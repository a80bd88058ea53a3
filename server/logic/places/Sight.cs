namespace Kestrun.Server;

/// <summary>Whom a player sees. His client hears of nobody else.</summary>
internal sealed class Sight(Hero hero)
{
    /// <summary>Metres. Who stands at the edge doesn't come and go with each step.</summary>
    private const float COMES = 45;
    private const float GOES = 52;

    private readonly HashSet<Being> mSeen = [];

    public bool Sees(Being being) => mSeen.Contains(being);

    /// <summary>Looks who is there now.</summary>
    public void Look(Place place)
    {
        foreach (Being gone in mSeen.Where(being => hero.DistanceTo(being.Seen) > GOES).ToArray())
        {
            Loses(gone);
            hero.Hear(place.DescribeEnd(gone));
        }
        foreach (Being being in place.Beings)
        {
            if (Notices(being))
                hero.Hear(place.Describe(being));
        }
    }

    /// <summary>Somebody is there.</summary>
    /// <returns>Whether he comes into sight by that, and has to be described.</returns>
    public bool Notices(Being being) => being != hero && hero.DistanceTo(being.Seen) <= COMES && mSeen.Add(being);

    /// <summary>Somebody is there no more.</summary>
    /// <returns>Whether he has seen him until now, and has to hear of it.</returns>
    public bool Loses(Being being) => mSeen.Remove(being);

    /// <summary>He goes elsewhere, and his client forgets the place by itself.</summary>
    public void Forget()
    {
        mSeen.Clear();
        hero.Player?.Forget(isGone: false);
    }
}
