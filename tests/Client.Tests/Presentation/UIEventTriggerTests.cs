using System.Numerics;
using Engine;
using Xunit;

namespace Kestrun.Tests.Presentation;

public sealed class UIEventTriggerTests : WorldTest
{
    private static readonly Vector2 mLeft = new(200, 300);
    private static readonly Vector2 mRight = new(600, 300);

    private readonly SceneObject mCanvas = new("canvas", typeof(Canvas));
    /// <summary>The events that were raised, in their order.</summary>
    private readonly List<string> mRaised = [];

    public UIEventTriggerTests() => _ = new SceneObject("events", typeof(EventSystem));

    private UIEventTrigger AddElement(string name, Vector2 position)
    {
        var element = new SceneObject(name, typeof(RectTransform), typeof(Image));
        var rect = (RectTransform)element.Transform;
        rect.SetParent(mCanvas.Transform, keepWorld: false);
        rect.AnchorMin = Vector2.Zero;
        rect.AnchorMax = Vector2.Zero;
        rect.AnchoredPosition = position;
        rect.SetSize(new Vector2(200, 200));
        return UIEventTrigger.Get(element);
    }

    private void PressMouse(Vector2 position)
    {
        Input.Simulate.Mouse(position);
        Input.Simulate.Button(0, down: true);
        Step();
    }

    [Fact]
    public void A_long_press_is_reported_once_even_if_another_finger_selects_another_element()
    {
        UIEventTrigger trigger = AddElement("pressed", mLeft);
        AddElement("other", mRight);
        trigger.onLongPress.AddListener(_ => mRaised.Add("long press"));

        Input.Simulate.Finger(1, mLeft, TouchPhase.Began);
        Step();
        Input.Simulate.Finger(2, mRight, TouchPhase.Began);
        // A press is long after 1 second.
        Step(3, 0.3f);
        Assert.Empty(mRaised);

        // In this time, a second long press would also be over.
        Step(5, 0.3f);
        Assert.Equal(["long press"], mRaised);
    }

    [Fact]
    public void A_drag_is_not_a_long_press()
    {
        UIEventTrigger trigger = AddElement("dragged", mLeft);
        trigger.onLongPress.AddListener(_ => mRaised.Add("long press"));
        trigger.onEndDrag.AddListener(_ => mRaised.Add("end of drag"));
        trigger.onPointEnd.AddListener(_ => mRaised.Add("end of pointer"));

        Vector2 end = mLeft + new Vector2(30, 0);
        Input.Simulate.Finger(1, mLeft, TouchPhase.Began);
        Step();
        Input.Simulate.Finger(1, end, TouchPhase.Moved);
        Step(5, 0.5f);
        Input.Simulate.Finger(1, end, TouchPhase.Ended);
        Step();

        Assert.Equal(["end of drag", "end of pointer"], mRaised);
    }

    [Fact]
    public void A_press_that_hides_its_element_has_ended_when_the_element_is_shown_again()
    {
        UIEventTrigger trigger = AddElement("hidden", mLeft);
        trigger.onDown.AddListener(_ => trigger.SceneObject.SetActive(false));
        trigger.onLongPress.AddListener(_ => mRaised.Add("long press"));
        trigger.onDowning.AddListener(_ => mRaised.Add("pressed"));

        PressMouse(mLeft);
        Input.Simulate.Button(0, down: false);
        trigger.SceneObject.SetActive(true);
        Step(5, 0.5f);

        Assert.Empty(mRaised);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void An_element_that_received_a_press_from_an_overlay_also_receives_its_end(bool isOverlayHidden)
    {
        UIEventTrigger below = AddElement("below", mLeft);
        UIEventTrigger other = AddElement("other", mRight);
        below.onUp.AddListener(_ => mRaised.Add("released below"));
        below.onLongPress.AddListener(_ => mRaised.Add("long press below"));
        other.onUp.AddListener(_ => mRaised.Add("released other"));
        UIEventTrigger overlay = AddElement("overlay", mLeft);
        overlay.passClickEvent = true;
        ((RectTransform)overlay.Transform).SetSize(new Vector2(2000, 2000));

        // The pointer is over another element when the press ends.
        PressMouse(mLeft);
        Input.Simulate.Mouse(mRight);
        Step();
        if (isOverlayHidden)
            overlay.SceneObject.SetActive(false);
        Input.Simulate.Button(0, down: false);
        Step(5, 0.5f);

        Assert.Equal(["released below"], mRaised);
    }

    [Fact]
    public void The_handlers_of_a_selection_receive_the_press_that_has_selected_the_element()
    {
        UIEventTrigger trigger = AddElement("selected", mLeft);
        List<object?> received = [];
        trigger.onSelect.AddListener(received.Add);
        trigger.onUpdateSelect.AddListener(received.Add);

        PressMouse(mLeft);
        Assert.Equal(2, received.Count);
        Assert.All(received, press => Assert.Equal(mLeft, ((PointerEvent)press!).PressPosition));

        // If code selects the element, the handlers receive an empty event, and not null.
        EventSystem.Current!.Select(null);
        EventSystem.Current.Select(trigger.SceneObject);
        Assert.NotNull(received[^1]);
    }

    [Fact]
    public void An_overlay_passes_no_events_by_default()
    {
        AddElementWithAllHandlers();
        AddElement("overlay", mLeft);

        Click();

        Assert.Empty(mRaised);
    }

    [Fact]
    public void An_overlay_can_pass_all_events()
    {
        AddElementWithAllHandlers();
        UIEventTrigger overlay = AddElement("overlay", mLeft);
        overlay.passClickEvent = true;
        // The first access creates this event. From then on the overlay handles clicks itself, but it still passes
        // them, too.
        _ = overlay.onClick;

        Click();

        Assert.Equal(["down", "up", "click"], mRaised);
    }

    /// <summary>
    /// An overlay with a handler for clicks passes only those in its area to the element below. Without a handler, it passes
    /// all clicks.
    /// </summary>
    [Theory]
    [InlineData(true, new string[0])]
    [InlineData(false, new[] { "click" })]
    public void Outside_of_its_area_an_overlay_passes_only_clicks_that_it_doesnt_handle(
        bool handlesClicks, string[] expected)
    {
        AddElementWithAllHandlers();
        UIEventTrigger overlay = AddElement("overlay", mLeft);
        overlay.passClickEvent = true;
        // The click is outside of this area: in the middle of the element, at (0, 0).
        overlay.passClickArea = new Rect(50, 50, 20, 20);
        // The first access to this event creates it, and from then on the overlay handles clicks itself.
        if (handlesClicks)
            _ = overlay.onClick;

        Click();

        Assert.Equal(expected, mRaised);
    }

    private void AddElementWithAllHandlers()
    {
        UIEventTrigger element = AddElement("below", mLeft);
        element.onDown.AddListener(_ => mRaised.Add("down"));
        element.onUp.AddListener(_ => mRaised.Add("up"));
        element.onClick.AddListener(_ => mRaised.Add("click"));
    }

    private void Click()
    {
        PressMouse(mLeft);
        Input.Simulate.Button(0, down: false);
        Step();
    }
}
