using Engine;
using Xunit;

namespace Kestrun.Tests.Util;

public class RandomTests
{
    [Theory]
    // The seed becomes 11234, because it must not be less than the maximum. Its square is 126202756, the middle digits
    // are 62027, and the remainder of the division by 10000 is 2027.
    [InlineData(1234, 10000, 0, 2027)]
    // The seed becomes 10005. Its square is 100100025, with the middle digits 01000.
    [InlineData(5, 10000, 0, 1000)]
    [InlineData(0, 10000, 0, 0)]
    // The minimum is above the maximum, or negative.
    [InlineData(7, 5, 6, -1)]
    [InlineData(7, 5, -1, -1)]
    [InlineData(7, 5, 5, 5)]
    public void A_seeded_number_depends_only_on_the_seed(int seed, int max, int min, int expected) =>
        Assert.Equal(expected, RandomHelper.RandomIntA(seed, max, min));

    [Fact]
    public void A_seeded_fraction_has_four_decimal_places()
    {
        const float STEP = 0.0001f;

        Assert.Equal(RandomHelper.RandomIntA(1234, 10000) * STEP, RandomHelper.RandomFloatA(1234, 1));

        // RandomIntA returns -1 if the minimum is above the maximum. RandomFloatA converts that like any other result.
        Assert.Equal(-1 * STEP, RandomHelper.RandomFloatA(1234, max: 1, min: 2));
    }

    [Fact]
    public void Random_numbers_stay_in_their_range()
    {
        for (int i = 0; i < 1000; i++)
        {
            Assert.InRange(RandomHelper.RandomInt(max: 5, min: 2), 2, 4);
            Assert.InRange(RandomHelper.RandomFloat(max: -1f, min: -3f), -3, -1);
        }
    }

    [Fact]
    public void An_empty_range_returns_the_minimum_of_integers_and_the_maximum_of_floats()
    {
        Assert.Equal(5, RandomHelper.RandomInt(max: 5, min: 5));
        Assert.Equal(7, RandomHelper.RandomInt(max: 3, min: 7));
        Assert.Equal(1, RandomHelper.RandomFloat(max: 1f, min: 2f));
    }

    [Fact]
    public void A_hexadecimal_number_is_converted_to_a_colour() =>
        Assert.Equal(new Color(1, 128 / 255f, 0, 1), ColorHelper.HexColor(0xFF8000FF));
}
