using System.Numerics;
using Xunit;

namespace Engine.Tests.Platform;

public sealed class InputTests : WorldTest
{
    [Fact]
    public void A_click_without_a_frame_between_is_seen_going_down_then_up()
    {
        Input.Simulate.Mouse(new Vector2(10, 20));
        Input.Simulate.Button(0, true);
        Input.Simulate.Button(0, false);
        Input.Simulate.Mouse(new Vector2(90, 90));
        Assert.False(Input.GetMouseButton(0));

        Step();
        Assert.Equal((true, true, false), Button());
        Assert.Equal(new Vector2(10, 20), Input.MousePosition);
        Step();
        Assert.Equal((false, false, true), Button());
        Assert.Equal(new Vector2(10, 20), Input.MousePosition);
        Step();
        Assert.Equal((false, false, false), Button());
        Assert.Equal(new Vector2(90, 90), Input.MousePosition);
    }

    [Fact]
    public void The_real_pointer_leaves_a_simulated_one_alone()
    {
        Input.Simulate.Mouse(new Vector2(10, 20));
        Input.Add(new(InputEventKind.Mouse, Value: new(600, 300)));
        Step();
        Assert.Equal(new Vector2(10, 20), Input.MousePosition);
    }

    [Fact]
    public void Keys_stay_down_while_text_and_wheel_last_a_frame()
    {
        Input.Simulate.Press(Key.A, true);
        Input.Simulate.Type("a");
        Input.Simulate.Type("你");
        Input.Simulate.Wheel(new Vector2(0, 1));
        Step();
        Assert.True(Input.GetKeyDown(Key.A));
        Assert.Equal("a你", Input.Typed);
        Assert.Equal(1, Input.Scroll.Y);
        Step();
        Assert.True(Input.GetKey(Key.A) && !Input.GetKeyDown(Key.A));
        Assert.Equal("", Input.Typed);
        Assert.Equal(Vector2.Zero, Input.Scroll);
    }

    [Fact]
    public void Who_presses_a_key_faster_than_frames_pass_is_soon_answered_for_the_next_one()
    {
        for (int i = 0; i < 20; i++)
        {
            Input.Simulate.Press(Key.A, true);
            Input.Simulate.Press(Key.A, false);
        }
        Input.Simulate.Press(Key.B, true);
        for (int i = 0; i < 5; i++)
            Step();
        Assert.Equal((false, true), (Input.GetKey(Key.A), Input.GetKey(Key.B)));
    }

    [Fact]
    public void The_focus_comes_and_goes()
    {
        Assert.True(Input.HasFocus);
        Input.Simulate.Focus(false);
        Step();
        Assert.False(Input.HasFocus);
        Input.Simulate.Focus(true);
        Step();
        Assert.True(Input.HasFocus);
    }

    [Theory]
    [InlineData(30, 0)]
    [InlineData(-30, 0)]
    [InlineData(30, 1)]
    public void A_pointer_that_turns_something_goes_on_beyond_the_edges(int pace, int late)
    {
        Vector2 window = new(400, 200), place = window / 2, way = new(pace, 0);
        var bound = new EndlessPointer();
        int left = -1;
        for (int i = 1; i < 50; i++)
        {
            place += way;
            // The system puts it back when it has told what came before.
            if (left-- == 0)
                place = window / 2 + way;
            Assert.Equal(window / 2 + i * way, bound.Update(place, window, out Vector2? putBack));
            if (putBack is not null && left < 0)
                left = late;
        }
    }

    [Fact]
    public void A_finger_comes_moves_rests_and_leaves()
    {
        Input.Simulate.Finger(7, new Vector2(1, 1), TouchPhase.Began);
        Input.Simulate.Finger(7, new Vector2(2, 1), TouchPhase.Moved);
        Input.Simulate.Finger(7, new Vector2(4, 1), TouchPhase.Moved);
        Input.Simulate.Finger(7, new Vector2(4, 1), TouchPhase.Ended);
        Input.Simulate.Finger(8, new Vector2(0, 0), TouchPhase.Moved);

        var seen = new List<(TouchPhase, float)>();
        for (Step(); Input.TouchCount > 0; Step())
            seen.Add((Input.GetTouch(0).Phase, Input.GetTouch(0).Delta.X));
        Assert.Equal([(TouchPhase.Began, 0), (TouchPhase.Moved, 3), (TouchPhase.Ended, 0)], seen);
        Assert.Equal(new Vector2(4, 1), Input.MousePosition);
    }

    private static (bool, bool, bool) Button() =>
        (Input.GetMouseButton(0), Input.GetMouseButtonDown(0), Input.GetMouseButtonUp(0));
}
