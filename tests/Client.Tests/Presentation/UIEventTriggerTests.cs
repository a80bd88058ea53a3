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
