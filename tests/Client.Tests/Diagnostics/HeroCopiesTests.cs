using System.Numerics;
using Engine;
using Kestrun.Entity;
using Kestrun.Test;
using Kestrun.Tests.Entities;

namespace Kestrun.Tests.Diagnostics;

/// <summary>Whom the quality panel leaves in the picture.</summary>
public sealed class HeroCopiesTests : EntityTest
{
    [Fact]
    public void The_hero_is_seen_with_as_many_of_his_likes_as_were_asked_for_and_nobody_else()
    {
        OpenBundles("resources_prefab*", "resources_shader*");
        HeroEntity hero = Scene.GetObjectById<HeroEntity>(HERO)!;
        NpcEntity trader = AddTrader();
        Until(() => IsSeen(hero.transform) && IsSeen(trader.transform), "both");

        var figures = new HeroCopies(hero, null);
        Assert.Equal((true, false), (IsSeen(hero.transform), IsSeen(trader.transform)));
        figures.AddRoles(5);
        figures.AddRoles(3);
        Transform[] likes = [];
        Until(() =>
        {
            figures.PlaceLoadedCopies();
            if (SceneObject.Find("TestRoles").OrNull() is { } group)
                likes = [.. Enumerable.Range(0, group.Transform.ChildCount).Select(group.Transform.GetChild)];
            return likes.Length == 3 && likes.All(IsSeen);
        }, "three of his likes");
        Assert.All(likes, like => Assert.InRange(Vector3.Distance(like.Position, hero.position), 0, 10));

        figures.Show(false);
        Assert.DoesNotContain(likes.Append(hero.transform), IsSeen);
        figures.Show(true);
        Assert.All(likes.Append(hero.transform), like => Assert.True(IsSeen(like)));
        Assert.False(IsSeen(trader.transform));
        figures.AddRoles(0);
        Until(() => !likes.Any(IsSeen), "their end");
    }

    private static bool IsSeen(Transform? figure)
    {
        List<Renderer> skins = [];
        figure.OrNull()?.SceneObject.GetInChildren(skins);
        return skins.Exists(skin => skin.Enabled);
    }
}
