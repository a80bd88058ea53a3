using Engine;
using Xunit;

namespace Kestrun.Tests.Util;

public class RandomTests
{
    [Theory]
    [InlineData(1234, 10000, 0, 2027)]
    [InlineData(5, 10000, 0, 1000)]
    [InlineData(0, 10000, 0, 0)]
    [InlineData(7, 5, 6, -1)]
    [InlineData(7, 5, -1, -1)]
    [InlineData(7, 5, 5, 5)]
    public void The_seed_alone_decides_a_seeded_draw(int seed, int max, int min, int expected) =>
        Assert.Equal(expected, RandomHelper.RandomIntA(seed, max, min));

    [Fact]
    public void A_seeded_fraction_has_four_digits()
    {
        Assert.Equal(2027 * 0.0001f, RandomHelper.RandomFloatA(1234, 1));
        Assert.Equal(-0.0001f, RandomHelper.RandomFloatA(1234, 1, 2));
    }

    [Fact]
    public void Draws_stay_in_their_range()
    {
        for (int i = 0; i < 1000; i++)
        {
            Assert.InRange(RandomHelper.RandomInt(5, 2), 2, 4);
            Assert.InRange(RandomHelper.RandomFloat(-1f, -3f), -3, -1);
        }
        Assert.Equal(5, RandomHelper.RandomInt(5, 5));
        Assert.Equal(7, RandomHelper.RandomInt(3, 7));
        Assert.Equal(1, RandomHelper.RandomFloat(1f, 2f));
    }

    [Fact]
    public void A_number_gives_a_colour() =>
        Assert.Equal(new Color(1, 128 / 255f, 0, 1), ColorHelper.HexColor(0xFF8000FF));
}
