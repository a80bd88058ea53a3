using Xunit;

namespace Engine.Tests.Graphics;

public sealed class SortKeyTests
{
    [Fact]
    public void The_queue_comes_first_then_order_then_distance_then_who_came_first()
    {
        ulong[] inOrder =
        [
            SortKey.Solid(1000, 7, 900, 1 << 25, Lighting.Shadowed, 7),
            SortKey.Solid(2000, 0, 3, 9, Lighting.Full, 9),
            SortKey.Solid(2000, 1, 1, 9, Lighting.Full, 9),
            SortKey.Solid(2000, 1, 1, 9, Lighting.Shadowed, 1),
            SortKey.Solid(2000, 1, 2, 1, Lighting.Full, 1),
            SortKey.First(SortKey.FIRST_TRANSPARENT),
            SortKey.Transparent(3000, -5, 1, 9),
            SortKey.Transparent(3000, 0, 950, 3),
            SortKey.Transparent(3000, 0, 10.01f, 3),
            SortKey.Transparent(3000, 0, 10, 3),
            SortKey.Transparent(3000, 0, 10, 4),
            SortKey.Transparent(3000, 0, -2, 0),
            SortKey.Transparent(3000, 1, 2000, 0),
            SortKey.Transparent(3001, -100000, 2000, 0),
        ];
        Assert.Equal(inOrder.Order(), inOrder);
        Assert.Equal(inOrder.Length, inOrder.Distinct().Count());
    }
}
