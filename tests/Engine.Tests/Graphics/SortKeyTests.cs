/*
 * Checks that the numbers made by SortKey sort in the intended drawing order, by listing keys in
 * that order and comparing the list with its sorted copy; a new case therefore has to be inserted
 * at its expected place.
 */
using Xunit;

namespace Engine.Tests.Graphics;

public sealed class SortKeyTests
{
    /// <summary>
    /// Each key is higher than the one before because of the first value that differs. Later values, which are often lower,
    /// don't count then.
    /// </summary>
    [Fact]
    public void Keys_are_sorted_by_their_values_in_the_order_of_importance()
    {
        // The large material number in the first key must not spill into the queue, or the key
        // would pass those of queue 2000. For transparent parts a greater distance gives a lower
        // key, so 950 comes before 10.01 and -2 after 10, unless the queue or the order differs.
        ulong[] keys =
        [
            SortKey.CreateSolid(queue: 1000, distanceStep: 7, shader: 900, material: 1 << 25, Lighting.Shadowed, mesh: 7),
            SortKey.CreateSolid(queue: 2000, distanceStep: 0, shader: 3, material: 9, Lighting.Full, mesh: 9),
            SortKey.CreateSolid(queue: 2000, distanceStep: 1, shader: 1, material: 9, Lighting.Full, mesh: 9),
            SortKey.CreateSolid(queue: 2000, distanceStep: 1, shader: 1, material: 9, Lighting.Shadowed, mesh: 1),
            SortKey.CreateSolid(queue: 2000, distanceStep: 1, shader: 2, material: 1, Lighting.Full, mesh: 1),
            SortKey.GetFirstKey(SortKey.FIRST_TRANSPARENT_QUEUE),
            // Transparent parts are sorted from far to near.
            SortKey.CreateTransparent(queue: 3000, order: -5, distance: 1, added: 9),
            SortKey.CreateTransparent(queue: 3000, order: 0, distance: 950, added: 3),
            SortKey.CreateTransparent(queue: 3000, order: 0, distance: 10.01f, added: 3),
            SortKey.CreateTransparent(queue: 3000, order: 0, distance: 10, added: 3),
            SortKey.CreateTransparent(queue: 3000, order: 0, distance: 10, added: 4),
            SortKey.CreateTransparent(queue: 3000, order: 0, distance: -2, added: 0),
            SortKey.CreateTransparent(queue: 3000, order: 1, distance: 2000, added: 0),
            SortKey.CreateTransparent(queue: 3001, order: -100000, distance: 2000, added: 0),
        ];

        Assert.Equal(keys.Order(), keys);
        // Equal neighbours would pass the check above, so duplicates are ruled out separately.
        Assert.Equal(keys.Length, keys.Distinct().Count());
    }
}
