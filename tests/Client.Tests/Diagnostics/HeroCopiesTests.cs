/*
 * Creates copies of the hero in a scene with a trader, and follows who is visible while copies are
 * added, hidden, shown and removed. Models appear only after some frames, so the test waits with
 * Until before it checks them. FindCopies reads the copies from the scene, and IsVisible judges a
 * model by its renderers.
 */
using System.Numerics;
using Engine;
using Kestrun.Entity;
using Kestrun.Test;
using Kestrun.Tests.Entities;

namespace Kestrun.Tests.Diagnostics;

/// <summary>Tests the copies of the hero that the quality panel creates.</summary>
public sealed class HeroCopiesTests : EntityTest
{
    private const int COPY_COUNT = 3;
    private const float MAX_DISTANCE = 10;

    [Fact]
    public void Only_the_hero_and_the_requested_number_of_copies_are_visible()
    {
        OpenBundles("resources_prefab*", "resources_shader*");
        HeroEntity hero = Scene.GetObjectById<HeroEntity>(HERO)!;
        NpcEntity trader = AddTrader();
        // Without this wait, the trader could pass as hidden below just because its model hasn't
        // loaded yet.
        Until(() => IsVisible(hero.transform) && IsVisible(trader.transform), "the hero and the trader");

        var heroCopies = new HeroCopies(hero, reflection: null);
        Assert.True(IsVisible(hero.transform));
        Assert.False(IsVisible(trader.transform));

        // The second call replaces the copies of the first one.
        heroCopies.AddRoles(5);
        heroCopies.AddRoles(COPY_COUNT);
        // Each pass places the copies that have loaded by then. The exact count keeps the wait
        // going while there are still copies of the first call.
        Until(() =>
        {
            heroCopies.PlaceLoadedCopies();
            Transform[] loadedCopies = FindCopies();
            return loadedCopies.Length == COPY_COUNT && loadedCopies.All(IsVisible);
        }, "the copies");
        Transform[] copies = FindCopies();
        Assert.All(copies, copy => Assert.InRange(Vector3.Distance(copy.Position, hero.position), 0, MAX_DISTANCE));

        heroCopies.Show(false);
        Assert.False(IsVisible(hero.transform));
        Assert.DoesNotContain(copies, IsVisible);

        heroCopies.Show(true);
        Assert.True(IsVisible(hero.transform));
        Assert.All(copies, copy => Assert.True(IsVisible(copy)));
        Assert.False(IsVisible(trader.transform));

        heroCopies.AddRoles(0);
        Until(() => !copies.Any(IsVisible), "the removal of the copies");
    }

    private static Transform[] FindCopies()
    {
        SceneObject? parent = SceneObject.Find("TestRoles");
        if (parent == null)
            return [];
        return [.. Enumerable.Range(0, parent.Transform.ChildCount).Select(parent.Transform.GetChild)];
    }

    /// <summary>
    /// One enabled renderer is enough to be visible. Without a model the list stays empty, so the
    /// result is false.
    /// </summary>
    private static bool IsVisible(Transform? model)
    {
        List<Renderer> renderers = [];
        model.OrNull()?.SceneObject.GetInChildren(renderers);
        return renderers.Exists(renderer => renderer.Enabled);
    }
}
