using System.Numerics;
using Xunit;

namespace Engine.Tests.Platform;

public sealed class InputTests : WorldTest
{
    [Fact]
    public void A_quick_click_is_visible_as_pressed_in_one_frame_and_as_released_in_the_next()
    {
        Vector2 clickPosition = new(10, 20), laterPosition = new(90, 90);
        Input.Simulate.Mouse(clickPosition);
        Input.Simulate.Button(0, down: true);
        Input.Simulate.Button(0, down: false);
        Input.Simulate.Mouse(laterPosition);
        Assert.False(Input.GetMouseButton(0));

        Step();
        AssertLeftButton(isHeld: true, wasPressed: true, wasReleased: false);
        Assert.Equal(clickPosition, Input.MousePosition);

        Step();
        AssertLeftButton(isHeld: false, wasPressed: false, wasReleased: true);
        Assert.Equal(clickPosition, Input.MousePosition);

        Step();
        AssertLeftButton(isHeld: false, wasPressed: false, wasReleased: false);
        Assert.Equal(laterPosition, Input.MousePosition);

        static void AssertLeftButton(bool isHeld, bool wasPressed, bool wasReleased)
        {
            Assert.Equal(isHeld, Input.GetMouseButton(0));
            Assert.Equal(wasPressed, Input.GetMouseButtonDown(0));
            Assert.Equal(wasReleased, Input.GetMouseButtonUp(0));
        }
    }

    [Fact]
    public void Real_devices_are_ignored_while_input_is_simulated()
    {
        Input.Simulate.Mouse(new Vector2(10, 20));
        Input.Add(new(InputEventKind.Mouse, Value: new(600, 300)));
        Step();

        Assert.Equal(new Vector2(10, 20), Input.MousePosition);
    }

    [Fact]
    public void A_key_stays_held_but_text_and_wheel_movement_only_last_for_one_frame()
    {
        Input.Simulate.Press(Key.A, down: true);
        Input.Simulate.Type("a");
        Input.Simulate.Type("你");
        Input.Simulate.Wheel(new Vector2(0, 1));

        Step();
        Assert.True(Input.GetKey(Key.A));
        Assert.True(Input.GetKeyDown(Key.A));
        Assert.Equal("a你", Input.Typed);
        Assert.Equal(1, Input.Scroll.Y);

        Step();
        Assert.True(Input.GetKey(Key.A));
        Assert.False(Input.GetKeyDown(Key.A));
        Assert.Equal("", Input.Typed);
        Assert.Equal(Vector2.Zero, Input.Scroll);
    }

    /// <summary>Each change of a key needs a frame. The repeated presses alone would need 40 frames.</summary>
    [Fact]
    public void Many_quick_presses_of_a_key_do_not_delay_the_next_key_for_long()
    {
        for (int i = 0; i < 20; i++)
        {
            Input.Simulate.Press(Key.A, down: true);
            Input.Simulate.Press(Key.A, down: false);
        }
        Input.Simulate.Press(Key.B, down: true);

        Step(5);

        Assert.False(Input.GetKey(Key.A));
        Assert.True(Input.GetKey(Key.B));
    }

    [Fact]
    public void The_window_can_lose_the_focus_and_get_it_again()
    {
        Assert.True(Input.HasFocus);

        Input.Simulate.Focus(on: false);
        Step();
        Assert.False(Input.HasFocus);

        Input.Simulate.Focus(on: true);
        Step();
        Assert.True(Input.HasFocus);
    }

    /// <summary>
    /// At an edge, the system puts the pointer back into the middle of the window. The result must continue as if there were no
    /// edge.
    /// </summary>
    /// <param name="speed">The distance, in pixels, that the pointer moves to the right in each frame.</param>
    /// <param name="delay">The number of frames in which the system still reports the old position after the pointer was
    /// put back.</param>
    [Theory]
    [InlineData(30, 0)]
    [InlineData(-30, 0)]
    [InlineData(30, 1)]
    public void A_pointer_that_turns_something_continues_beyond_the_edges_of_the_window(int speed, int delay)
    {
        Vector2 window = new(400, 200), middle = window / 2, movement = new(speed, 0);
        var pointer = new EndlessPointer();
        Vector2 position = middle;
        // The frame from which on the system reports the middle, after the pointer was put back there.
        int? middleReportedAt = null;
        for (int frame = 1; frame < 50; frame++)
        {
            position += movement;
            if (frame == middleReportedAt)
            {
                position = middle + movement;
                middleReportedAt = null;
            }

            Vector2 result = pointer.Update(position, window, out Vector2? putBack);

            Assert.Equal(middle + frame * movement, result);
            // The pointer may be put back again before the system reports it.
            if (putBack is not null)
                middleReportedAt ??= frame + 1 + delay;
        }
    }

    [Fact]
    public void A_touch_begins_moves_and_ends_in_separate_frames()
    {
        Input.Simulate.Finger(7, new Vector2(1, 1), TouchPhase.Began);
        // These two movements count as one.
        Input.Simulate.Finger(7, new Vector2(2, 1), TouchPhase.Moved);
        Input.Simulate.Finger(7, new Vector2(4, 1), TouchPhase.Moved);
        Input.Simulate.Finger(7, new Vector2(4, 1), TouchPhase.Ended);
        // The touch of this finger has never begun, so it is ignored.
        Input.Simulate.Finger(8, new Vector2(0, 0), TouchPhase.Moved);

        Step();
        AssertTouch(TouchPhase.Began, movement: 0);
        Step();
        AssertTouch(TouchPhase.Moved, movement: 4 - 1);
        Step();
        AssertTouch(TouchPhase.Ended, movement: 0);
        Step();
        Assert.Equal(0, Input.TouchCount);
        Assert.Equal(new Vector2(4, 1), Input.MousePosition);

        static void AssertTouch(TouchPhase phase, float movement)
        {
            Assert.Equal(1, Input.TouchCount);
            Assert.Equal(phase, Input.GetTouch(0).Phase);
            Assert.Equal(movement, Input.GetTouch(0).Delta.X);
        }
    }
}
