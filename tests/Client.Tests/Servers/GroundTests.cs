using System.Numerics;
using Kestrun.Server;

namespace Kestrun.Tests.Servers;

/// <summary>Tests the ground that the packer makes for the server and its clients.</summary>
public sealed class GroundTests : ServerWorldTest
{
    [Fact]
    public void All_entities_and_entrances_of_the_valley_are_on_its_ground()
    {
        Place valley = Valley;

        Vector3[] positions = [.. valley.Entities.Select(entity => entity.Position), valley.ArrivalPosition, valley.ShrinePosition];

        Assert.All(positions, position =>
            Assert.Equal(0, Vector3.Distance(position, valley.Ground.FindNearest(position)), 0.25f));
    }
}
