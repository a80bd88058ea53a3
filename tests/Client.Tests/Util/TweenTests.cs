using System.Numerics;
using Engine;
using Kestrun.Game;
using Xunit;

namespace Kestrun.Tests.Util;

public class TweenTests : WorldTest
{
    private readonly TweenManager mManager = TweenManager.Instance;
    private readonly List<string> mCalls = [];

    private T Create<T>(TweenType type) where T : BaseTween => (T)mManager.CreateTween(type)!;

    private void Pass(float seconds = 0.1f) => Step(1, seconds);

    private PositionTween Move(float time, Vector3 to = default)
    {
        PositionTween tween = Create<PositionTween>(TweenType.Position);
        tween.SetParam(Vector3.Zero, to == default ? Vector3.UnitX : to, time, EaseType.Linear);
        tween.onChange = point => mCalls.Add($"{point.X:0.##}");
        tween.onFinish = () => mCalls.Add("end");
        return tween;
    }

    [Fact]
    public void A_position_goes_to_its_end_and_reports_it_once()
    {
        mManager.ExecuteTween(Move(1));
        Pass(0.25f);
        Pass(0.5f);
        Pass(0.5f);
        Pass();
        Pass();
        Assert.Equal(["0", "0.25", "0.75", "1", "end"], mCalls);
    }

    [Fact]
    public void A_tween_without_a_duration_ends_where_it_should()
    {
        mManager.ExecuteTween(Move(0));
        Pass();
        Assert.Equal(["1", "end"], mCalls);
    }

    [Theory]
    [InlineData(0, 3)]
    [InlineData(-2, 3)]
    [InlineData(2, 3)]
    [InlineData(5, 3)]
    [InlineData(-2, -1)]
    [InlineData(0, -1)]
    public void A_throw_rises_to_its_height_and_lands_on_its_end(float endY, float height)
    {
        PositionTween tween = Create<PositionTween>(TweenType.Position);
        tween.SetParam(new(0, 10, 0), new(4, 10 + endY, 0), 1, EaseType.Linear);
        tween.SetDropTweenParam(height);
        List<Vector3> points = [];
        tween.onChange = points.Add;
        mManager.ExecuteTween(tween);
        for (int i = 0; i < 100; i++)
            Pass(0.00999f);

        Assert.Equal(10 + endY, points[^1].Y, 0.1f);
        Assert.Equal(10 + Math.Max(0, Math.Max(height, endY)), points.Max(p => p.Y), 0.01f);
        Pass();
        Assert.Equal(new(4, 10 + endY, 0), points[^1]);
    }

    [Theory]
    [InlineData(JumpTweenType.Up, 0, 3)]
    [InlineData(JumpTweenType.Down, -9.8f, -4.9f)]
    public void A_jump_leads_to_its_end(JumpTweenType type, float gravity, float endY)
    {
        JumpTween tween = Create<JumpTween>(TweenType.Jump);
        tween.SetParam(Vector3.Zero, new(2, endY, 4), 1, type, gravity);
        Vector3 last = default;
        tween.onChange = point => last = point;
        mManager.ExecuteTween(tween);
        Pass(0.9999f);
        Assert.True(Vector3.Distance(new(2, endY, 4), last) < 0.01f, $"{last}");
    }

    [Fact]
    public void A_material_changes_as_long_as_it_is_there()
    {
        var material = new Material(Shader.Find("Engine/Lit"));
        MaterialTween tween = Create<MaterialTween>(TweenType.Material);
        tween.SetParam(material, "_RimWidth", 1, 3, 1, EaseType.Linear);
        TweenHandle handle = mManager.ExecuteTween(tween);
        Pass(0.5f);
        Assert.Equal(2, material.GetFloat("_RimWidth"), 0.001f);
        EngineObject.DestroyNow(material);
        Pass();
        Assert.False(handle.IsRunning);
    }

    [Fact]
    public void A_sequence_runs_one_after_the_other()
    {
        SequenceTween sequence = Create<SequenceTween>(TweenType.Sequence);
        sequence.AppendInterval(0.5f);
        sequence.AppendCallback(args => mCalls.Add($"call {args[0]} {args[1]}"), "a", 2);
        sequence.AppendOneParamCallback(args => mCalls.Add($"call {((int[])args[0]!).Length}"), new int[3]);
        sequence.onFinish = () => mCalls.Add("end");
        mManager.ExecuteTween(sequence);
        Pass(0.4f);
        Pass(0.2f);
        Assert.Empty(mCalls);
        Pass();
        Assert.Equal(["call a 2"], mCalls);
        Pass();
        Pass();
        Assert.Equal(["call a 2", "call 3"], mCalls);
        Pass();
        Assert.Equal(["call a 2", "call 3", "end"], mCalls);
    }

