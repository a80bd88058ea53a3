namespace Engine;

/// <summary>
/// Shows a part of a larger content. The player scrolls it by dragging, with the mouse wheel or with scroll bars. After
/// a quick drag the content glides on. Content that was pulled beyond its edge springs back.
/// </summary>
public sealed class ScrollView : Behaviour, IInterfaceElement, IBeginDrag, IDrag, IEndDrag, IScroll, IPressedWithin
{
    /// <summary>The fraction of the gliding speed that is left after one second.</summary>
    private const float SPEED_AFTER_SECOND = 0.08f;
    /// <summary>
    /// The time in seconds in which content that was pulled beyond its edge covers most of the way back.
    /// </summary>
    private const float SPRING_SECONDS = 0.1f;
    /// <summary>
    /// How quickly the measured speed of a drag follows the pointer, and how quickly the content moves after a turn of
    /// the wheel. With a value of 20, the remaining difference shrinks by 20 % in a hundredth of a second.
    /// </summary>
    private const float SPEED_SMOOTHING = 20, WHEEL_SMOOTHING = 18;
    /// <summary>
    /// When the player pulls the content a short distance beyond its edge, the content moves by this fraction of the
    /// distance. The further the player pulls, the smaller the fraction becomes.
    /// </summary>
    private const float EDGE_MOVEMENT = 0.55f;
    /// <summary>Content that glides more slowly than this stops. Units of the interface per second.</summary>
    private const float MIN_SPEED = 5;

    /// <summary>The positions of the content and of the pointer when the drag began.</summary>
    private Vector2 mContentStart, mPointerStart;
    private Vector2 mSpeed, mLastPosition;
    /// <summary>The distance that the content still has to move because the player has turned the wheel.</summary>
    private Vector2 mWheelDistance;
    private bool mIsDragged;
    private RectTransform? mContent;
    private ScrollBar? mHorizontalBar, mVerticalBar;

    public RectTransform? Content { get => mContent; set => mContent = value; }
    /// <summary>
    /// The area in which the content is visible. If it isn't set, the content is visible in the rectangle of the scroll
    /// view itself.
    /// </summary>
    public RectTransform? Viewport { get; set; }
    public bool Horizontal { get; set; }
    public bool Vertical { get; set; } = true;
    /// <summary>True if the player can pull the content a little beyond its edge.</summary>
    public bool Elastic { get; set; } = true;
    public bool Inertia { get; set; } = true;
    /// <summary>The distance that one notch of the mouse wheel scrolls, in units of the interface.</summary>
    public float WheelStep { get; set; } = 48;

    /// <summary>
    /// The scroll bar that shows the position of the content. It is hidden while all of the content is visible.
    /// </summary>
    public ScrollBar? HorizontalBar
    {
        get => mHorizontalBar;
        set => Connect(ref mHorizontalBar, value, OnHorizontalBarMoved);
    }

    public ScrollBar? VerticalBar
    {
        get => mVerticalBar;
        set => Connect(ref mVerticalBar, value, OnVerticalBarMoved);
    }

    /// <summary>The scroll position on both axes, from 0 (left or bottom) to 1 (right or top).</summary>
    [NotCopied]
    public Vector2 Position
    {
        get
        {
            if (mContent == null)
                return new Vector2(0, 1);
            (Vector2 min, Vector2 max) = GetPositionRange();
            Vector2 position = ContentPosition;
            // Scrolling to the right moves the content to the left, and scrolling up moves it down. So the fraction is 0 at
            // the highest position of the content, and 1 at the lowest.
            return new Vector2(
                GetFraction(position.X, max.X, min.X, valueIfEmpty: 0),
                GetFraction(position.Y, max.Y, min.Y, valueIfEmpty: 1));
        }
        set
        {
            if (mContent == null)
                return;
            (Vector2 min, Vector2 max) = GetPositionRange();
            mSpeed = mWheelDistance = Vector2.Zero;
            ContentPosition = new Vector2(float.Lerp(max.X, min.X, value.X), float.Lerp(max.Y, min.Y, value.Y));
        }
    }

    public event Action<Vector2>? Scrolled;

    private RectTransform ViewportOrSelf => Viewport == null ? (RectTransform)Transform : Viewport;

    /// <summary>The position of the content's pivot, in the space of its parent.</summary>
    private Vector2 ContentPosition
    {
        get => new(mContent!.LocalPosition.X, mContent.LocalPosition.Y);
        set => mContent!.LocalPosition = new Vector3(value, mContent.LocalPosition.Z);
    }

