/*
 * Fights whole battles one after the other in the same scene and compares their hit lists, so
 * anything that a fight leaves behind can make the second differ from the first.
 */
using Kestrun.Tests.Components;

namespace Kestrun.Tests.Entities;

public sealed class BattleTests : StageTest
{
    private const int PLAYERS = 10;
    private const int MONSTERS = 50;
    private const int FRAMES = 600;

    [Fact]
    public void Battles_with_the_same_seed_have_the_same_hits()
    {
        OpenBundles("resources_prefab*");
        Battle.CreateGroundAndCamera();

        List<string> first = Fight(seed: 7);
        List<string> second = Fight(seed: 7);
        List<string> other = Fight(seed: 8);

        // Two empty lists would also be equal.
        Assert.True(first.Count > 200, $"{first.Count} hits");
        Assert.Equal(first, second);
        Assert.NotEqual(first, other);
    }

    private List<string> Fight(int seed)
    {
        var battle = new Battle(Scene, condition => Until(condition, "a fighter"), PLAYERS, MONSTERS, health: 500, seed);
        for (int i = 0; i < FRAMES; i++)
        {
            battle.ControlFighters();
            Step();
        }
        // Check this before the removal, because fighters that are no longer in the scene don't
        // count as alive.
        Assert.True(battle.AliveCount < PLAYERS + MONSTERS, "nobody has died");

        // Remove all entities.
        Scene.DoChangeBefore();
        Scene.DoChangeAfter();
        return battle.Hits;
    }
}
