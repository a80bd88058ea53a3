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
    private const float MIN_SPEED = 5;

    private Vector2 mContentStart, mPointerStart, mSpeed, mLastPosition, mWheelDistance;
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
            Vector2 place = ContentPosition;
            return new Vector2(GetFraction(place.X, max.X, min.X, 0), GetFraction(place.Y, max.Y, min.Y, 1));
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
        if (e.PointerId < -1 || mContent == null || !ViewportOrSelf.TryGetLocalPoint(e.PressPosition, e.Camera, out mPointerStart))
            return;
        mIsDragged = true;
        mContentStart = ContentPosition;
        mSpeed = mWheelDistance = Vector2.Zero;
    }

    public void OnDrag(PointerEvent e)
    {
        if (!mIsDragged || mContent == null || !ViewportOrSelf.TryGetLocalPoint(e.Position, e.Camera, out Vector2 pointer))
            return;
        Vector2 place = mContentStart + KeepScrollableAxes(pointer - mPointerStart);
        Vector2 excess = place - ClampPosition(place);
        ContentPosition = place - excess + (Elastic ? ApplyResistance(excess, ViewportOrSelf.Rect.Size) : Vector2.Zero);
    }

    public void OnEndDrag(PointerEvent e) => mIsDragged = false;

    public void OnScroll(PointerEvent e)
    {
        if (mContent == null)
            return;
        // Most mice have only a vertical wheel, so it also scrolls lists that can only be scrolled horizontally.
        bool isFlat = Horizontal && !Vertical;
        Vector2 turn = isFlat ? new Vector2(e.Scroll.X + e.Scroll.Y, 0) : new Vector2(e.Scroll.X, -e.Scroll.Y);
        mSpeed = Vector2.Zero;
        Vector2 target = ClampPosition(ContentPosition + mWheelDistance + KeepScrollableAxes(turn * WheelStep));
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
        Vector2 place = ContentPosition;
        if (mIsDragged)
        {
            if (seconds > 0)
                mSpeed = Vector2.Lerp(mSpeed, (place - mLastPosition) / seconds, Math.Min(1, seconds * 20));
        }
        else if (mWheelDistance != Vector2.Zero)
            place += GlideWheel(seconds);
        else
            place = Glide(place, seconds);
        if (place != ContentPosition)
            ContentPosition = place;
        if (place != mLastPosition)
        {
            mLastPosition = place;
            Scrolled?.Invoke(Position);
        }
        UpdateBars();
    }

    private static float GetFraction(float value, float from, float to, float otherwise) =>
        Math.Abs(to - from) < 0.01f ? otherwise : Math.Clamp((value - from) / (to - from), 0, 1);

    /// <summary>
    /// Returns how far the content really moves beyond its edge if the player pulls it by this distance. The further
    /// the player pulls, the less the content follows. It never moves further than the size of the view.
    /// </summary>
    private static Vector2 ApplyResistance(Vector2 excess, Vector2 view)
    {
        for (int axis = 0; axis < 2; axis++)
        {
            float length = Math.Max(1, view[axis]);
            excess[axis] = MathF.CopySign(1 - 1 / (Math.Abs(excess[axis]) * 0.55f / length + 1), excess[axis]) * length;
        }
        return excess;
    }

    private Vector2 KeepScrollableAxes(Vector2 way) => new(Horizontal ? way.X : 0, Vertical ? way.Y : 0);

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
        Vector2 atLow = new Vector2(low.X, low.Y) - new Vector2(rect.XMin, rect.YMin) * scale;
        Vector2 atHigh = new Vector2(high.X, high.Y) - new Vector2(rect.XMax, rect.YMax) * scale;
        return (new Vector2(Math.Min(atHigh.X, atLow.X), atHigh.Y), new Vector2(atLow.X, Math.Max(atLow.Y, atHigh.Y)));
    }

    private Vector2 ClampPosition(Vector2 place)
    {
        (Vector2 min, Vector2 max) = GetPositionRange();
        Vector2 clamped = Vector2.Clamp(place, min, max);
        return new Vector2(Horizontal ? clamped.X : place.X, Vertical ? clamped.Y : place.Y);
    }

    private Vector2 GlideWheel(float seconds)
    {
        Vector2 step = mWheelDistance * Math.Min(1, seconds * 18);
        if (mWheelDistance.LengthSquared() < 0.25f)
            step = mWheelDistance;
        mWheelDistance -= step;
        return step;
    }

    private Vector2 Glide(Vector2 place, float seconds)
    {
        Vector2 clamped = ClampPosition(place);
        for (int axis = 0; axis < 2; axis++)
        {
            float excess = place[axis] - clamped[axis];
            if (Math.Abs(excess) > 0.01f)
            {
                mSpeed[axis] = 0;
                float rest = excess * MathF.Exp(-seconds / SPRING_SECONDS * 2);
                place[axis] = clamped[axis] + (Math.Abs(rest) < 0.5f ? 0 : rest);
                continue;
            }
            if (!Inertia || Math.Abs(mSpeed[axis]) < MIN_SPEED)
            {
                mSpeed[axis] = 0;
                continue;
            }
            mSpeed[axis] *= MathF.Pow(SPEED_AFTER_SECOND, seconds);
            place[axis] += mSpeed[axis] * seconds;
        }
        return Elastic ? place : ClampPosition(place);
    }

    private void UpdateBars()
    {
        if (mHorizontalBar == null && mVerticalBar == null)
            return;
        Vector2 seen = ViewportOrSelf.Rect.Size / Vector2.Max(mContent!.Rect.Size, Vector2.One), position = Position;
        UpdateBar(mHorizontalBar, seen.X, position.X);
        UpdateBar(mVerticalBar, seen.Y, position.Y);
    }

    private static void UpdateBar(ScrollBar? bar, float seen, float position)
    {
        if (bar == null)
            return;
        bar!.SceneObject.SetActive(seen < 0.999f);
        bar.Size = seen;
        bar.Value = position;
    }

    private static void Connect(ref ScrollBar? field, ScrollBar? bar, Action<float> moved)
    {
        if (field is not null)
            field.Changed -= moved;
        field = bar;
        if (bar is not null)
            bar.Changed += moved;
    }

    private void OnHorizontalBarMoved(float value) => Position = Position with { X = value };
    private void OnVerticalBarMoved(float value) => Position = Position with { Y = value };
}
