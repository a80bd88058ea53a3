/*
 * Checks when the hooks of behaviours run: on creation, on switching objects or behaviours on and
 * off, in frames and on destruction, also when a hook throws or changes other objects. The tests
 * build objects with HookRecorder components, advance the world with Step and compare the text
 * from TakeCalls, which holds the calls since the previous take as "name.hook", in the order in
 * which they ran. Actions given to a recorder run inside the hook they are named after. The list
 * of calls is static and thus shared by the tests.
 */
using Xunit;

namespace Engine.Tests.Objects;

public sealed class BehaviourTests : WorldTest
{
    /// <summary>
    /// xUnit creates a new instance for each test, so this runs before each one. Calls can be left
    /// over, as the test of changes by a frame hook reads the list without taking from it.
    /// </summary>
    public BehaviourTests() => HookRecorder.Calls.Clear();

    [Fact]
    public void Hooks_run_in_their_order_from_creation_to_destruction()
    {
        HookRecorder a = HookRecorder.Create("a");
        Assert.Equal("a.created a.enabled", HookRecorder.TakeCalls());
        Step();
        Assert.Equal("a.start a.frame a.late", HookRecorder.TakeCalls());

        // A behaviour that is enabled again doesn't start again.
        a.Enabled = false;
        // This step runs while the behaviour is disabled and must add nothing between the two
        // calls expected below.
        Step();
        a.Enabled = true;
        Assert.Equal("a.disabled a.enabled", HookRecorder.TakeCalls());
        Step();
        Assert.Equal("a.frame a.late", HookRecorder.TakeCalls());

        // The last hooks run at the end of the frame.
        EngineObject.Destroy(a);
        Assert.Equal("", HookRecorder.TakeCalls());
        Step();
        Assert.Equal("a.disabled a.destroyed", HookRecorder.TakeCalls());
    }

    [Fact]
    public void A_behaviour_on_an_inactive_object_is_created_but_not_enabled_or_started()
    {
        var parent = new SceneObject("parent");
        parent.SetActive(false);
        HookRecorder first = HookRecorder.Create("a", parent.Transform);
        Assert.Equal("a.created", HookRecorder.TakeCalls());
        // The second recorder sits on the same object, so its calls are also named "a", and only
        // their number shows whether one or both behaviours ran a hook.
        HookRecorder second = first.SceneObject.AddComponent<HookRecorder>();
        Step();
        Assert.Equal("a.created", HookRecorder.TakeCalls());
        Assert.False(second.IsActiveAndEnabled);

        parent.SetActive(true);
        Assert.Equal("a.enabled a.enabled", HookRecorder.TakeCalls());

        // The second behaviour is already disabled when the parent is deactivated.
        second.Enabled = false;
        Assert.Equal("a.disabled", HookRecorder.TakeCalls());
        parent.SetActive(false);
        Assert.Equal("a.disabled", HookRecorder.TakeCalls());
    }

    [Fact]
    public void An_exception_in_a_hook_does_not_stop_other_hooks()
    {
        string[] hooks = ["created", "enabled", "start", "frame", "late", "disabled", "destroyed"];
        var parent = new SceneObject("parent");
        parent.SetActive(false);
        HookRecorder failing = HookRecorder.Create("failing", parent.Transform);
        HookRecorder.Create("good", parent.Transform);
        foreach (string hook in hooks)
            failing.Actions[hook] = () => throw new InvalidOperationException(hook);
        // Drops the two creation calls, which ran although the parent is inactive.
        HookRecorder.TakeCalls();

        parent.SetActive(true);
        Step();
        // The objects are still there until the next step ends, which is when the disabled and
        // destroyed hooks run.
        EngineObject.Destroy(parent);
        Step();

        // The failing calls are listed too, because the recorder notes a call before its action
        // throws.
        Assert.Equal(
            "failing.enabled good.enabled failing.start good.start failing.frame good.frame failing.late good.late"
            + " failing.disabled good.disabled failing.destroyed good.destroyed", HookRecorder.TakeCalls());
        // The creation hook had already run when the test set its action.
        Assert.Equal(hooks[1..].Select(hook => $"InvalidOperationException: {hook}"), Errors);
    }

    [Fact]
    public void A_behaviour_that_a_frame_hook_creates_starts_in_the_next_frame()
    {
        HookRecorder a = HookRecorder.Create("a");
        a.Actions["frame"] = () =>
        {
            // Without this, the hook would create one more behaviour in the second step as well,
            // and the calls expected there would no longer match.
            a.Actions.Clear();
            HookRecorder.Create("b");
        };

        Step();
        // The new behaviour is created and enabled at once, inside the running frame hook, but it
        // gets neither a start, a frame nor a late hook in this step.
        Assert.Equal("a.created a.enabled a.start a.frame b.created b.enabled a.late", HookRecorder.TakeCalls());
        Step();
        // Start hooks come before the frame hooks of all behaviours, so b.start even precedes the
        // frame of the older one.
        Assert.Equal("b.start a.frame b.frame a.late b.late", HookRecorder.TakeCalls());
    }

