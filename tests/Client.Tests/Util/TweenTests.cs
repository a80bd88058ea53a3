using System.Numerics;
using Engine;
using Kestrun.Game;
using Xunit;

namespace Kestrun.Tests.Util;

public class TweenTests : WorldTest
{
    private readonly TweenManager mManager = TweenManager.Instance;
    /// <summary>The callbacks that were called, in their order.</summary>
    private readonly List<string> mCalls = [];

    private T Create<T>(TweenType type) where T : BaseTween => (T)mManager.CreateTween(type)!;

    private void RunFrame(float seconds = 0.1f) => Step(1, seconds);

    /// <summary>
    /// Creates a tween that moves a point along x from 0 to 1. It adds each x and the final "end" to the list of calls.
    /// </summary>
    private PositionTween CreateMove(float time)
    {
        PositionTween tween = Create<PositionTween>(TweenType.Position);
        tween.SetParam(Vector3.Zero, Vector3.UnitX, time, EaseType.Linear);
        tween.onChange = point => mCalls.Add($"{point.X:0.##}");
        tween.onFinish = () => mCalls.Add("end");
        return tween;
    }

    [Fact]
    public void A_position_tween_reports_its_end_position_once()
    {
        mManager.ExecuteTween(CreateMove(time: 1));

        RunFrame(0.25f);
        RunFrame(0.5f);
        RunFrame(0.5f);
        RunFrame();
        RunFrame();

        Assert.Equal(["0", "0.25", "0.75", "1", "end"], mCalls);
    }

    [Fact]
    public void A_tween_without_a_duration_goes_to_its_end_position_at_once()
    {
        mManager.ExecuteTween(CreateMove(time: 0));
        RunFrame();

        Assert.Equal(["1", "end"], mCalls);
    }

    [Theory]
    [InlineData(0, 3)]
    [InlineData(-2, 3)]
    [InlineData(2, 3)]
    // The end is higher than the height of the throw, so the point only rises.
    [InlineData(5, 3)]
    // With a negative height, the point only falls.
    [InlineData(-2, -1)]
    [InlineData(0, -1)]
    public void A_throw_rises_to_its_height_and_lands_at_its_end_position(float rise, float height)
    {
        Vector3 start = new(0, 10, 0);
        Vector3 end = new(4, start.Y + rise, 0);
        PositionTween tween = Create<PositionTween>(TweenType.Position);
        tween.SetParam(start, end, 1, EaseType.Linear);
        tween.SetDropTweenParam(height);
        List<Vector3> points = [];
        tween.onChange = points.Add;

        // Stop just before the end, to see whether the throw leads there without a jump.
        mManager.ExecuteTween(tween);
        for (int i = 0; i < 100; i++)
            RunFrame(0.00999f);
        float highestY = start.Y + Math.Max(0, Math.Max(height, rise));
        Assert.Equal(highestY, points.Max(p => p.Y), 0.01f);
        Assert.Equal(end.Y, points[^1].Y, 0.1f);

        RunFrame();
        Assert.Equal(end, points[^1]);
    }

    [Theory]
    [InlineData(JumpTweenType.Up, 0, 3)]
    // With this gravity, a fall from a height of 4.9 metres takes one second.
    [InlineData(JumpTweenType.Down, -9.8f, -4.9f)]
    public void A_jump_leads_to_its_end_position(JumpTweenType type, float gravity, float endY)
    {
        Vector3 end = new(2, endY, 4);
        JumpTween tween = Create<JumpTween>(TweenType.Jump);
        tween.SetParam(Vector3.Zero, end, time: 1, type, gravity);
        Vector3 position = default;
        tween.onChange = point => position = point;

        mManager.ExecuteTween(tween);
        // The tween doesn't report its end position, so check the position just before the end.
        RunFrame(0.9999f);

        Assert.True(Vector3.Distance(end, position) < 0.01f, $"{position}");
    }

