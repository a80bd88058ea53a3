namespace Engine;

/// <summary>
/// A window onto a larger content, moved by dragging, by the wheel and by its bars. Let go in motion it glides on, and
/// from beyond its edge it springs back.
/// </summary>
public sealed class ScrollView : Behaviour, IInterfaceElement, IBeginDrag, IDrag, IEndDrag, IScroll, IPressedWithin
{
    /// <summary>The speed that is left after a second of gliding.</summary>
    private const float GLIDE = 0.08f;
    /// <summary>Seconds in which most of the way back to the edge is done.</summary>
    private const float SPRING = 0.1f;
    private const float SLOWEST = 5;

    private Vector2 mContentStart, mPointerStart, mSpeed, mLastPlace, mWheelRest;
    private bool mIsDragged;
    private RectTransform? mContent;
    private ScrollBar? mHorizontalBar, mVerticalBar;

    public RectTransform? Content { get => mContent; set => mContent = value; }
    /// <summary>What the content is seen through; the view itself unless set.</summary>
    public RectTransform? Viewport { get; set; }
    public bool Horizontal { get; set; }
    public bool Vertical { get; set; } = true;
    /// <summary>The content can be pulled a little beyond its edge.</summary>
    public bool Elastic { get; set; } = true;
    public bool Inertia { get; set; } = true;
    /// <summary>Units for a notch of the wheel.</summary>
    public float WheelStep { get; set; } = 48;

    /// <summary>Bars show where the content stands, and hide while all of it is seen.</summary>
    public ScrollBar? HorizontalBar
    {
        get => mHorizontalBar;
        set => Connect(ref mHorizontalBar, value, OnHorizontalBar);
    }

    public ScrollBar? VerticalBar
    {
        get => mVerticalBar;
        set => Connect(ref mVerticalBar, value, OnVerticalBar);
    }

    /// <summary>From 0 (left, bottom) to 1.</summary>
    [NotCopied]
    public Vector2 Position
    {
        get
        {
            if (mContent == null)
                return new Vector2(0, 1);
            (Vector2 min, Vector2 max) = Bounds();
            Vector2 place = Place;
            return new Vector2(Part(place.X, max.X, min.X, 0), Part(place.Y, max.Y, min.Y, 1));
        }
        set
        {
            if (mContent == null)
                return;
            (Vector2 min, Vector2 max) = Bounds();
            mSpeed = mWheelRest = Vector2.Zero;
            Place = new Vector2(float.Lerp(max.X, min.X, value.X), float.Lerp(max.Y, min.Y, value.Y));
        }
    }

    public event Action<Vector2>? Scrolled;

    private RectTransform View => Viewport == null ? (RectTransform)Transform : Viewport;

    /// <summary>Of the content's pivot, in the space of its parent.</summary>
    private Vector2 Place
    {
        get => new(mContent!.LocalPosition.X, mContent.LocalPosition.Y);
        set => mContent!.LocalPosition = new Vector3(value, mContent.LocalPosition.Z);
    }

    /// <summary>A touch stops the glide.</summary>
    void IPressedWithin.OnPressedWithin() => mSpeed = mWheelRest = Vector2.Zero;

    public void OnBeginDrag(PointerEvent e)
    {
        if (e.PointerId < -1 || mContent == null || !View.FromScreen(e.PressPosition, e.Camera, out mPointerStart))
            return;
        mIsDragged = true;
        mContentStart = Place;
        mSpeed = mWheelRest = Vector2.Zero;
    }

    public void OnDrag(PointerEvent e)
    {
        if (!mIsDragged || mContent == null || !View.FromScreen(e.Position, e.Camera, out Vector2 pointer))
            return;
        Vector2 place = mContentStart + Allowed(pointer - mPointerStart);
        Vector2 excess = place - Clamped(place);
        Place = place - excess + (Elastic ? Resisted(excess, View.Rect.Size) : Vector2.Zero);
    }

    public void OnEndDrag(PointerEvent e) => mIsDragged = false;

    public void OnScroll(PointerEvent e)
    {
        if (mContent == null)
            return;
        // The usual wheel turns one way only, so it moves a list that lies flat as well.
        bool isFlat = Horizontal && !Vertical;
        Vector2 turn = isFlat ? new Vector2(e.Scroll.X + e.Scroll.Y, 0) : new Vector2(e.Scroll.X, -e.Scroll.Y);
        mSpeed = Vector2.Zero;
        Vector2 target = Clamped(Place + mWheelRest + Allowed(turn * WheelStep));
        mWheelRest = target - Place;
    }

    internal override void Activated()
    {
        mIsDragged = false;
        mSpeed = mWheelRest = Vector2.Zero;
    }

