using Kestrun.Data;

namespace Kestrun.Test;

/// <summary>Who is in the whole scene.</summary>
internal static class Surroundings
{
    private const float RADIUS = 10_000;

    /// <summary>
    /// The hero himself among them. His own list could be one that somebody has just asked for within a few metres.
    /// </summary>
    public static List<long> Of(HeroData hero)
    {
        var middle = new PosData { scene = hero.scene };
        middle.SetPos(hero.coreData.position);
        return middle.GetAroundList(RADIUS);
    }
}
