/*
 * Checks which scene objects receive pointer, drag, scroll and selection events, and in what
 * order. AddEar attaches a listener to an image, and the listeners of a test write the element's
 * name and the event into one shared list. The tests simulate input and compare the list through
 * AssertHeard, which then empties it, so each check covers only what happened since the one
 * before. Where a test doesn't care about the events of its preparation, it has to clear the list
 * itself.
 */
using Xunit;

namespace Engine.Tests.UI;

public sealed class EventTests : InterfaceTest
{
    private readonly List<string> mHeard = [];

    /// <summary>Writes down everything that it is told.</summary>
    private sealed class Ear : Behaviour, IPointerDown, IPointerUp, IPointerClick, IPointerEnter, IPointerExit,
        IBeginDrag, IDrag, IEndDrag, IDrop, IScroll, ISelected, IDeselected, IUpdateSelected
    {
        /// <summary>
        /// AddEar sets this right after it creates the component. An event that arrived earlier
        /// would throw in Hear.
        /// </summary>
        public List<string> Heard = null!;
        public int Updates;
        private void Hear(string what) => Heard.Add($"{Name} {what}");
        public void OnPointerDown(PointerEvent e) => Hear("down");
        public void OnPointerUp(PointerEvent e) => Hear("up");
        public void OnPointerClick(PointerEvent e) => Hear("click");
        public void OnPointerEnter(PointerEvent e) => Hear("enter");
        public void OnPointerExit(PointerEvent e) => Hear("exit");
        public void OnBeginDrag(PointerEvent e) => Hear("begin drag");
        public void OnDrag(PointerEvent e) => Hear("drag");
        public void OnEndDrag(PointerEvent e) => Hear("end drag");
        public void OnDrop(PointerEvent e) => Hear("drop");
        public void OnScroll(PointerEvent e) => Hear($"scroll {e.Scroll.Y}");
        public void OnSelected() => Hear("selected");
        public void OnDeselected() => Hear("deselected");
        /// <summary>
        /// Counted instead of written down: the calls repeat while frames pass, and would mix with
        /// the events whose order is compared.
        /// </summary>
        public void OnUpdateSelected() => Updates++;
    }

    private Ear AddEar(string name, float x, float y, float width, float height, Component? parent = null)
    {
        Ear ear = Add<Image>(x, y, width, height, parent, name).SceneObject.AddComponent<Ear>();
        ear.Heard = mHeard;
        return ear;
    }

    /// <summary>
    /// Compares the whole list, so an unexpected event fails the test just like a missing one or a
    /// wrong order. Without arguments, it checks that nothing was heard.
    /// </summary>
    private void AssertHeard(params string[] expected)
    {
        Assert.Equal(expected, mHeard);
        mHeard.Clear();
    }

    [Fact]
    public void A_click_arrives_in_its_order_and_selects_what_was_pressed()
    {
        Ear button = AddEar("button", 0, 0, 100, 100);
        Press(50, 50);
        AssertHeard("button enter", "button selected", "button down");
        Assert.Same(button.SceneObject, Events.Selected);
        Step(3);
        Assert.True(button.Updates >= 3);
        Release();
        AssertHeard("button up", "button click");
        // This point is outside the button, which ends at 100, and no listener is there. So the
        // button only loses the pointer and the selection.
        Click(500, 300);
        AssertHeard("button exit", "button deselected");
    }

    [Fact]
    public void Dropping_ends_a_drag_after_the_release()
    {
        AddEar("item", 0, 0, 100, 100);
        AddEar("slot", 200, 0, 100, 100);
        Press(50, 50);
        // A move of 3 pixels is too short to begin a drag. The next one, to 250, is long enough.
        MoveTo(53, 50);
        AssertHeard("item enter", "item selected", "item down");
        MoveTo(250, 50);
        AssertHeard("item exit", "slot enter", "item begin drag", "item drag");
        Release();
        // The slot under the pointer hears the drop, but the item that was pressed hears the
        // release. After a drag there is no click.
        AssertHeard("item up", "slot drop", "item end drag");
    }