    /// <summary>Stops the gliding content when the player presses it.</summary>
    void IPressedWithin.OnPressedWithin() => mSpeed = mWheelDistance = Vector2.Zero;

    public void OnBeginDrag(PointerEvent e)
    {
        if (!e.IsPrimary || mContent == null)
            return;
        if (!ViewportOrSelf.TryGetLocalPoint(e.PressPosition, e.Camera, out mPointerStart))
            return;
        mIsDragged = true;
        mContentStart = ContentPosition;
        mSpeed = mWheelDistance = Vector2.Zero;
    }

    public void OnDrag(PointerEvent e)
    {
        if (!mIsDragged || mContent == null)
            return;
        if (!ViewportOrSelf.TryGetLocalPoint(e.Position, e.Camera, out Vector2 pointer))
            return;
        Vector2 position = mContentStart + KeepScrollableAxes(pointer - mPointerStart);
        Vector2 excess = position - ClampPosition(position);
        Vector2 visibleExcess = Elastic ? ApplyResistance(excess, ViewportOrSelf.Rect.Size) : Vector2.Zero;
        ContentPosition = position - excess + visibleExcess;
    }

    public void OnEndDrag(PointerEvent e) => mIsDragged = false;

    public void OnScroll(PointerEvent e)
    {
        if (mContent == null)
            return;
        // Most mice have only a vertical wheel, so it also scrolls lists that can only be scrolled horizontally.
        bool isOnlyHorizontal = Horizontal && !Vertical;
        Vector2 notches = isOnlyHorizontal
            ? new Vector2(e.Scroll.X + e.Scroll.Y, 0)
            : new Vector2(e.Scroll.X, -e.Scroll.Y);
        mSpeed = Vector2.Zero;
        Vector2 target = ClampPosition(ContentPosition + mWheelDistance + KeepScrollableAxes(notches * WheelStep));
        mWheelDistance = target - ContentPosition;
    }

    internal override void OnActivated()
    {
        mIsDragged = false;
        mSpeed = mWheelDistance = Vector2.Zero;
    }

    protected internal override void OnLate()
    {
        if (mContent == null)
            return;
        float seconds = Time.RealDelta;
        Vector2 position = ContentPosition;
        if (mIsDragged)
        {
            // Smooth the speed, because the pointer doesn't move evenly. The content glides on with it after the drag.
            if (seconds > 0)
            {
                Vector2 currentSpeed = (position - mLastPosition) / seconds;
                mSpeed = Vector2.Lerp(mSpeed, currentSpeed, Math.Min(1, seconds * SPEED_SMOOTHING));
            }
        }
        else if (mWheelDistance != Vector2.Zero)
            position += TakeWheelStep(seconds);
        else
            position = Glide(position, seconds);

        if (position != ContentPosition)
            ContentPosition = position;
        if (position != mLastPosition)
        {
            mLastPosition = position;
            Scrolled?.Invoke(Position);
        }
        UpdateBars();
    }

    /// <summary>Returns where a value is in a range, from 0 to 1.</summary>
    /// <param name="valueIfEmpty">The result if the range has no length.</param>
    private static float GetFraction(float value, float from, float to, float valueIfEmpty) =>
        Math.Abs(to - from) < 0.01f ? valueIfEmpty : Math.Clamp((value - from) / (to - from), 0, 1);

    /// <summary>
    /// Returns how far the content really moves beyond its edge if the player pulls it by this distance. The further
    /// the player pulls, the less the content follows. It never moves further than the size of the view.
    /// </summary>
    private static Vector2 ApplyResistance(Vector2 excess, Vector2 view)
    {
        for (int axis = 0; axis < 2; axis++)
        {
            float length = Math.Max(1, view[axis]);
            // This is 0 without a pull, and approaches 1 for very long ones.
            float fractionOfView = 1 - 1 / (Math.Abs(excess[axis]) * EDGE_MOVEMENT / length + 1);
            excess[axis] = MathF.CopySign(fractionOfView, excess[axis]) * length;
        }
        return excess;
    }

    /// <summary>Returns a movement without the part along axes on which the content can't be scrolled.</summary>
    private Vector2 KeepScrollableAxes(Vector2 movement) => new(Horizontal ? movement.X : 0, Vertical ? movement.Y : 0);