    [Fact]
    public void A_material_tween_changes_its_material_until_the_material_is_destroyed()
    {
        var material = new Material(Shader.Find("Engine/Lit"));
        MaterialTween tween = Create<MaterialTween>(TweenType.Material);
        tween.SetParam(material, "_RimWidth", from: 1, to: 3, time: 1, EaseType.Linear);
        TweenHandle handle = mManager.ExecuteTween(tween);

        RunFrame(0.5f);
        Assert.Equal(2, material.GetFloat("_RimWidth"), 0.001f);

        // The tween would take another half second.
        EngineObject.DestroyNow(material);
        RunFrame();
        Assert.False(handle.IsRunning);
    }

    [Fact]
    public void A_sequence_runs_its_tweens_one_after_the_other()
    {
        SequenceTween sequence = Create<SequenceTween>(TweenType.Sequence);
        sequence.AppendInterval(0.5f);
        sequence.AppendCallback(args => mCalls.Add($"call {args[0]} {args[1]}"), "a", 2);
        sequence.AppendOneParamCallback(args => mCalls.Add($"call {((int[])args[0]!).Length}"), new int[3]);
        sequence.onFinish = () => mCalls.Add("end");
        mManager.ExecuteTween(sequence);

        // The pause ends in the second frame, and the first call follows one frame later.
        RunFrame(0.4f);
        RunFrame(0.2f);
        Assert.Empty(mCalls);

        RunFrame();
        Assert.Equal(["call a 2"], mCalls);

        RunFrame();
        Assert.Equal(["call a 2", "call 3"], mCalls);

        // The sequence finishes in the next frame, and calls onFinish in the one after that.
        RunFrame();
        Assert.Equal(["call a 2", "call 3"], mCalls);
        RunFrame();
        Assert.Equal(["call a 2", "call 3", "end"], mCalls);
    }

    [Fact]
    public void A_parallel_tween_ends_one_frame_after_its_last_child()
    {
        ParallelTween parallel = Create<ParallelTween>(TweenType.Parallel);
        parallel.AppendInterval(0.1f);
        parallel.AppendInterval(0.5f);
        TweenHandle handle = mManager.ExecuteTween(parallel);

        RunFrame(0.6f);
        Assert.True(handle.IsRunning);

        RunFrame();
        Assert.False(handle.IsRunning);
    }

    [Fact]
    public void A_parallel_tween_that_only_calls_functions_ends_when_it_starts()
    {
        ParallelTween calls = Create<ParallelTween>(TweenType.Parallel);
        calls.AppendCallback(_ => { });
        calls.AppendCallback(_ => { });

        mManager.ExecuteTween(calls);

        Assert.True(calls.finished);
    }

    [Fact]
    public void A_tween_that_is_started_several_times_is_updated_once_in_each_frame()
    {
        PositionTween tween = CreateMove(time: 1);
        mManager.ExecuteTween(tween);
        tween.Stop();
        mManager.ExecuteTween(tween);
        mManager.ExecuteTween(tween);

        // Ignore the positions that were reported at the start.
        mCalls.Clear();
        RunFrame(0.5f);

        Assert.Equal(["0.5"], mCalls);
    }

    [Fact]
    public void A_finished_tween_cant_be_controlled_by_its_previous_owner()
    {
        PositionTween tween = CreateMove(time: 0.1f);
        TweenHandle oldHandle = mManager.ExecuteTween(tween);
        RunFrame(0.2f);
        RunFrame();

        // The tween is in its pool now, so it can't be started.
        mManager.ExecuteTween(tween);
        Assert.Equal(1, CountErrors("A Position tween was executed after it had gone back to its pool."));

        // Other code gets the same tween. The old handle has no effect on it.
        PositionTween reused = CreateMove(time: 1);
        Assert.Same(tween, reused);
        TweenHandle newHandle = mManager.ExecuteTween(reused);
        oldHandle.Stop();
        Assert.True(newHandle.IsRunning);
        Assert.Null(oldHandle.Tween);

        newHandle.Stop();
        Assert.False(newHandle.IsRunning);
    }

