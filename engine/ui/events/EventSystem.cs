namespace Engine;

/// <summary>
/// Sends pointer events to the topmost graphic under each pointer, or to its nearest ancestor that has a handler for
/// the event. When a pointer is released, the order of the events is: pointer up, click or drop, end drag. A pressed
/// element becomes the selected one.
/// </summary>
public sealed class EventSystem : Behaviour
{
    private const int MOUSE_BUTTONS = 3;
    private const float DOUBLE_CLICK_SECONDS = 0.3f;

    private static readonly List<EventSystem> mEnabled = [];

    private readonly List<PointerEvent> mPointers = [];
    private readonly List<SceneObject> mHits = [];
    private bool mInputEnabled = true;

    /// <summary>The event system that was enabled last.</summary>
    public static EventSystem? Current => mEnabled.Count > 0 ? mEnabled[^1] : null;

    public SceneObject? Selected { get; private set; }
    /// <summary>The pointer event that selected the element. If code selected it, this is an empty event.</summary>
    public PointerEvent SelectedBy { get; private set; } = new();
    /// <summary>
    /// The distance in pixels by which a pressed pointer must move before the movement counts as a drag.
    /// </summary>
    public float DragThreshold { get; set; } = 5;

    /// <summary>
    /// True if the interface reacts to pointers and keys. Setting it to false releases everything that is pressed.
    /// </summary>
    public bool InputEnabled
    {
        get => mInputEnabled;
        set
        {
            if (mInputEnabled && !value)
                ReleaseAll();
            mInputEnabled = value;
        }
    }

    internal static void ProcessInput() => Current?.Process();
    internal static void Reset() => mEnabled.Clear();

    public void Select(SceneObject? element) => Select(element, null);

    private void Select(SceneObject? element, PointerEvent? press)
    {
        element = element.OrNull();
        if (ReferenceEquals(element, Selected))
            return;
        SceneObject? previous = Selected;
        Selected = element;
        SelectedBy = press ?? new();
        if (previous != null)
            Send<IDeselected>(previous, null, (handler, _) => handler.OnDeselected());
        // A handler of the first event may have selected another element.
        if (element != null && Selected == element)
            Send<ISelected>(element, null, (handler, _) => handler.OnSelected());
    }

    /// <summary>Returns true if a pointer is over any element. The ID -1 is the mouse.</summary>
    public bool IsPointerOver(int pointerId = PointerEvent.LEFT_BUTTON_ID)
    {
        foreach (PointerEvent pointer in mPointers)
            if (pointer.PointerId == pointerId)
                return pointer.Entered != null;
        return false;
    }

    /// <summary>Finds all elements at a point of the screen, topmost first.</summary>
    public void RaycastAll(Vector2 screen, List<SceneObject> hits)
    {
        hits.Clear();
        FindElementsAndCamera(screen, onlyFirst: false, hits);
    }

    /// <summary>
    /// Calls all components of an element that implement the handler interface <typeparamref name="T"/>. Returns false
    /// if there are none.
    /// </summary>
    public static bool Send<T>(SceneObject element, PointerEvent? e, Action<T, PointerEvent> call) where T : class
    {
        bool hasHandler = false;
        for (int i = 0; i < element.Components.Count; i++)
        {
            Component component = element.Components[i];
            if (component is not T handler || !CanReceiveEvents(component))
                continue;
            hasHandler = true;
            try
            {
                call(handler, e!);
            }
            catch (Exception x)
            {
                Log.Exception(x);
            }
        }
        return hasHandler;
    }

    /// <summary>
    /// Returns the element or its nearest ancestor that has a component with the handler interface
    /// <typeparamref name="T"/>. Returns null if there is none.
    /// </summary>
    public static SceneObject? FindHandler<T>(SceneObject? element) where T : class
    {
        if (element == null)
            return null;
        for (Transform? current = element.Transform; current is not null; current = current.Parent)
            foreach (Component component in current.SceneObject.Components)
                if (component is T && CanReceiveEvents(component))
                    return current.SceneObject;
        return null;
    }

    protected internal override void OnEnabled() => mEnabled.Add(this);

    protected internal override void OnDisabled()
    {
        mEnabled.Remove(this);
        ReleaseAll();
    }

    private static bool CanReceiveEvents(Component component) =>
        component is Behaviour behaviour ? behaviour.IsActiveAndEnabled : !component.IsDestroyed;

    private static void SendToNearest<T>(SceneObject? element, PointerEvent e, Action<T, PointerEvent> call) where T : class
    {
        SceneObject? target = FindHandler<T>(element);
        if (target != null)
            Send(target, e, call);
    }