    protected internal override void OnLate()
    {
        if (mContent == null)
            return;
        float seconds = Time.RealDelta;
        Vector2 place = Place;
        if (mIsDragged)
        {
            if (seconds > 0)
                mSpeed = Vector2.Lerp(mSpeed, (place - mLastPlace) / seconds, Math.Min(1, seconds * 20));
        }
        else if (mWheelRest != Vector2.Zero)
            place += GlideWheel(seconds);
        else
            place = Glide(place, seconds);
        if (place != Place)
            Place = place;
        if (place != mLastPlace)
        {
            mLastPlace = place;
            Scrolled?.Invoke(Position);
        }
        ShowBars();
    }

    private static float Part(float value, float from, float to, float otherwise) =>
        Math.Abs(to - from) < 0.01f ? otherwise : Math.Clamp((value - from) / (to - from), 0, 1);

    /// <summary>The further, the harder, and never by more than the view's own size.</summary>
    private static Vector2 Resisted(Vector2 excess, Vector2 view)
    {
        for (int axis = 0; axis < 2; axis++)
        {
            float length = Math.Max(1, view[axis]);
            excess[axis] = MathF.CopySign(1 - 1 / (Math.Abs(excess[axis]) * 0.55f / length + 1), excess[axis]) * length;
        }
        return excess;
    }

    private Vector2 Allowed(Vector2 way) => new(Horizontal ? way.X : 0, Vertical ? way.Y : 0);

    /// <summary>
    /// Between which places the content covers the view; a content that is smaller stays left and on top.
    /// </summary>
    private (Vector2 Min, Vector2 Max) Bounds()
    {
        RectTransform content = mContent!;
        Span<Vector3> corners = stackalloc Vector3[4];
        View.GetWorldCorners(corners);
        Transform? parent = content.Parent;
        Vector3 low = parent is null ? corners[0] : parent.InverseTransformPoint(corners[0]);
        Vector3 high = parent is null ? corners[2] : parent.InverseTransformPoint(corners[2]);
        Rect rect = content.Rect;
        Vector2 scale = new(content.LocalScale.X, content.LocalScale.Y);
        Vector2 atLow = new Vector2(low.X, low.Y) - new Vector2(rect.XMin, rect.YMin) * scale;
        Vector2 atHigh = new Vector2(high.X, high.Y) - new Vector2(rect.XMax, rect.YMax) * scale;
        return (new Vector2(Math.Min(atHigh.X, atLow.X), atHigh.Y), new Vector2(atLow.X, Math.Max(atLow.Y, atHigh.Y)));
    }

    private Vector2 Clamped(Vector2 place)
    {
        (Vector2 min, Vector2 max) = Bounds();
        Vector2 clamped = Vector2.Clamp(place, min, max);
        return new Vector2(Horizontal ? clamped.X : place.X, Vertical ? clamped.Y : place.Y);
    }

    private Vector2 GlideWheel(float seconds)
    {
        Vector2 step = mWheelRest * Math.Min(1, seconds * 18);
        if (mWheelRest.LengthSquared() < 0.25f)
            step = mWheelRest;
        mWheelRest -= step;
        return step;
    }

    private Vector2 Glide(Vector2 place, float seconds)
    {
        Vector2 clamped = Clamped(place);
        for (int axis = 0; axis < 2; axis++)
        {
            float excess = place[axis] - clamped[axis];
            if (Math.Abs(excess) > 0.01f)
            {
                mSpeed[axis] = 0;
                float rest = excess * MathF.Exp(-seconds / SPRING * 2);
                place[axis] = clamped[axis] + (Math.Abs(rest) < 0.5f ? 0 : rest);
                continue;
            }
            if (!Inertia || Math.Abs(mSpeed[axis]) < SLOWEST)
            {
                mSpeed[axis] = 0;
                continue;
            }
            mSpeed[axis] *= MathF.Pow(GLIDE, seconds);
            place[axis] += mSpeed[axis] * seconds;
        }
        return Elastic ? place : Clamped(place);
    }

    private void ShowBars()
    {
        if (mHorizontalBar == null && mVerticalBar == null)
            return;
        Vector2 seen = View.Rect.Size / Vector2.Max(mContent!.Rect.Size, Vector2.One), position = Position;
        Show(mHorizontalBar, seen.X, position.X);
        Show(mVerticalBar, seen.Y, position.Y);
    }

    private static void Show(ScrollBar? bar, float seen, float position)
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

    private void OnHorizontalBar(float value) => Position = Position with { X = value };
    private void OnVerticalBar(float value) => Position = Position with { Y = value };
}
