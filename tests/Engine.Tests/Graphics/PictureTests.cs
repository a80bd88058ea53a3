using Xunit;

namespace Engine.Tests.Graphics;

public sealed class PictureTests : PictureTest
{
    [WindowFact]
    public void A_valley_in_the_mist_with_a_pond_that_one_sees_through()
    {
        Valley.Build();
        Step(2);
        AssertPicture("valley");
    }
}
