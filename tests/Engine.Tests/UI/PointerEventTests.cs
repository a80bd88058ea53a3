/*
 * Checks which elements receive pointer events, and in which order. The recorders made by
 * AddRecorder write to one shared list, so the order is also known between different elements.
 * Tests simulate input with the helpers of the base class, which advance the frame, and then call
 * AssertEvents, which compares the list and empties it. FindElements bypasses the events and asks
 * the event system directly what lies at a point.
 */
using Xunit;

namespace Engine.Tests.UI;

public sealed class PointerEventTests : InterfaceTest
{
    /// <summary>The names of the elements and of the events that they have received, in order.</summary>
    private readonly List<string> mEvents = [];

    /// <summary>Implements all handler interfaces, and writes down the events that it receives.</summary>
    private sealed class EventRecorder : Behaviour, IPointerDown, IPointerUp, IPointerClick, IPointerEnter, IPointerExit,
        IBeginDrag, IDrag, IEndDrag, IDrop, IScroll, ISelected, IDeselected, IUpdateSelected
    {
        /// <summary>
        /// Must be set before the first event arrives, since Add uses it without a check.
        /// AddRecorder does so right after it adds the component.
        /// </summary>
        public List<string> Events = null!;
        /// <summary>
        /// Updates are counted instead of listed, because they come in each frame and would appear
        /// between the events that the tests compare.
        /// </summary>
        public int UpdateCount;
        public void OnPointerDown(PointerEvent e) => Add("down");
        public void OnPointerUp(PointerEvent e) => Add("up");
        public void OnPointerClick(PointerEvent e) => Add("click");
        public void OnPointerEnter(PointerEvent e) => Add("enter");
        public void OnPointerExit(PointerEvent e) => Add("exit");
        public void OnBeginDrag(PointerEvent e) => Add("begin drag");
        public void OnDrag(PointerEvent e) => Add("drag");
        public void OnEndDrag(PointerEvent e) => Add("end drag");
        public void OnDrop(PointerEvent e) => Add("drop");
        public void OnScroll(PointerEvent e) => Add($"scroll {e.Scroll.Y}");
        public void OnSelected() => Add("selected");
        public void OnDeselected() => Add("deselected");
        public void OnUpdateSelected() => UpdateCount++;
        /// <summary>
        /// An entry is the name of the element, a space and the event, for example "button down".
        /// </summary>
        private void Add(string name) => Events.Add($"{Name} {name}");
    }

    private EventRecorder AddRecorder(string name, float x, float y, float width, float height, Component? parent = null)
    {
        // The image gives the pointer something to hit; the recorder itself has no area.
        Image image = AddElement<Image>(x, y, width, height, parent, name);
        EventRecorder recorder = image.SceneObject.AddComponent<EventRecorder>();
        recorder.Events = mEvents;
        return recorder;
    }

    /// <summary>Checks the events since the last call.</summary>
    private void AssertEvents(params string[] expected)
    {
        // Order and number must match too, so an unexpected additional event fails the test.
        // Without arguments, the call demands that nothing has happened.
        Assert.Equal(expected, mEvents);
        mEvents.Clear();
    }

    /// <summary>Returns the names of the elements at a point, topmost first.</summary>
    private string[] FindElements(float x, float y)
    {
        var hits = new List<SceneObject>();
        // Works without a Step, on the state that the elements have at this moment.
        Events.RaycastAll(new Vector2(x, y), hits);
        return [.. hits.Select(hit => hit.Name)];
    }

    [Fact]
    public void A_click_selects_the_pressed_element()
    {
        EventRecorder button = AddRecorder("button", 0, 0, 100, 100);

        // The mouse moves in one frame and presses in the next, so "enter" comes first. The
        // selection changes before the element hears of the press.
        PressMouse(50, 50);
        AssertEvents("button enter", "button selected", "button down");
        Assert.Same(button.SceneObject, Events.Selected);
        ReleaseMouse();
        AssertEvents("button up", "button click");

        // Nothing lies at this point. Leaving the button causes the exit, and pressing on empty
        // space ends the selection.
        Click(500, 300);
        AssertEvents("button exit", "button deselected");
    }

    [Fact]
    public void A_selected_element_receives_an_update_event_in_each_frame()
    {
        const int FRAMES = 3;
        EventRecorder button = AddRecorder("button", 0, 0, 100, 100);
        PressMouse(50, 50);
        // The press has already taken frames in which updates may have been counted, so only the
        // difference is compared.
        int previousCount = button.UpdateCount;

        Step(FRAMES);

        Assert.Equal(FRAMES, button.UpdateCount - previousCount);
    }

    [Fact]
    public void A_drop_comes_after_the_release_and_before_the_end_of_the_drag()
    {
        AddRecorder("item", 0, 0, 100, 100);
        AddRecorder("slot", 200, 0, 100, 100);

        // The first movement is too short for a drag.
        PressMouse(50, 50);
        MoveMouse(53, 50);
        AssertEvents("item enter", "item selected", "item down");
        // One long movement does everything in a single frame: the pointer changes elements, then
        // the drag begins and reports its first step.
        MoveMouse(250, 50);
        AssertEvents("item exit", "slot enter", "item begin drag", "item drag");
        ReleaseMouse();
        // The release and the end of the drag go to the item where the press began, the drop to
        // the slot under the pointer. The item receives no click.
        AssertEvents("item up", "slot drop", "item end drag");
    }