    /// <summary>What the frame hook of the first of three behaviours does to the second one or to their parent.</summary>
    public enum Change { DisableAndEnable, Disable, Destroy, DestroyObjectNow, DestroyParentNow, DeactivateParent }

    [Theory]
    [InlineData(Change.DisableAndEnable, "a.frame b.disabled b.enabled b.frame c.frame")]
    [InlineData(Change.Disable, "a.frame b.disabled c.frame")]
    [InlineData(Change.Destroy, "a.frame c.frame")]
    [InlineData(Change.DestroyObjectNow, "a.frame b.disabled b.destroyed c.frame")]
    [InlineData(Change.DestroyParentNow,
        "a.frame a.disabled b.disabled c.disabled a.destroyed b.destroyed c.destroyed")]
    [InlineData(Change.DeactivateParent, "a.frame a.disabled b.disabled c.disabled")]
    public void Changes_by_a_frame_hook_take_effect_before_the_next_frame_hook(Change change, string expectedCalls)
    {
        var parent = new SceneObject("parent");
        HookRecorder a = HookRecorder.Create("a", parent.Transform), b = HookRecorder.Create("b", parent.Transform);
        HookRecorder.Create("c", parent.Transform);
        // Gets the start hooks out of the way, so that the tested step begins with a.frame.
        Step();
        a.Actions["frame"] = Apply;
        HookRecorder.TakeCalls();

        Step();

        // Late hooks follow the frame hooks, so this keeps what ran up to then. For Change.Destroy
        // the result is "a.frame c.frame", because the last hooks of the destroyed behaviour wait
        // for the end of the frame and fall behind the cut.
        IEnumerable<string> callsBeforeLateHooks =
            HookRecorder.Calls.TakeWhile(call => !call.EndsWith(".late", StringComparison.Ordinal));
        Assert.Equal(expectedCalls, string.Join(' ', callsBeforeLateHooks));

        void Apply()
        {
            switch (change)
            {
                case Change.DisableAndEnable:
                    b.Enabled = false;
                    b.Enabled = true;
                    break;
                case Change.Disable: b.Enabled = false; break;
                case Change.Destroy: EngineObject.Destroy(b); break;
                case Change.DestroyObjectNow: EngineObject.DestroyNow(b.SceneObject); break;
                case Change.DestroyParentNow: EngineObject.DestroyNow(parent); break;
                case Change.DeactivateParent: parent.SetActive(false); break;
            }
        }
    }

    [Fact]
    public void A_hook_can_undo_the_change_that_called_it()
    {
        var owner = new SceneObject("x");
        owner.SetActive(false);
        HookRecorder first = owner.AddComponent<HookRecorder>();
        owner.AddComponent<HookRecorder>();
        HookRecorder.TakeCalls();

        // The second behaviour is never enabled, because the first one deactivates the object again.
        first.Actions["enabled"] = () => owner.SetActive(false);
        owner.SetActive(true);
        Assert.Equal("x.enabled x.disabled", HookRecorder.TakeCalls());

        // The previous action left the object inactive, so activating it calls the enabled hook
        // once more, now with the new action.
        first.Actions["enabled"] = () => EngineObject.DestroyNow(owner);
        owner.SetActive(true);
        // Both behaviours are destroyed, but only the first one had been enabled, hence one
        // x.disabled and two x.destroyed.
        Assert.Equal("x.enabled x.disabled x.destroyed x.destroyed", HookRecorder.TakeCalls());
        // The variable still holds its reference; the engine's == operator reports a destroyed
        // object as null. Assert.Null would look at the reference itself and fail.
        Assert.True(owner == null);
    }

    [Fact]
    public void Hooks_run_in_their_order_even_if_they_change_other_objects_at_random()
    {
        // 60 seeds with 25 frames each make 1500 checked frames. The seeds run one after another
        // in the same world, so each ends with DestroyAll and one more step before the next
        // begins.
        const int SEEDS = 60, FRAMES = 25;
        for (int seed = 0; seed < SEEDS; seed++)
        {
            var actions = new RandomHookActions(seed);
            for (int frame = 0; frame < FRAMES; frame++)
            {
                actions.BeginFrame();
                Step();
                actions.CheckFrame();
            }
            actions.DestroyAll();
            Step();
            // Each behaviour must be created, enabled, started, run in frames, disabled and destroyed, in this order.
            actions.CheckOrder();
        }
    }
}
