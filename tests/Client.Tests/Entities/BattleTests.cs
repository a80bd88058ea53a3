using Kestrun.Tests.Components;

namespace Kestrun.Tests.Entities;

/// <summary>Ten against fifty.</summary>
public sealed class BattleTests : StageTest
{
    private const int SECONDS = 20;

    [Fact]
    public void The_same_seed_leads_to_the_same_blows_and_numbers()
    {
        OpenBundles("resources_prefab*");
        Battle.CreateGroundAndCamera();
        List<string> first = Fight(7), second = Fight(7);
        Assert.True(first.Count > 200, $"{first.Count} blows");
        Assert.Equal(first, second);
        Assert.NotEqual(first, Fight(8));
    }

    private List<string> Fight(int seed)
    {
        var battle = new Battle(Scene, holds => Until(holds, "a fighter"), 10, 50, life: 500, seed);
        for (int i = 0; i < SECONDS * 30; i++)
        {
            battle.ControlFighters();
            Step();
        }
        Assert.True(battle.AliveCount < 60, "nobody has fallen");
        Scene.DoChangeBefore();
        Scene.DoChangeAfter();
        return battle.Hits;
    }
}