    [Fact]
    public void An_element_without_handlers_passes_events_to_its_nearest_ancestor_with_a_handler()
    {
        EventRecorder window = AddRecorder("window", 0, 0, 300, 300);
        Image icon = AddElement<Image>(0, 0, 50, 50, window);
        // The press at (10, 10) hits this innermost image. Neither it nor the icon has a handler,
        // so the window two levels up must receive the events.
        AddElement<Image>(0, 0, 20, 20, icon);
        // Later siblings lie on top. This recorder is created last and would cover the window if
        // it were not moved to the first place.
        AddRecorder("behind", 0, 0, 300, 300).Transform.SiblingIndex = 0;

        PressMouse(10, 10);

        AssertEvents("window enter", "window selected", "window down");
        Assert.True(Events.IsPointerOver());
    }

    [Fact]
    public void The_pointer_ignores_an_element_that_is_no_raycast_target()
    {
        EventRecorder window = AddRecorder("window", 0, 0, 300, 300);
        Image icon = AddElement<Image>(0, 0, 50, 50, window, "icon");
        AddRecorder("behind", 0, 0, 300, 300).Transform.SiblingIndex = 0;
        Step();
        // A child lies above its parent, so the icon comes before the window.
        Assert.Equal(["icon", "window", "behind"], FindElements(40, 40));

        // No Step follows, so the change must take effect at once.
        icon.RaycastTarget = false;

        Assert.Equal(["window", "behind"], FindElements(40, 40));
    }

    [Fact]
    public void The_pointer_does_not_leave_an_element_when_it_enters_a_child()
    {
        EventRecorder window = AddRecorder("window", 0, 0, 300, 300);
        AddRecorder("button", 100, 100, 50, 50, window);

        MoveMouse(10, 10);
        MoveMouse(120, 120);
        MoveMouse(10, 10);

        // The window is entered once. It hears neither an exit when the pointer moves onto its
        // child nor a second "enter" when the pointer comes back.
        AssertEvents("window enter", "button enter", "button exit");
    }

    [Fact]
    public void The_wheel_scrolls_the_element_under_the_pointer()
    {
        AddRecorder("list", 0, 0, 100, 100);
        MoveMouse(50, 50);
        AssertEvents("list enter");

        Input.Simulate.Wheel(new Vector2(0, -2));
        Step();

        AssertEvents("list scroll -2");
    }

    [Fact]
    public void The_pointer_finds_the_elements_of_a_canvas_with_a_higher_order_first()
    {
        AddRecorder("back", 0, 0, 300, 300);
        Canvas frontCanvas = new SceneObject("front canvas", typeof(Canvas)).GetComponent<Canvas>()!;
        frontCanvas.Order = 5;
        // Both elements cover the point (50, 50), so the order of the canvases decides.
        AddRecorder("front", 0, 0, 200, 200, frontCanvas);
        Step();
        Assert.Equal(["front", "back"], FindElements(50, 50));

        // The pointer ignores the elements of this group.
        frontCanvas.SceneObject.AddComponent<CanvasGroup>().BlocksPointer = false;
        Step();
        Assert.Equal(["back"], FindElements(50, 50));
    }

    [Fact]
    public void The_pointer_does_not_find_the_part_of_an_element_that_a_mask_cuts_off()
    {
        EventRecorder window = AddRecorder("window", 0, 0, 200, 200);
        window.SceneObject.AddComponent<Mask>();
        // The child is 100 pixels larger than the masked window in both directions. The point
        // (250, 50) lies in the child but outside the window, so nothing may be found there.
        AddRecorder("inner", 0, 0, 300, 300, window);

        Step();

        Assert.Equal(["inner", "window"], FindElements(50, 50));
        Assert.Empty(FindElements(250, 50));
    }

    [Fact]
    public void A_pressed_element_that_is_destroyed_receives_no_more_events()
    {
        EventRecorder pressed = AddRecorder("pressed", 0, 0, 100, 100);
        PressMouse(50, 50);
        EngineObject.Destroy(pressed.SceneObject);
        // Drops the events of the press, so that the list shows only what arrives after the
        // destruction.
        mEvents.Clear();

        MoveMouse(60, 60);
        ReleaseMouse();

        AssertEvents();
        Assert.True(Events.Selected == null);
    }

    [Fact]
    public void Disabling_the_input_releases_the_pressed_element()
    {
        AddRecorder("pressed", 0, 0, 100, 100);
        PressMouse(50, 50);
        mEvents.Clear();

        Events.InputEnabled = false;
        // The events come from the setter itself, without a Step. The press ends with "up" but
        // without a click.
        AssertEvents("pressed exit", "pressed up", "pressed deselected");

        // The press is already over for the event system, so the real release of the button must
        // not send a second "up".
        ReleaseMouse();
        AssertEvents();
    }

    [Fact]
    public void Each_finger_is_a_separate_pointer()
    {
        var left = new Vector2(50, 50);
        var right = new Vector2(250, 50);
        AddRecorder("left", 0, 0, 100, 100);
        AddRecorder("right", 200, 0, 100, 100);

        Input.Simulate.Finger(0, left, TouchPhase.Began);
        Input.Simulate.Finger(1, right, TouchPhase.Began);
        Step();
        mEvents.Clear();
        Input.Simulate.Finger(0, left, TouchPhase.Ended);
        Input.Simulate.Finger(1, right, TouchPhase.Ended);
        Step();
        // All events of one finger come before those of the next. Unlike the mouse, which stays
        // over a button after a click, a lifted finger also leaves its element.
        AssertEvents("left up", "left click", "left exit", "right up", "right click", "right exit");

        // Fingers that have ended must not send anything again in the following frame.
        Step();
        AssertEvents();
    }
}
