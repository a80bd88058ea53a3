using Xunit;

namespace Engine.Tests.Objects;

public sealed class BehaviourTests : WorldTest
{
    public BehaviourTests() => Probe.Calls.Clear();

    [Fact]
    public void Hooks_run_in_the_order_of_a_life()
    {
        Probe a = Probe.Add("a");
        Assert.Equal("a.created a.enabled", Probe.Take());
        Step();
        Assert.Equal("a.start a.frame a.late", Probe.Take());
        a.Enabled = false;
        Step();
        a.Enabled = true;
        Assert.Equal("a.disabled a.enabled", Probe.Take());
        Step();
        Assert.Equal("a.frame a.late", Probe.Take());
        EngineObject.Destroy(a);
        Assert.Equal("", Probe.Take());
        Step();
        Assert.Equal("a.disabled a.destroyed", Probe.Take());
    }

    [Fact]
    public void On_an_inactive_object_a_behaviour_is_created_but_neither_enabled_nor_started()
    {
        var parent = new SceneObject("parent");
        parent.SetActive(false);
        Probe a = Probe.Add("a", parent.Transform);
        Probe.Take();
        Probe b = a.SceneObject.AddComponent<Probe>();
        Step();
        Assert.Equal("a.created", Probe.Take());
        Assert.False(b.IsActiveAndEnabled);

        parent.SetActive(true);
        Assert.Equal("a.enabled a.enabled", Probe.Take());
        b.Enabled = false;
        parent.SetActive(false);
        Assert.Equal("a.disabled a.disabled", Probe.Take());
    }

    [Fact]
    public void A_hook_that_throws_stops_nothing_else()
    {
        string[] hooks = ["created", "enabled", "start", "frame", "late", "disabled", "destroyed"];
        var parent = new SceneObject("parent");
        parent.SetActive(false);
        Probe bad = Probe.Add("bad", parent.Transform), good = Probe.Add("good", parent.Transform);
        foreach (string hook in hooks)
            bad.On[hook] = () => throw new InvalidOperationException(hook);
        Probe.Take();
        parent.SetActive(true);
        Step();
        EngineObject.Destroy(parent);
        Step();
        Assert.Equal(
            "bad.enabled good.enabled bad.start good.start bad.frame good.frame bad.late good.late"
            + " bad.disabled good.disabled bad.destroyed good.destroyed", Probe.Take());
        Assert.Equal(hooks[1..].Select(hook => $"InvalidOperationException: {hook}"), Errors);
    }

    [Fact]
    public void Behaviours_that_come_during_a_pass_have_their_first_frame_in_the_next()
    {
        Probe a = Probe.Add("a");
        a.On["frame"] = () =>
        {
            a.On.Clear();
            Probe.Add("b");
        };
        Step();
        Assert.Equal("a.created a.enabled a.start a.frame b.created b.enabled a.late", Probe.Take());
        Step();
        Assert.Equal("b.start a.frame b.frame a.late b.late", Probe.Take());
    }

    [Theory]
    [InlineData("b off and on again: keeps its turn", "a.frame b.disabled b.enabled b.frame c.frame")]
    [InlineData("b off", "a.frame b.disabled c.frame")]
    [InlineData("b destroyed", "a.frame c.frame")]
    [InlineData("b destroyed now", "a.frame b.disabled b.destroyed c.frame")]
    [InlineData("parent destroyed now", "a.frame a.disabled b.disabled c.disabled a.destroyed b.destroyed c.destroyed")]
    [InlineData("parent off", "a.frame a.disabled b.disabled c.disabled")]
    public void What_a_frame_hook_does_to_others_holds_at_once(string what, string calls)
    {
        var parent = new SceneObject("parent");
        Probe a = Probe.Add("a", parent.Transform), b = Probe.Add("b", parent.Transform);
        Probe.Add("c", parent.Transform);
        Step();
        a.On["frame"] = () =>
        {
            if (what.StartsWith("b off", StringComparison.Ordinal))
                b.Enabled = false;
            if (what.Contains("on again"))
                b.Enabled = true;
            if (what == "b destroyed")
                EngineObject.Destroy(b);
            if (what == "b destroyed now")
                EngineObject.DestroyNow(b.SceneObject);
            if (what == "parent destroyed now")
                EngineObject.DestroyNow(parent);
            if (what == "parent off")
                parent.SetActive(false);
        };
        b.On["frame"] = () => { };
        Probe.Take();
        Step();
        string frame = Probe.Take();
        int late = frame.IndexOf(" a.late", StringComparison.Ordinal);
        if (late < 0)
            late = frame.IndexOf(" c.late", StringComparison.Ordinal);
        Assert.Equal(calls, late < 0 ? frame : frame[..late]);
    }

    [Fact]
    public void Hooks_may_undo_what_is_being_done()
    {
        var thing = new SceneObject("x");
        thing.SetActive(false);
        Probe first = thing.AddComponent<Probe>();
        thing.AddComponent<Probe>();
        Probe.Take();
        // The second never hears of an activation that the first took back.
        first.On["enabled"] = () => thing.SetActive(false);
        thing.SetActive(true);
        Assert.Equal("x.enabled x.disabled", Probe.Take());

        first.On["enabled"] = () => EngineObject.DestroyNow(thing);
        thing.SetActive(true);
        Assert.Equal("x.enabled x.disabled x.destroyed x.destroyed", Probe.Take());
        Assert.True(thing == null);
    }

    [Fact]
    public void Whatever_hooks_do_every_life_keeps_its_order()
    {
        for (int seed = 0; seed < 60; seed++)
        {
            var chaos = new Chaos(seed);
            for (int frame = 0; frame < 25; frame++)
            {
                chaos.BeginFrame();
                Step();
                chaos.CheckFrame();
            }
            chaos.End();
            Step();
            chaos.CheckLives();
        }
    }
}
