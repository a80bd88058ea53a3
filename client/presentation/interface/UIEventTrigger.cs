using Engine;

namespace Kestrun;

/// <summary>
/// Tells scripts what the pointer does on an interface element. An event that no script has asked for costs nothing. An
/// overlay can let presses and clicks through to the element below it.
/// </summary>
public sealed partial class UIEventTrigger : Behaviour, IPointerClick, IPointerDown, IPointerUp, IPointerEnter,
    IPointerExit, IBeginDrag, IDrag, IEndDrag, IDrop, ISelected, IUpdateSelected
{
    private bool mIsDown;
    private bool mLongPressTriggered;
    private bool mHasDragged;
    private double mTimePressStarted;
    private PointerEvent? mPointDownEventData;
    /// <summary>Who got a press that went through, by the pointer. He hears of its end, wherever that happens.</summary>
    private readonly Dictionary<PointerEvent, SceneObject> mPassedOn = [];
    private int mHeldFrame;

    /// <summary>Seconds after which a press without a drag counts as a long one.</summary>
    public float durationThreshold { get; set; } = 1;

    /// <summary>Hands presses, releases and clicks on to the element below.</summary>
    public bool passClickEvent { get; set; }

    /// <summary>Only there, in the element's own space; an empty area stands for all of it.</summary>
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
        // First of all, for whoever hears of it may hide the element, which ends the press.
        mIsDown = true;
        mTimePressStarted = Time.RealNow;
        mLongPressTriggered = false;
        mHasDragged = false;
        mPointDownEventData = e;
        mOnDown?.Invoke(e);
        SceneObject? below = CanPass(passClickArea, e)
            ? PassEvent<IPointerDown>(e, (handler, data) => handler.OnPointerDown(data))
            : null;
        if (below == null)
            return;
        mPassedOn[e] = below;
        if (!IsActiveAndEnabled)
            EndPassedOn(e);
    }

    public void OnPointerUp(PointerEvent e)
    {
        mOnUp?.Invoke(e);
        mIsDown = false;
        EndPassedOn(e);
    }

    public void OnPointerClick(PointerEvent e)
    {
        // Where nobody listens for clicks, all of them go through.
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
            Hold();
        mOnUpdateSelect?.Invoke(EventSystem.Current.OrNull()?.SelectedBy);
    }

    /// <summary>A press goes on when another finger selects something else.</summary>
    protected override void OnFrame()
    {
        if (mIsDown && mHeldFrame != Time.Frame)
            Hold();
    }

    /// <summary>Nobody tells a hidden element that it was let go.</summary>
    protected override void OnDisabled()
    {
        mIsDown = false;
        foreach (PointerEvent press in mPassedOn.Keys.ToArray())
            EndPassedOn(press);
    }

    public bool CanPass(Rect area, PointerEvent e)
    {
        if (!passClickEvent)
            return false;
        if (area.Width == 0 || area.Height == 0)
            return true;
        return Transform is RectTransform rect && rect.FromScreen(e.Position, e.Camera, out var local) &&
            area.Contains(local);
    }

    private void Hold()
    {
        mHeldFrame = Time.Frame;
        mOnDowning?.Invoke(mPointDownEventData);
        if (!mIsDown || mLongPressTriggered || mHasDragged || Time.RealNow - mTimePressStarted <= durationThreshold)
            return;
        mLongPressTriggered = true;
        onLongPress.Invoke(mPointDownEventData);
    }

    private void EndPassedOn(PointerEvent e)
    {
        if (mPassedOn.Remove(e, out SceneObject? below) && below != null)
            EventSystem.Send<IPointerUp>(below, e, (handler, data) => handler.OnPointerUp(data));
    }

    /// <returns>Who got it, if there is anybody.</returns>
    private SceneObject? PassEvent<T>(PointerEvent e, Action<T, PointerEvent> call) where T : class
    {
        if (EventSystem.Current.OrNull() is not { } events)
            return null;
        var hits = new List<SceneObject>();
        events.RaycastAll(e.Position, hits);
        int own = hits.IndexOf(SceneObject);
        if (own < 0)
            own = hits.FindLastIndex(hit => hit.Transform.IsChildOf(Transform));
        SceneObject? below = hits.Skip(own + 1).FirstOrDefault(hit => hit != null);
        if (below != null)
            EventSystem.Send(below, e, call);
        return below;
    }
}
