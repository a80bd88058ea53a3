using Xunit;

namespace Engine.Tests.Graphics;

public sealed class SortKeyTests
{
    [Fact]
    public void The_queue_comes_first_then_order_then_distance_then_who_came_first()
    {
        ulong[] inOrder =
        [
            SortKey.CreateSolid(1000, 7, 900, 1 << 25, Lighting.Shadowed, 7),
            SortKey.CreateSolid(2000, 0, 3, 9, Lighting.Full, 9),
            SortKey.CreateSolid(2000, 1, 1, 9, Lighting.Full, 9),
            SortKey.CreateSolid(2000, 1, 1, 9, Lighting.Shadowed, 1),
            SortKey.CreateSolid(2000, 1, 2, 1, Lighting.Full, 1),
            SortKey.GetFirstKey(SortKey.FIRST_TRANSPARENT_QUEUE),
            SortKey.CreateTransparent(3000, -5, 1, 9),
            SortKey.CreateTransparent(3000, 0, 950, 3),
            SortKey.CreateTransparent(3000, 0, 10.01f, 3),
            SortKey.CreateTransparent(3000, 0, 10, 3),
            SortKey.CreateTransparent(3000, 0, 10, 4),
            SortKey.CreateTransparent(3000, 0, -2, 0),
            SortKey.CreateTransparent(3000, 1, 2000, 0),
            SortKey.CreateTransparent(3001, -100000, 2000, 0),
        ];
        Assert.Equal(inOrder.Order(), inOrder);
        Assert.Equal(inOrder.Length, inOrder.Distinct().Count());
    }
}
