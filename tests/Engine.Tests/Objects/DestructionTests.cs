using Xunit;

namespace Engine.Tests.Objects;

public sealed class DestructionTests : WorldTest
{
    public DestructionTests() => Probe.Calls.Clear();

    [Fact]
    public void A_destroyed_object_is_none_at_once_and_safe_to_use_until_the_frames_end()
    {
        var parent = new SceneObject("parent");
        parent.Transform.Position = new(1, 2, 3);
        Probe a = Probe.Add("a", parent.Transform);
        Probe below = Probe.Add("below", a.Transform);
        a.SceneObject.Tag = "tagged";
        SceneObject thing = a.SceneObject;
        Vector3 place = below.Transform.Position;
        Step();
        Probe.Take();

        EngineObject.Destroy(thing);
        EngineObject.Destroy(thing);
        Assert.True(thing == null && a == null && below == null && below!.SceneObject == null && below.Transform == null);
        Assert.Equal(0, parent.Transform.ChildCount);
        Assert.Null(SceneObject.Find("a"));
        Assert.Null(SceneObject.Find("parent/a"));
        Assert.Null(SceneObject.FindTagged("tagged"));
        Assert.Null(SceneObject.FindComponent<Probe>());
        Assert.Null(thing!.GetComponent<Probe>());
        Assert.False(thing.ActiveInHierarchy);

        thing.SetActive(false);
        thing.SetActive(true);
        a!.Enabled = false;
        below!.Transform!.SetParent(parent.Transform);
        Assert.Equal(place, below.Transform.Position);
        Probe late = thing.AddComponent<Probe>();
        Assert.True(late == null);
        Assert.Equal("a.created", Probe.Take());
        Step();
        Assert.Equal("a.disabled below.disabled a.destroyed a.destroyed below.destroyed", Probe.Take());
        Assert.Throws<InvalidOperationException>(() => thing.AddComponent<Probe>());
    }

    [Fact]
    public void A_doomed_component_is_not_found_and_its_object_stays()
    {
        Probe a = Probe.Add("a");
        SceneObject thing = a.SceneObject;
        EngineObject.Destroy(a);
        Assert.Null(thing.GetComponent<Probe>());
        Assert.Empty(thing.GetComponents<Behaviour>());
        Probe next = thing.GetOrAdd<Probe>();
        Assert.NotSame(a, next);
        Step();
        Assert.Same(next, thing.GetComponent<Behaviour>());
        EngineObject.DestroyNow(next);
        Assert.Single(thing.GetComponents<Component>());
    }

    [Fact]
    public void Destroying_now_runs_the_last_hooks_of_the_whole_tree_before_it_returns()
    {
        Probe a = Probe.Add("a");
        Probe.Add("b", a.Transform).SceneObject.SetActive(false);
        Probe.Take();
        EngineObject.DestroyNow(a.SceneObject);
        Assert.Equal("a.disabled a.destroyed b.destroyed", Probe.Take());
        Step();
        Assert.Equal("", Probe.Take());
    }

    [Fact]
    public void Destruction_can_wait_by_game_time_also_for_an_inactive_object()
    {
        Probe a = Probe.Add("a");
        EngineObject.Destroy(a.SceneObject, 1);
        a.SceneObject.SetActive(false);
        Time.Scale = 0.5f;
        Step(3, 0.5f);
        Assert.False(a == null);
        Step(1, 0.5f);
        Assert.True(a == null);
        Assert.EndsWith("a.destroyed", Probe.Take(), StringComparison.Ordinal);
    }

    [Fact]
    public void A_transform_goes_only_with_its_object()
    {
        var thing = new SceneObject("x");
        EngineObject.Destroy(thing.Transform);
        Assert.False(thing.Transform == null);
        Assert.Single(Errors);
    }
}