    [Fact]
    public void Parallel_tweens_end_one_step_after_the_last()
    {
        ParallelTween parallel = Create<ParallelTween>(TweenType.Parallel);
        parallel.AppendInterval(0.1f);
        parallel.AppendInterval(0.5f);
        TweenHandle handle = mManager.ExecuteTween(parallel);
        Pass(0.6f);
        Assert.True(handle.IsRunning);
        Pass();
        Assert.False(handle.IsRunning);

        ParallelTween calls = Create<ParallelTween>(TweenType.Parallel);
        calls.AppendCallback(_ => { });
        calls.AppendCallback(_ => { });
        mManager.ExecuteTween(calls);
        Assert.True(calls.finished);
    }

    [Fact]
    public void A_tween_stopped_and_started_again_is_stepped_once_a_frame()
    {
        PositionTween tween = Move(1);
        mManager.ExecuteTween(tween);
        tween.Stop();
        mManager.ExecuteTween(tween);
        mManager.ExecuteTween(tween);
        mCalls.Clear();
        Pass(0.5f);
        Assert.Equal(["0.5"], mCalls);
    }

    [Fact]
    public void A_former_owner_cant_touch_what_others_use_by_now()
    {
        PositionTween tween = Move(0.1f);
        TweenHandle former = mManager.ExecuteTween(tween);
        Pass(0.2f);
        Pass();
        mManager.ExecuteTween(tween);
        Assert.Equal(1, CountErrors("A Position tween was executed after it had gone back to its pool."));

        PositionTween again = Move(1);
        Assert.Same(tween, again);
        TweenHandle present = mManager.ExecuteTween(again);
        former.Stop();
        Assert.True(present.IsRunning);
        Assert.Null(former.Tween);
        present.Stop();
        Assert.False(present.IsRunning);
    }

    [Fact]
    public void A_callback_that_throws_stops_nothing_else()
    {
        mManager.ExecuteTween(Move(1));
        SequenceTween broken = Create<SequenceTween>(TweenType.Sequence);
        broken.AppendInterval(0.1f);
        broken.AppendCallback(_ => throw new InvalidOperationException("broken"));
        broken.AppendCallback(_ => mCalls.Add("after"));
        mManager.ExecuteTween(broken);
        mCalls.Clear();
        for (int i = 0; i < 5; i++)
            Pass(0.15f);

        Assert.Equal(["0.15", "0.3", "0.45", "0.6", "0.75", "after"], mCalls.Order());
        Assert.Equal(1, CountErrors("InvalidOperationException: broken"));
    }

    [Fact]
    public void A_scene_change_in_the_middle_of_a_step_ends_all_tweens_without_their_finish_calls()
    {
        mManager.ExecuteTween(Move(10));
        SequenceTween change = Create<SequenceTween>(TweenType.Sequence);
        change.AppendInterval(0.05f);
        change.AppendCallback(_ => mManager.DoChangeBefore());
        change.AppendCallback(_ => mCalls.Add("never"));
        mManager.ExecuteTween(change);
        mCalls.Clear();
        for (int i = 0; i < 5; i++)
            Pass();
        Assert.Equal(["0.01"], mCalls);
    }

    [Fact]
    public void A_pool_that_is_full_lets_go_of_what_comes_back()
    {
        List<BaseTween> tweens = [.. Enumerable.Range(0, 201).Select(_ => mManager.CreateTween(TweenType.Callback)!)];
        tweens.ForEach(mManager.CollectTween);
        Assert.Same(tweens[199], mManager.CreateTween(TweenType.Callback));
        Assert.Null(mManager.CreateTween((TweenType)8));
    }

    [Theory]
    [InlineData(EaseType.InQuad, 0.25f, 1.625f)]
    [InlineData(EaseType.OutCubic, 0.25f, 6.78125f)]
    [InlineData(EaseType.InOutQuint, 0.25f, 1.15625f)]
    [InlineData(EaseType.InOutSine, 0.5f, 6)]
    [InlineData(EaseType.InExpo, 0, 1.009765625f)]
    [InlineData(EaseType.OutCirc, 0.5f, 9.660254f)]
    [InlineData((EaseType)22, 0.5f, 1)]
    public void Curves_lead_from_start_to_end(EaseType type, float factor, float expected) =>
        Assert.Equal(expected, TweenUtil.EaseValue(type, 1, 11, factor * 4, 4), 0.0001f);

    [Fact]
    public void Stepping_allocates_nothing()
    {
        float sum = 0;
        for (int i = 0; i < 20; i++)
        {
            PositionTween tween = Create<PositionTween>(TweenType.Position);
            tween.SetParam(Vector3.Zero, Vector3.One, 1e6f, EaseType.InOutSine);
            tween.onChange = point => sum += point.X;
            mManager.ExecuteTween(tween);
        }
        Allocations.AssertNone(mManager.Loop);
    }
}
