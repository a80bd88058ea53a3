using System.Numerics;
using Engine;
using Xunit;

namespace Kestrun.Tests.Presentation;

public sealed class UIEventTriggerTests : WorldTest
{
    private static readonly Vector2 mLeft = new(200, 300);
    private static readonly Vector2 mRight = new(600, 300);

    private readonly SceneObject mCanvas = new("canvas", typeof(Canvas));
    private readonly List<string> mHeard = [];

    public UIEventTriggerTests() => _ = new SceneObject("events", typeof(EventSystem));

    [Fact]
    public void A_press_held_still_is_long_once_also_when_another_finger_selects_something()
    {
        UIEventTrigger held = Add("held", mLeft);
        Add("other", mRight);
        held.onLongPress.AddListener(_ => mHeard.Add("long"));

        Input.Simulate.Finger(1, mLeft, TouchPhase.Began);
        Step();
        Input.Simulate.Finger(2, mRight, TouchPhase.Began);
        Step(3, 0.3f);
        Assert.Empty(mHeard);
        Step(5, 0.3f);
        Assert.Equal(["long"], mHeard);
    }

    [Fact]
    public void A_drag_is_no_long_press()
    {
        UIEventTrigger trigger = Add("held", mLeft);
        trigger.onLongPress.AddListener(_ => mHeard.Add("long"));
        trigger.onEndDrag.AddListener(_ => mHeard.Add("end"));
        trigger.onPointEnd.AddListener(_ => mHeard.Add("over"));
        Input.Simulate.Finger(1, mLeft, TouchPhase.Began);
        Step();
        Input.Simulate.Finger(1, mLeft + new Vector2(30, 0), TouchPhase.Moved);
        Step(5, 0.5f);
        Input.Simulate.Finger(1, mLeft + new Vector2(30, 0), TouchPhase.Ended);
        Step();
        Assert.Equal(["end", "over"], mHeard);
    }

    [Fact]
    public void A_press_that_hides_its_element_is_over_when_that_is_shown_again()
    {
        UIEventTrigger door = Add("door", mLeft);
        door.onDown.AddListener(_ => door.SceneObject.SetActive(false));
        door.onLongPress.AddListener(_ => mHeard.Add("long"));
        door.onDowning.AddListener(_ => mHeard.Add("down"));
        Input.Simulate.Mouse(mLeft);
        Input.Simulate.Button(0, true);
        Step();
        Input.Simulate.Button(0, false);
        door.SceneObject.SetActive(true);
        Step(5, 0.5f);
        Assert.Empty(mHeard);
    }

    /// <summary>Wherever the pointer is by then, and also when the overlay is gone.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Who_got_a_press_through_an_overlay_hears_of_its_end(bool isHidden)
    {
        UIEventTrigger below = Add("below", mLeft), other = Add("other", mRight);
        below.onUp.AddListener(_ => mHeard.Add("below"));
        below.onLongPress.AddListener(_ => mHeard.Add("long"));
        other.onUp.AddListener(_ => mHeard.Add("other"));
        UIEventTrigger overlay = Add("overlay", mLeft);
        overlay.passClickEvent = true;
        ((RectTransform)overlay.Transform).SetSize(new Vector2(2000, 2000));
        Input.Simulate.Mouse(mLeft);
        Input.Simulate.Button(0, true);
        Step();
        Input.Simulate.Mouse(mRight);
        Step();
        if (isHidden)
            overlay.SceneObject.SetActive(false);
        Input.Simulate.Button(0, false);
        Step(5, 0.5f);
        Assert.Equal(["below"], mHeard);
    }

    [Fact]
    public void Who_hears_of_a_choice_knows_the_press_that_made_it()
    {
        UIEventTrigger trigger = Add("chosen", mLeft);
        List<object?> told = [];
        trigger.onSelect.AddListener(told.Add);
        trigger.onUpdateSelect.AddListener(told.Add);
        Input.Simulate.Mouse(mLeft);
        Input.Simulate.Button(0, true);
        Step();
        Assert.Equal(2, told.Count);
        Assert.All(told, press => Assert.Equal(mLeft, ((PointerEvent)press!).PressPosition));

        EventSystem.Current!.Select(null);
        EventSystem.Current.Select(trigger.SceneObject);
        Assert.NotNull(told[^1]);
    }

    [Theory]
    [InlineData(false, 0, false, "")]
    [InlineData(true, 0, true, "down up click")]
    [InlineData(true, 20, true, "")]
    // Where the overlay has no use for clicks they all go through.
    [InlineData(true, 20, false, "click")]
    public void An_overlay_passes_on_what_it_is_told_to(bool isPassing, float area, bool wantsClicks, string heard)
    {
        UIEventTrigger below = Add("below", mLeft);
        below.onDown.AddListener(_ => mHeard.Add("down"));
        below.onUp.AddListener(_ => mHeard.Add("up"));
        below.onClick.AddListener(_ => mHeard.Add("click"));
        UIEventTrigger overlay = Add("overlay", mLeft);
        overlay.passClickEvent = isPassing;
        // Away from the pointer, which is in the middle of the element.
        overlay.passClickArea = new Rect(50, 50, area, area);
        if (wantsClicks)
            _ = overlay.onClick;

        Input.Simulate.Mouse(mLeft);
        Input.Simulate.Button(0, true);
        Step();
        Input.Simulate.Button(0, false);
        Step();
        Assert.Equal(heard, string.Join(' ', mHeard));
    }

    private UIEventTrigger Add(string name, Vector2 place)
    {
        var element = new SceneObject(name, typeof(RectTransform), typeof(Image));
        var rect = (RectTransform)element.Transform;
        rect.SetParent(mCanvas.Transform, false);
        rect.AnchorMin = rect.AnchorMax = Vector2.Zero;
        rect.AnchoredPosition = place;
        rect.SetSize(new Vector2(200, 200));
        return UIEventTrigger.Get(element);
    }
}
