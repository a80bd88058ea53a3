using System.Numerics;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>The server stands on the same ground as its clients, which the packer makes for them.</summary>
public sealed class GroundTests : ValleyTest
{
    [Fact]
    public void Who_lives_in_the_valley_stands_on_its_ground()
    {
        Place valley = World.StartPlace;
        Vector3[] places = [.. valley.Entities.Select(being => being.Position), valley.ArrivalPosition, valley.ShrinePosition];
        Assert.All(places, place => Assert.Equal(0, Vector3.Distance(place, World.StartPlace.Ground.FindNearest(place)), 0.25f));
    }
}