    /// <summary>
    /// Returns the lowest and highest positions of the content at which it still fills the view. Content that is
    /// smaller than the view stays at the upper left.
    /// </summary>
    private (Vector2 Min, Vector2 Max) GetPositionRange()
    {
        RectTransform content = mContent!;
        Span<Vector3> corners = stackalloc Vector3[4];
        ViewportOrSelf.GetWorldCorners(corners);
        Transform? parent = content.Parent;
        Vector3 low = parent is null ? corners[0] : parent.InverseTransformPoint(corners[0]);
        Vector3 high = parent is null ? corners[2] : parent.InverseTransformPoint(corners[2]);
        Rect rect = content.Rect;
        Vector2 scale = new(content.LocalScale.X, content.LocalScale.Y);
        // The positions at which the lower left corners of content and view are in the same place, and the upper right
        // ones.
        Vector2 atLowerLeft = new Vector2(low.X, low.Y) - new Vector2(rect.XMin, rect.YMin) * scale;
        Vector2 atUpperRight = new Vector2(high.X, high.Y) - new Vector2(rect.XMax, rect.YMax) * scale;
        // Large content can move between these positions. Small content stays at the left, which is atLowerLeft.X, and at
        // the top, which is atUpperRight.Y.
        var min = new Vector2(Math.Min(atUpperRight.X, atLowerLeft.X), atUpperRight.Y);
        var max = new Vector2(atLowerLeft.X, Math.Max(atLowerLeft.Y, atUpperRight.Y));
        return (min, max);
    }

    private Vector2 ClampPosition(Vector2 position)
    {
        (Vector2 min, Vector2 max) = GetPositionRange();
        Vector2 clamped = Vector2.Clamp(position, min, max);
        return new Vector2(Horizontal ? clamped.X : position.X, Vertical ? clamped.Y : position.Y);
    }

    /// <summary>
    /// Returns how far the content moves in this frame because of the wheel, and subtracts that from the remaining
    /// distance.
    /// </summary>
    private Vector2 TakeWheelStep(float seconds)
    {
        Vector2 step = mWheelDistance * Math.Min(1, seconds * WHEEL_SMOOTHING);
        bool isAlmostThere = mWheelDistance.LengthSquared() < 0.25f;
        if (isAlmostThere)
            step = mWheelDistance;
        mWheelDistance -= step;
        return step;
    }

    /// <summary>
    /// Returns the next position of content that isn't being dragged. On each axis, the content springs back if it is
    /// beyond its edge, and glides on otherwise.
    /// </summary>
    private Vector2 Glide(Vector2 position, float seconds)
    {
        Vector2 clamped = ClampPosition(position);
        for (int axis = 0; axis < 2; axis++)
        {
            float excess = position[axis] - clamped[axis];
            if (Math.Abs(excess) > 0.01f)
            {
                mSpeed[axis] = 0;
                // After SPRING_SECONDS, 14 % of the excess remain.
                float remaining = excess * MathF.Exp(-seconds / SPRING_SECONDS * 2);
                position[axis] = clamped[axis] + (Math.Abs(remaining) < 0.5f ? 0 : remaining);
                continue;
            }
            if (!Inertia || Math.Abs(mSpeed[axis]) < MIN_SPEED)
            {
                mSpeed[axis] = 0;
                continue;
            }
            mSpeed[axis] *= MathF.Pow(SPEED_AFTER_SECOND, seconds);
            position[axis] += mSpeed[axis] * seconds;
        }
        return Elastic ? position : ClampPosition(position);
    }

    private void UpdateBars()
    {
        if (mHorizontalBar == null && mVerticalBar == null)
            return;
        Vector2 visibleFraction = ViewportOrSelf.Rect.Size / Vector2.Max(mContent!.Rect.Size, Vector2.One);
        Vector2 position = Position;
        UpdateBar(mHorizontalBar, visibleFraction.X, position.X);
        UpdateBar(mVerticalBar, visibleFraction.Y, position.Y);
    }

    private static void UpdateBar(ScrollBar? bar, float visibleFraction, float position)
    {
        if (bar == null)
            return;
        bar.SceneObject.SetActive(visibleFraction < 0.999f);
        bar.Size = visibleFraction;
        bar.Value = position;
    }

    /// <summary>Sets a scroll bar, and moves the event handler from the old scroll bar to the new one.</summary>
    private static void Connect(ref ScrollBar? field, ScrollBar? bar, Action<float> onMoved)
    {
        if (field is not null)
            field.Changed -= onMoved;
        field = bar;
        if (bar is not null)
            bar.Changed += onMoved;
    }

    private void OnHorizontalBarMoved(float value) => Position = Position with { X = value };
    private void OnVerticalBarMoved(float value) => Position = Position with { Y = value };
}
