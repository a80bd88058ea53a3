/*
 * Checks what becomes of objects and components after Destroy, DestroyNow and a delayed Destroy:
 * when they equal null, when searches stop finding them, and when their last hooks run. The tests
 * build small trees, often from HookRecorder components, whose static list Calls gathers
 * "name.hook" entries. They advance the world with Step and compare the text from TakeCalls, which
 * also empties the list. Comparisons and searches react to Destroy at once, while the disabled and
 * destroyed hooks wait for the end of the frame; DestroyNow runs them before it returns.
 */
using Xunit;

namespace Engine.Tests.Objects;

public sealed class DestructionTests : WorldTest
{
    /// <summary>
    /// The list is static and outlives a test. xUnit creates a new instance of this class for each
    /// test, so each one starts with an empty list.
    /// </summary>
    public DestructionTests() => HookRecorder.Calls.Clear();

    [Fact]
    public void A_destroyed_object_and_its_descendants_equal_null_and_are_not_found()
    {
        var parent = new SceneObject("parent");
        HookRecorder recorder = HookRecorder.Create("a", parent.Transform);
        HookRecorder child = HookRecorder.Create("child", recorder.Transform);
        SceneObject destroyed = recorder.SceneObject;
        destroyed.Tag = "tagged";

        EngineObject.Destroy(destroyed);

        // The engine's own equality operator reports a destroyed object as null, although the C#
        // reference still points to it. That is why members can still be read through child and
        // destroyed below.
        Assert.True(destroyed == null);
        Assert.True(recorder == null);
        Assert.True(child == null);
        Assert.True(child!.SceneObject == null);
        Assert.True(child.Transform == null);
        // No Step has run yet, so the tree and the searches must drop the object before its last
        // hooks run.
        Assert.Equal(0, parent.Transform.ChildCount);
        Assert.Null(SceneObject.Find("a"));
        Assert.Null(SceneObject.Find("parent/a"));
        Assert.Null(SceneObject.FindTagged("tagged"));
        Assert.Null(SceneObject.FindComponent<HookRecorder>());
        Assert.Null(destroyed!.GetComponent<HookRecorder>());
        Assert.False(destroyed.ActiveInHierarchy);
    }

    [Fact]
    public void A_destroyed_object_is_safe_to_use_until_the_end_of_the_frame()
    {
        var parent = new SceneObject("parent");
        parent.Transform.Position = new(1, 2, 3);
        HookRecorder recorder = HookRecorder.Create("a", parent.Transform);
        HookRecorder child = HookRecorder.Create("child", recorder.Transform);
        SceneObject destroyed = recorder.SceneObject;
        Vector3 position = child.Transform.Position;
        Step();
        // Drops the hooks of the creation and the first frame, so that the texts below hold only
        // what follows the destruction.
        HookRecorder.TakeCalls();
        EngineObject.Destroy(destroyed);
        EngineObject.Destroy(destroyed);

        // None of this has an effect, except that a new component is created and destroyed at once.
        destroyed.SetActive(false);
        destroyed.SetActive(true);
        recorder.Enabled = false;
        child.Transform.SetParent(parent.Transform);
        Assert.Equal(position, child.Transform.Position);
        // The new recorder runs its created hook but is never enabled. So its destroyed hook comes
        // at the end of the frame without a disabled hook before it.
        HookRecorder added = destroyed.AddComponent<HookRecorder>();
        Assert.True(added == null);
        Assert.Equal("a.created", HookRecorder.TakeCalls());

        // The new component has the same name as its object, so "a" is destroyed twice.
        Step();
        // Both disabled hooks run before the first destroyed hook, and the parent comes before its
        // child. The second call of Destroy adds nothing.
        Assert.Equal("a.disabled child.disabled a.destroyed a.destroyed child.destroyed", HookRecorder.TakeCalls());
        Assert.Throws<InvalidOperationException>(() => destroyed.AddComponent<HookRecorder>());
    }

    [Fact]
    public void A_destroyed_component_is_not_found_and_its_object_stays()
    {
        HookRecorder destroyed = HookRecorder.Create("a");
        SceneObject owner = destroyed.SceneObject;
        EngineObject.Destroy(destroyed);
        Assert.Null(owner.GetComponent<HookRecorder>());
        Assert.Empty(owner.GetComponents<Behaviour>());

        // The destroyed recorder hasn't run its last hook yet, but GetOrAdd must already ignore it
        // and create another.
        HookRecorder added = owner.GetOrAdd<HookRecorder>();
        Assert.NotSame(destroyed, added);
        Step();
        Assert.Same(added, owner.GetComponent<Behaviour>());

        // Only the transform remains.
        EngineObject.DestroyNow(added);
        Assert.Same(owner.Transform, Assert.Single(owner.GetComponents<Component>()));
    }

    [Fact]
    public void DestroyNow_runs_the_last_hooks_of_an_object_and_its_descendants_before_it_returns()
    {
        HookRecorder parent = HookRecorder.Create("parent");
        // This child runs its disabled hook here, before the list is emptied, so only its
        // destroyed hook is left for DestroyNow.
        HookRecorder.Create("inactive", parent.Transform).SceneObject.SetActive(false);
        HookRecorder.TakeCalls();

        EngineObject.DestroyNow(parent.SceneObject);
        Assert.Equal("parent.disabled parent.destroyed inactive.destroyed", HookRecorder.TakeCalls());

        Step();
        Assert.Equal("", HookRecorder.TakeCalls());
    }

    [Fact]
    public void A_delayed_destruction_uses_game_time_and_also_works_for_inactive_objects()
    {
        HookRecorder recorder = HookRecorder.Create("a");
        EngineObject.Destroy(recorder.SceneObject, delay: 1);
        recorder.SceneObject.SetActive(false);

        // At half speed, the delay of one second takes two seconds of real time.
        Time.Scale = 0.5f;
        // Three steps give 3 × 0.5 × 0.5 = 0.75 seconds of game time, which is less than the
        // delay. The fourth reaches 1 second.
        Step(3, seconds: 0.5f);
        Assert.False(recorder == null);
        Step(1, seconds: 0.5f);
        Assert.True(recorder == null);
        // The text also holds the earlier hooks of the creation and of SetActive, so only its end
        // is compared.
        Assert.EndsWith("a.destroyed", HookRecorder.TakeCalls(), StringComparison.Ordinal);
    }

    [Fact]
    public void A_transform_can_only_be_destroyed_with_its_object()
    {
        var owner = new SceneObject("x");

        // The request is refused with one logged error rather than an exception.
        EngineObject.Destroy(owner.Transform);

        Assert.False(owner.Transform == null);
        Assert.Single(Errors);
    }
}