    [Fact]
    public void Events_go_to_the_topmost_element_or_its_nearest_listening_ancestor()
    {
        Ear window = AddEar("window", 0, 0, 300, 300);
        Image icon = Add<Image>(0, 0, 50, 50, window);
        Add<Image>(0, 0, 20, 20, icon);
        // The first sibling lies below the others, so this element is behind the window although
        // it was added later.
        AddEar("behind", 0, 0, 300, 300).Transform.SiblingIndex = 0;
        Press(10, 10);
        AssertHeard("window enter", "window selected", "window down");
        // The point (40, 40) is outside the small image, which ends at 20, but inside the icon.
        // Without this line, the icon would be the first hit.
        icon.RaycastTarget = false;
        var hits = new List<SceneObject>();
        Events.RaycastAll(new Vector2(40, 40), hits);
        Assert.Equal(["window", "behind"], hits.Select(hit => hit.Name));
        Assert.True(Events.IsPointerOver());
    }

    [Fact]
    public void Moving_within_an_element_does_not_leave_it()
    {
        Ear window = AddEar("window", 0, 0, 300, 300);
        AddEar("button", 100, 100, 50, 50, window);
        MoveTo(10, 10);
        MoveTo(120, 120);
        MoveTo(10, 10);
        // The button is a child of the window, so the window isn't left when the pointer moves
        // onto the button, nor entered again when it comes back.
        AssertHeard("window enter", "button enter", "button exit");
    }

    [Fact]
    public void The_wheel_reaches_the_element_under_the_pointer()
    {
        AddEar("list", 0, 0, 100, 100);
        MoveTo(50, 50);
        // Drops the event that the pointer caused by entering the list.
        mHeard.Clear();
        Input.Simulate.Wheel(new Vector2(0, -2));
        Step();
        AssertHeard("list scroll -2");
    }

    [Fact]
    public void Later_canvases_masks_and_groups_decide_who_gets_the_pointer()
    {
        AddEar("low", 0, 0, 300, 300);
        var front = new SceneObject("front", typeof(Canvas));
        front.GetComponent<Canvas>()!.Order = 5;
        Ear high = AddEar("high", 0, 0, 200, 200, front.Transform);
        var hits = new List<SceneObject>();
        // Returns the names of the hits at a height of 50, topmost first. The calls share one
        // list, so the comparisons also rely on RaycastAll replacing its old content.
        string[] At(float x)
        {
            Step();
            Events.RaycastAll(new Vector2(x, 50), hits);
            return [.. hits.Select(hit => hit.Name)];
        }
        Assert.Equal(["high", "low"], At(50));

        high.SceneObject.AddComponent<Mask>();
        AddEar("inner", 0, 0, 300, 300, high);
        Assert.Equal(["inner", "high", "low"], At(50));
        // The inner element reaches to 300, but the mask of its parent cuts it off at 200. At 250,
        // only the low one is left.
        Assert.Equal(["low"], At(250));

        var group = front.AddComponent<CanvasGroup>();
        // The group is on the canvas itself, so it takes all three hits of the front canvas out of
        // the way, and the pointer reaches the canvas behind.
        group.BlocksPointer = false;
        Assert.Equal(["low"], At(50));
    }

    [Fact]
    public void What_is_destroyed_or_switched_off_under_the_pointer_does_no_harm()
    {
        Ear ear = AddEar("gone", 0, 0, 100, 100);
        Press(50, 50);
        // The element disappears while it is hovered, pressed and selected. Moving and releasing
        // the mouse afterwards must not report anything to it.
        EngineObject.Destroy(ear.SceneObject);
        mHeard.Clear();
        MoveTo(60, 60);
        Release();
        AssertHeard();
        Assert.True(Events.Selected == null);

        AddEar("held", 0, 0, 100, 100);
        Press(50, 50);
        mHeard.Clear();
        // The assignment itself sends the closing events, without waiting for a frame. The press
        // ends without a click, and the later release has nothing left to end.
        Events.InputEnabled = false;
        AssertHeard("held exit", "held up", "held deselected");
        Release();
        AssertHeard();
    }

    [Fact]
    public void Each_finger_is_a_pointer_of_its_own()
    {
        AddEar("left", 0, 0, 100, 100);
        AddEar("right", 200, 0, 100, 100);
        Input.Simulate.Finger(0, new Vector2(50, 50), TouchPhase.Began);
        Input.Simulate.Finger(1, new Vector2(250, 50), TouchPhase.Began);
        Step();
        mHeard.Clear();
        Input.Simulate.Finger(0, new Vector2(50, 50), TouchPhase.Ended);
        Input.Simulate.Finger(1, new Vector2(250, 50), TouchPhase.Ended);
        Step();
        // A finger that is lifted no longer points at anything, so an exit follows its click. The
        // events of one finger come as a block before those of the other.
        AssertHeard("left up", "left click", "left exit", "right up", "right click", "right exit");
        Step();
        AssertHeard();
    }
}
