using Xunit;

namespace Engine.Tests.Objects;

public sealed class SceneTests : WorldTest
{
    public SceneTests() => Probe.Calls.Clear();

    [Fact]
    public void A_scene_changes_between_two_frames_in_a_fixed_order()
    {
        Scenes.Define("town", () => Probe.Add("new"));
        Scenes.Loaded += name => Probe.Calls.Add($"loaded:{name}:{Scenes.ActiveName}");
        Probe old = Probe.Add("old"), kept = Probe.Add("kept", old.Transform);
        EngineObject.Persist(kept);
        Step();
        Probe.Take();

        AsyncRequest? request = null;
        old.On["frame"] = () => request = Scenes.Load("town");
        Step();
        Assert.Equal(
            "old.frame kept.frame old.late kept.late old.disabled old.destroyed new.created new.enabled loaded:town:town",
            Probe.Take());
        Assert.True(request!.IsDone);
        Step();
        Assert.Equal("new.start kept.frame new.frame kept.late new.late", Probe.Take());
    }

    [Fact]
    public void A_scene_that_fails_to_build_or_does_not_exist_stops_nothing()
    {
        Scenes.Define("broken", () => throw new InvalidOperationException("x"));
        AsyncRequest broken = Scenes.Load("broken"), missing = Scenes.Load("missing");
        Step();
        Assert.True(broken.IsDone && missing.IsDone);
        Assert.Equal("broken", Scenes.ActiveName);
        Assert.Equal(2, Errors.Count);
    }

    [Fact]
    public void A_persistent_object_becomes_a_root_and_keeps_its_tree()
    {
        Scenes.Define("empty", () => { });
        var parent = new SceneObject("parent");
        Probe kept = Probe.Add("kept", parent.Transform), below = Probe.Add("below", kept.Transform);
        EngineObject.Persist(kept.SceneObject);
        below.Transform.SetParent(null);
        Scenes.Load("empty");
        Step();
        Assert.True(parent == null);
        Assert.False(kept == null || below == null);
    }
}