    /// <summary>Adds the elements at a point of the screen to a list, topmost first.</summary>
    /// <param name="onlyFirst">True to stop after the topmost element.</param>
    /// <returns>The camera that shows the topmost element, if only that one is searched; otherwise null.</returns>
    private static Camera? FindElementsAndCamera(Vector2 screen, bool onlyFirst, List<SceneObject> hits)
    {
        IReadOnlyList<CanvasPage> pages = CanvasSystem.Pages;
        for (int i = pages.Count - 1; i >= 0; i--)
        {
            Canvas canvas = pages[i].Canvas;
            if (canvas == null || !canvas.IsActiveAndEnabled)
                continue;
            Camera? camera = canvas.ViewCamera;
            pages[i].FindElementsAt(screen, camera, onlyFirst, hits);
            if (onlyFirst && hits.Count > 0)
                return camera;
        }
        // Either nothing was found, or the elements may belong to several cameras.
        return null;
    }

    private void Process()
    {
        Selected = Selected.OrNull();
        if (!mInputEnabled)
            return;
        for (int i = 0; i < Input.TouchCount; i++)
            ProcessTouch(Input.GetTouch(i));
        if (Input.TouchCount == 0 && !Input.IsLastInputTouch)
            ProcessMouse();
        if (Selected != null)
            Send<IUpdateSelected>(Selected, null, (handler, _) => handler.OnUpdateSelected());
    }

    private void ProcessMouse()
    {
        SceneObject? hit = FindTopmost(Input.MousePosition, out Camera? camera);
        for (int button = 0; button < MOUSE_BUTTONS; button++)
        {
            // The buttons have the IDs -1, -2 and -3.
            PointerEvent e = GetOrAddPointer(PointerEvent.LEFT_BUTTON_ID - button);
            UpdatePosition(e, Input.MousePosition, hit, camera);
            if (Input.GetMouseButtonDown(button))
                Press(e);
            Drag(e);
            if (Input.GetMouseButtonUp(button))
                Release(e);
            e.Scroll = Input.Scroll;
            if (e.IsPrimary && e.Scroll != Vector2.Zero)
                SendToNearest<IScroll>(e.Entered, e, (handler, x) => handler.OnScroll(x));
        }
    }

    private void ProcessTouch(in Touch touch)
    {
        PointerEvent e = GetOrAddPointer(touch.Id);
        SceneObject? hit = FindTopmost(touch.Position, out Camera? camera);
        UpdatePosition(e, touch.Position, hit, camera);
        if (touch.Phase == TouchPhase.Began)
            Press(e);
        Drag(e);
        if (touch.Phase is not (TouchPhase.Ended or TouchPhase.Canceled))
            return;
        if (touch.Phase == TouchPhase.Canceled)
            e.EligibleForClick = false;
        Release(e);
        UpdateEnteredElements(e, hit: null);
        mPointers.Remove(e);
    }

    private PointerEvent GetOrAddPointer(int id)
    {
        foreach (PointerEvent pointer in mPointers)
            if (pointer.PointerId == id)
                return pointer;
        var added = new PointerEvent { PointerId = id };
        bool isMouseButton = id < 0;
        if (isMouseButton)
            added.Position = Input.MousePosition;
        mPointers.Add(added);
        return added;
    }

    private SceneObject? FindTopmost(Vector2 position, out Camera? camera)
    {
        mHits.Clear();
        camera = FindElementsAndCamera(position, onlyFirst: true, mHits);
        return mHits.Count > 0 ? mHits[0] : null;
    }

    /// <summary>Moves a pointer, and sends enter and exit events if it is now over another element.</summary>
    private static void UpdatePosition(PointerEvent e, Vector2 position, SceneObject? hit, Camera? camera)
    {
        e.Delta = position - e.Position;
        e.Position = position;
        hit = hit.OrNull();
        // Until the pointer is released, its positions belong to the camera that shows the pressed element.
        if (e.Pressed == null && !e.Dragging)
            e.Camera = camera;
        if (hit is not null)
        {
            var rect = (RectTransform)hit.Transform;
            if (rect.TryGetLocalPoint(position, camera, out Vector2 local))
                e.WorldPosition = rect.TransformPoint(new Vector3(local, 0));
        }
        UpdateEnteredElements(e, hit);
    }

    /// <summary>
    /// Sends exit events to the elements that the pointer has left, from the innermost to the outermost one. Then sends
    /// enter events to the elements that it has entered, from the outermost to the innermost one.
    /// </summary>
    private static void UpdateEnteredElements(PointerEvent e, SceneObject? hit)
    {
        SceneObject? previous = e.Entered.OrNull();
        if (ReferenceEquals(previous, hit))
            return;
        e.Entered = hit;
        if (!e.IsPrimary)
            return;
        for (Transform? exited = previous?.Transform; exited is not null; exited = exited.Parent)
        {
            // The pointer is still over this ancestor, and so over all of its ancestors.
            if (hit is not null && hit.Transform.IsChildOf(exited))
                break;
            Send<IPointerExit>(exited.SceneObject, e, (handler, x) => handler.OnPointerExit(x));
        }
        if (hit is not null)
            SendEnterEvents(hit.Transform, previous?.Transform, e);
    }

