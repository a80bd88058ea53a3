namespace Engine;

public enum SliderDirection { LeftToRight, RightToLeft, BottomToTop, TopToBottom }

/// <summary>
/// A value between two ends, set by dragging or by a click anywhere on it. Without
/// <see cref="Selectable.Interactable"/> it is a progress bar.
/// </summary>
public sealed class Slider : Selectable, IDrag
{
    private float mMin, mMax = 1, mValue;
    private bool mWholeNumbers;
    private SliderDirection mDirection;
    private RectTransform? mFill, mHandle;
    private Vector2 mGrip;

    public float Min { get => mMin; set => ChangeRange(ref mMin, value); }
    public float Max { get => mMax; set => ChangeRange(ref mMax, value); }
    public bool WholeNumbers { get => mWholeNumbers; set => ChangeRange(ref mWholeNumbers, value); }
    public SliderDirection Direction { get => mDirection; set => ChangeRange(ref mDirection, value); }

    public float Value
    {
        get => mValue;
        set
        {
            value = Sound(value);
            if (mValue == value)
                return;
            mValue = value;
            Show();
            Changed?.Invoke(value);
        }
    }

    /// <summary>The value as a part of the way from end to end.</summary>
    [NotCopied]
    public float NormalizedValue
    {
        get => mMax == mMin ? 0 : (mValue - mMin) / (mMax - mMin);
        set => Value = mMin + (mMax - mMin) * Math.Clamp(value, 0, 1);
    }

    /// <summary>Reaches from the start to the value in its parent; a filled image fills instead.</summary>
    public RectTransform? Fill { get => mFill; set => ChangeRange(ref mFill, value); }
    /// <summary>Stands at the value in its parent.</summary>
    public RectTransform? Handle { get => mHandle; set => ChangeRange(ref mHandle, value); }

    public event Action<float>? Changed;

    private int Axis => mDirection is SliderDirection.LeftToRight or SliderDirection.RightToLeft ? 0 : 1;
    private bool IsReversed => mDirection is SliderDirection.RightToLeft or SliderDirection.TopToBottom;

    /// <summary>Along which the parts move.</summary>
    private RectTransform Track
    {
        get
        {
            RectTransform? part = mHandle != null ? mHandle : mFill;
            return part != null && part.Parent is RectTransform parent ? parent : (RectTransform)Transform;
        }
    }

    public override void OnPointerDown(PointerEvent e)
    {
        base.OnPointerDown(e);
        if (e.PointerId < -1 || !IsInteractable)
            return;
        // A handle taken at its edge doesn't jump below the pointer.
        mGrip = default;
        if (mHandle != null && mHandle.FromScreen(e.Position, e.Camera, out Vector2 local)
            && mHandle.Rect.Contains(local))
            mGrip = local - mHandle.Rect.Center;
        else
            Follow(e);
    }

    public void OnDrag(PointerEvent e)
    {
        if (e.PointerId >= -1 && IsInteractable)
            Follow(e);
    }

    internal override void Activated()
    {
        base.Activated();
        Show();
    }

    private void Follow(PointerEvent e)
    {
        RectTransform track = Track;
        if (!track.FromScreen(e.Position, e.Camera, out Vector2 local))
            return;
        Rect rect = track.Rect;
        float length = rect.Size[Axis];
        if (length <= 0)
            return;
        float part = (local[Axis] - mGrip[Axis] - (Axis == 0 ? rect.X : rect.Y)) / length;
        NormalizedValue = IsReversed ? 1 - part : part;
    }

    private float Sound(float value)
    {
        if (float.IsNaN(value))
            value = mMin;
        if (mWholeNumbers)
            value = MathF.Round(value);
        return Math.Clamp(value, Math.Min(mMin, mMax), Math.Max(mMin, mMax));
    }

    private void ChangeRange<T>(ref T field, T value)
    {
        field = value;
        Value = mValue;
        Show();
    }

    /// <summary>Moves the anchors, so that the parts follow when the slider grows.</summary>
    private void Show()
    {
        float part = NormalizedValue, place = IsReversed ? 1 - part : part;
        if (mFill != null)
        {
            if (mFill.GetComponent<Image>() is { Kind: ImageKind.Filled } image)
                image.FillAmount = part;
            else
                Stretch(mFill, IsReversed ? place : 0, IsReversed ? 1 : place);
        }
        if (mHandle != null)
            Stretch(mHandle, place, place);
    }

    private void Stretch(RectTransform element, float from, float to)
    {
        Vector2 min = element.AnchorMin, max = element.AnchorMax;
        (min[Axis], max[Axis]) = (from, to);
        (element.AnchorMin, element.AnchorMax) = (min, max);
    }
}