    [Fact]
    public void A_callback_that_throws_an_exception_stops_neither_its_sequence_nor_other_tweens()
    {
        mManager.ExecuteTween(CreateMove(time: 1));
        SequenceTween sequence = Create<SequenceTween>(TweenType.Sequence);
        sequence.AppendInterval(0.1f);
        sequence.AppendCallback(_ => throw new InvalidOperationException("broken"));
        sequence.AppendCallback(_ => mCalls.Add("next callback"));
        mManager.ExecuteTween(sequence);

        mCalls.Clear();
        for (int i = 0; i < 5; i++)
            RunFrame(0.15f);

        // The move adds its position in each frame.
        Assert.Equal(["0.15", "0.3", "0.45", "0.6", "0.75", "next callback"], mCalls.Order());
        Assert.Equal(1, CountErrors("InvalidOperationException: broken"));
    }

    [Fact]
    public void A_change_of_scene_during_an_update_ends_all_tweens_without_calling_onFinish()
    {
        mManager.ExecuteTween(CreateMove(time: 10));
        SequenceTween change = Create<SequenceTween>(TweenType.Sequence);
        change.AppendInterval(0.05f);
        change.AppendCallback(_ => mManager.DoChangeBefore());
        change.AppendCallback(_ => mCalls.Add("after the change"));
        mManager.ExecuteTween(change);

        mCalls.Clear();
        for (int i = 0; i < 5; i++)
            RunFrame();

        // The move takes 10 seconds. After the first frame of 0.1 seconds, the point is at 0.01, and the pause is over. The
        // scene changes in the second frame, before the move is updated again.
        Assert.Equal(["0.01"], mCalls);
    }

    [Fact]
    public void A_full_pool_keeps_no_more_tweens()
    {
        const int MAX_POOL_COUNT = 200;
        List<BaseTween> tweens = [];
        for (int i = 0; i < MAX_POOL_COUNT + 1; i++)
            tweens.Add(mManager.CreateTween(TweenType.Callback)!);

        tweens.ForEach(mManager.CollectTween);

        // The pool returns the tween that it has kept last.
        Assert.Same(tweens[MAX_POOL_COUNT - 1], mManager.CreateTween(TweenType.Callback));
    }

    [Fact]
    public void An_unknown_type_of_tween_cant_be_created() => Assert.Null(mManager.CreateTween((TweenType)8));

    [Theory]
    [InlineData(EaseType.InQuad, 0.25f, 0.25f * 0.25f)]
    [InlineData(EaseType.OutCubic, 0.25f, 1 - 0.75f * 0.75f * 0.75f)]
    // At a quarter of the time, the first half of the curve is half over: 0.5 to the power of 5, divided by 2.
    [InlineData(EaseType.InOutQuint, 0.25f, 1 / 32f / 2)]
    [InlineData(EaseType.InOutSine, 0.5f, 0.5f)]
    // This curve begins at 2 to the power of -10, not at 0.
    [InlineData(EaseType.InExpo, 0, 1 / 1024f)]
    // The square root of 0.75.
    [InlineData(EaseType.OutCirc, 0.5f, 0.8660254f)]
    // An unknown curve stays at its start.
    [InlineData((EaseType)22, 0.5f, 0)]
    public void Each_easing_curve_goes_from_the_start_to_the_end_value_in_its_own_way(
        EaseType type, float timeFactor, float expectedProgress)
    {
        const float DURATION = 4;
        const float START = 1;
        const float END = 11;
        float value = TweenUtil.EaseValue(type, START, END, timeFactor * DURATION, DURATION);

        Assert.Equal(START + (END - START) * expectedProgress, value, 0.0001f);
    }

    [Fact]
    public void Updating_tweens_allocates_nothing()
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