    /// <summary>
    /// Sends enter events to an element and its ancestors, except for those that the pointer was over before.
    /// </summary>
    private static void SendEnterEvents(Transform entered, Transform? previous, PointerEvent e)
    {
        if (previous is not null && previous.IsChildOf(entered))
            return;
        if (entered.Parent is { } parent)
            SendEnterEvents(parent, previous, e);
        Send<IPointerEnter>(entered.SceneObject, e, (handler, x) => handler.OnPointerEnter(x));
    }

    /// <summary>
    /// Sends the events for a pressed pointer, and remembers which elements a click or a drag would belong to.
    /// </summary>
    private void Press(PointerEvent e)
    {
        SceneObject? hit = e.Entered;
        bool isNearLastPress = Vector2.Distance(e.PressPosition, e.Position) <= DragThreshold;
        e.PressPosition = e.Position;
        e.Delta = Vector2.Zero;
        e.Dragging = false;
        e.EligibleForClick = true;

        SceneObject? selectable = FindHandler<ISelected>(hit);
        Select(selectable == null ? FindHandler<IUpdateSelected>(hit) : selectable, e);

        bool isRepeated = isNearLastPress && Time.RealNow - e.PressTime < DOUBLE_CLICK_SECONDS;
        e.ClickCount = isRepeated ? e.ClickCount + 1 : 1;
        e.PressTime = Time.RealNow;

        e.ClickTarget = FindHandler<IPointerClick>(hit);
        e.Dragged = FindHandler<IDrag>(hit);
        // For example, a list stops scrolling as soon as the player touches it.
        if (e.Dragged != null)
            Send<IPressedWithin>(e.Dragged, e, (handler, _) => handler.OnPressedWithin());
        e.Pressed = FindHandler<IPointerDown>(hit);
        if (e.Pressed == null)
            e.Pressed = e.ClickTarget;
        if (e.Pressed != null)
            Send<IPointerDown>(e.Pressed, e, (handler, x) => handler.OnPointerDown(x));
    }

    /// <summary>Sends drag events if a pressed pointer has moved far enough.</summary>
    private void Drag(PointerEvent e)
    {
        if (e.Dragged == null || e.Delta == Vector2.Zero)
            return;
        if (!e.Dragging)
        {
            if (Vector2.Distance(e.Position, e.PressPosition) < DragThreshold)
                return;
            e.Dragging = true;
            Send<IBeginDrag>(e.Dragged, e, (handler, x) => handler.OnBeginDrag(x));
            CancelPressForDrag(e);
        }
        // A handler may have destroyed the element, or ended the drag.
        if (e.Dragged != null)
            Send<IDrag>(e.Dragged, e, (handler, x) => handler.OnDrag(x));
    }

    /// <summary>
    /// Releases the pressed element when a drag of another one begins. For example, a button in a list isn't clicked if
    /// the player scrolls the list.
    /// </summary>
    private static void CancelPressForDrag(PointerEvent e)
    {
        if (e.Pressed == null || e.Pressed == e.Dragged)
            return;
        Send<IPointerUp>(e.Pressed, e, (handler, x) => handler.OnPointerUp(x));
        e.EligibleForClick = false;
        e.Pressed = null;
    }

    private static void Release(PointerEvent e)
    {
        if (e.Pressed != null)
            Send<IPointerUp>(e.Pressed, e, (handler, x) => handler.OnPointerUp(x));
        // A click must begin and end on the same element.
        SceneObject? clickTarget = FindHandler<IPointerClick>(e.Entered);
        if (e.EligibleForClick && clickTarget != null && clickTarget == e.ClickTarget)
            Send<IPointerClick>(clickTarget, e, (handler, x) => handler.OnPointerClick(x));
        else if (e.Dragging)
            SendToNearest<IDrop>(e.Entered, e, (handler, x) => handler.OnDrop(x));
        if (e.Dragging && e.Dragged != null)
            Send<IEndDrag>(e.Dragged, e, (handler, x) => handler.OnEndDrag(x));
        e.EligibleForClick = e.Dragging = false;
        e.Pressed = e.Dragged = null;
    }

    /// <summary>Releases all pointers without a click, and deselects the selected element.</summary>
    private void ReleaseAll()
    {
        for (int i = mPointers.Count - 1; i >= 0; i--)
        {
            PointerEvent e = mPointers[i];
            e.EligibleForClick = false;
            UpdateEnteredElements(e, hit: null);
            Release(e);
        }
        mPointers.Clear();
        Select(null);
    }
}
