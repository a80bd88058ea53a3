/*
 * Checks how Scenes.Load replaces the active scene: a load that is requested during a frame takes
 * effect at its end, when the old objects are destroyed, the function given to Scenes.Define
 * creates the new ones, and Loaded is raised. Each test defines its scenes first, requests a load,
 * and calls Step to let it happen. Objects marked with Persist must survive the change, and
 * failing or unknown scenes must still finish their requests.
 */
using Xunit;

namespace Engine.Tests.Objects;

public sealed class SceneTests : WorldTest
{
    public SceneTests() => HookRecorder.Calls.Clear();

    [Fact]
    public void A_scene_changes_at_the_end_of_the_frame()
    {
        Scenes.Define("town", () => HookRecorder.Create("new"));
        Scenes.Loaded += name => HookRecorder.Calls.Add($"loaded:{name}");
        HookRecorder old = HookRecorder.Create("old");
        HookRecorder persistent = HookRecorder.Create("persistent", old.Transform);
        // The persistent object is a child of "old", which goes away with its scene, so it must
        // not be destroyed along with its parent.
        EngineObject.Persist(persistent);
        Step();
        HookRecorder.TakeCalls();

        AsyncRequest? request = null;
        // The load is requested in the middle of a frame. The other frame hook and both late hooks
        // must still run before the old scene goes.
        old.Actions["frame"] = () => request = Scenes.Load("town");
        Step();
        Assert.Equal(
            "old.frame persistent.frame old.late persistent.late"
            + " old.disabled old.destroyed new.created new.enabled loaded:town", HookRecorder.TakeCalls());
        Assert.Equal("town", Scenes.ActiveName);
        Assert.True(request!.IsDone);

        Step();
        // The new object was created after the last frame hooks, so it starts only now, and its
        // start hook precedes the frame hooks of older objects too.
        Assert.Equal("new.start persistent.frame new.frame persistent.late new.late", HookRecorder.TakeCalls());
    }

    [Fact]
    public void The_name_of_the_new_scene_is_set_before_Loaded_is_raised()
    {
        Scenes.Define("town", () => { });
        string? activeName = null;
        Scenes.Loaded += _ => activeName = Scenes.ActiveName;

        Scenes.Load("town");
        Step();

        Assert.Equal("town", activeName);
    }

    [Fact]
    public void Requests_for_failing_and_missing_scenes_finish_with_an_error_in_the_log()
    {
        Scenes.Define("failing", () => throw new InvalidOperationException("x"));
        var notFound = new List<string>();
        Scenes.NotFound += notFound.Add;

        // Both requests are pending in the same frame, so the exception of the first must not keep
        // the second from being finished.
        AsyncRequest failing = Scenes.Load("failing"), missing = Scenes.Load("missing");
        Step();

        Assert.True(failing.IsDone);
        Assert.True(missing.IsDone);
        // A scene is active even if its creation has failed, but a missing scene changes nothing.
        Assert.Equal("failing", Scenes.ActiveName);
        Assert.Equal(["missing"], notFound);
        Assert.Equal(2, Errors.Count);
    }

    [Fact]
    public void A_persistent_object_and_its_child_stay_when_the_scene_changes()
    {
        Scenes.Define("empty", () => { });
        var parent = new SceneObject("parent");
        HookRecorder persistent = HookRecorder.Create("persistent", parent.Transform);
        HookRecorder child = HookRecorder.Create("child", persistent.Transform);
        EngineObject.Persist(persistent.SceneObject);
        // The child becomes a root too, and remains persistent.
        child.Transform.SetParent(null);

        Scenes.Load("empty");
        Step();

        Assert.True(parent == null);
        Assert.False(persistent == null);
        Assert.False(child == null);
    }
}
