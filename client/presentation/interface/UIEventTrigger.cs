using Engine;

namespace Kestrun;

/// <summary>
/// Raises events for scripts when the pointer touches an interface element. Events without handlers take no time. An
/// element that covers others can also pass presses and clicks to the element below it.
/// </summary>
public sealed partial class UIEventTrigger : Behaviour, IPointerClick, IPointerDown, IPointerUp, IPointerEnter,
    IPointerExit, IBeginDrag, IDrag, IEndDrag, IDrop, ISelected, IUpdateSelected
{
    private bool mIsDown;
    private bool mLongPressTriggered;
    private bool mHasDragged;
    private double mTimePressStarted;
    private PointerEvent? mPointDownEventData;
    /// <summary>
    /// The element that has received a press from this one, for each pointer. It must also receive the end of the press,
    /// wherever that happens.
    /// </summary>
    private readonly Dictionary<PointerEvent, SceneObject> mPassedPresses = [];
    private int mLastPressFrame;

    /// <summary>Seconds after which a press without movement counts as a long press.</summary>
    public float durationThreshold { get; set; } = 1;

    /// <summary>True to pass presses, releases and clicks to the element below.</summary>
    public bool passClickEvent { get; set; }

    /// <summary>
    /// The area in which events are passed, in the element's own space. An empty area means the whole element.
    /// </summary>
    public Rect passClickArea { get; set; }

    public static UIEventTrigger Get(SceneObject element) => element.GetOrAdd<UIEventTrigger>();

    [Given]
    public static void ExecuteBeginDrag(SceneObject? element, PointerEvent eventData)
    {
        if (element != null)
            EventSystem.Send<IBeginDrag>(element, eventData, (handler, e) => handler.OnBeginDrag(e));
    }

    public void OnPointerDown(PointerEvent e)
    {
        // Set the state first, because a handler may hide the element, which ends the press.
        mIsDown = true;
        mTimePressStarted = Time.RealNow;
        mLongPressTriggered = false;
        mHasDragged = false;
        mPointDownEventData = e;
        mOnDown?.Invoke(e);

        if (!CanPass(passClickArea, e))
            return;
        SceneObject? below = PassEvent<IPointerDown>(e, (handler, data) => handler.OnPointerDown(data));
        if (below == null)
            return;
        mPassedPresses[e] = below;
        // If a handler has hidden this element, it won't receive the end of the press.
        if (!IsActiveAndEnabled)
            EndPassedPress(e);
    }

    public void OnPointerUp(PointerEvent e)
    {
        mOnUp?.Invoke(e);
        mIsDown = false;
        EndPassedPress(e);
    }

    public void OnPointerClick(PointerEvent e)
    {
        // An empty area passes all clicks. passClickArea only counts if there is a handler for clicks.
        Rect area = default;
        if (mOnClick is not null)
        {
            area = passClickArea;
            mOnClick.Invoke(e);
        }

        if (!e.Dragging)
            mOnPointEnd?.Invoke(e);
        if (CanPass(area, e))
            PassEvent<IPointerClick>(e, (handler, data) => handler.OnPointerClick(data));
    }

    public void OnPointerEnter(PointerEvent e) => mOnEnter?.Invoke(e);
    public void OnPointerExit(PointerEvent e) => mOnExit?.Invoke(e);
    public void OnBeginDrag(PointerEvent e) => mOnBeginDrag?.Invoke(e);
    public void OnDrop(PointerEvent e) => mOnDrop?.Invoke(e);
    public void OnSelected() => mOnSelect?.Invoke(EventSystem.Current.OrNull()?.SelectedBy);

    public void OnDrag(PointerEvent e)
    {
        mHasDragged = true;
        mOnDrag?.Invoke(e);
    }

    public void OnEndDrag(PointerEvent e)
    {
        mOnEndDrag?.Invoke(e);
        mOnPointEnd?.Invoke(e);
    }

    public void OnUpdateSelected()
    {
        if (mIsDown)
            UpdatePress();
        mOnUpdateSelect?.Invoke(EventSystem.Current.OrNull()?.SelectedBy);
    }

    /// <summary>
    /// Updates a press that isn't updated as a selection, because another finger has selected another element.
    /// </summary>
    protected override void OnFrame()
    {
        if (mIsDown && mLastPressFrame != Time.Frame)
            UpdatePress();
    }

    /// <summary>Ends all presses, because a hidden element receives no further events.</summary>
    protected override void OnDisabled()
    {
        mIsDown = false;
        foreach (PointerEvent press in mPassedPresses.Keys.ToArray())
            EndPassedPress(press);
    }

    public bool CanPass(Rect area, PointerEvent e)
    {
        if (!passClickEvent)
            return false;
        if (area.Width == 0 || area.Height == 0)
            return true;
        return Transform is RectTransform rect && rect.TryGetLocalPoint(e.Position, e.Camera, out var local) &&
            area.Contains(local);
    }

    private void UpdatePress()
    {
        mLastPressFrame = Time.Frame;
        mOnDowning?.Invoke(mPointDownEventData);
        // The handler may have ended the press.
        if (!mIsDown || mLongPressTriggered || mHasDragged)
            return;
        if (Time.RealNow - mTimePressStarted <= durationThreshold)
            return;
        mLongPressTriggered = true;
        onLongPress.Invoke(mPointDownEventData);
    }

    private void EndPassedPress(PointerEvent e)
    {
        if (mPassedPresses.Remove(e, out SceneObject? below) && below != null)
            EventSystem.Send<IPointerUp>(below, e, (handler, data) => handler.OnPointerUp(data));
    }

    /// <summary>Passes an event to the element below this one.</summary>
    /// <returns>The element that has received the event, or null.</returns>
    private SceneObject? PassEvent<T>(PointerEvent e, Action<T, PointerEvent> call) where T : class
    {
        EventSystem? events = EventSystem.Current;
        if (events == null)
            return null;

        // The hits are sorted from top to bottom. If only children of this element are hit, continue below them.
        var hits = new List<SceneObject>();
        events.RaycastAll(e.Position, hits);
        int ownIndex = hits.IndexOf(SceneObject);
        if (ownIndex < 0)
            ownIndex = hits.FindLastIndex(hit => hit.Transform.IsChildOf(Transform));
        SceneObject? below = hits.Skip(ownIndex + 1).FirstOrDefault(hit => hit != null);
        if (below != null)
            EventSystem.Send(below, e, call);
        return below;
    }
}
