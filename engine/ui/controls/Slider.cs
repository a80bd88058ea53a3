namespace Engine;

public enum SliderDirection { LeftToRight, RightToLeft, BottomToTop, TopToBottom }

/// <summary>
/// Lets the player choose a value between a minimum and a maximum, by dragging or by a click. If
/// <see cref="Selectable.Interactable"/> is false, it only shows the value, as a progress bar does.
/// </summary>
public sealed class Slider : Selectable, IDrag
{
    private float mMin, mMax = 1, mValue;
    private bool mWholeNumbers;
    private SliderDirection mDirection;
    private RectTransform? mFill, mHandle;
    /// <summary>The distance from the centre of the handle to the point where the player holds it.</summary>
    private Vector2 mGripOffset;

    public float Min { get => mMin; set => SetRangeProperty(ref mMin, value); }
    public float Max { get => mMax; set => SetRangeProperty(ref mMax, value); }
    public bool WholeNumbers { get => mWholeNumbers; set => SetRangeProperty(ref mWholeNumbers, value); }
    public SliderDirection Direction { get => mDirection; set => SetRangeProperty(ref mDirection, value); }

    public float Value
    {
        get => mValue;
        set
        {
            value = ClampToRange(value);
            if (mValue == value)
                return;
            mValue = value;
            UpdateParts();
            Changed?.Invoke(value);
        }
    }

    /// <summary>The value as a fraction of the range, from 0 to 1.</summary>
    [NotCopied]
    public float NormalizedValue
    {
        get => mMax == mMin ? 0 : (mValue - mMin) / (mMax - mMin);
        set => Value = mMin + (mMax - mMin) * Math.Clamp(value, 0, 1);
    }

    /// <summary>
    /// The part that extends from the start of the slider to the value. If it is an image of the kind Filled, its fill
    /// amount changes instead of its size.
    /// </summary>
    public RectTransform? Fill { get => mFill; set => SetRangeProperty(ref mFill, value); }
    /// <summary>The part that the player drags. It is placed at the value.</summary>
    public RectTransform? Handle { get => mHandle; set => SetRangeProperty(ref mHandle, value); }

    public event Action<float>? Changed;

    private int Axis => mDirection is SliderDirection.LeftToRight or SliderDirection.RightToLeft ? 0 : 1;
    private bool IsReversed => mDirection is SliderDirection.RightToLeft or SliderDirection.TopToBottom;

    /// <summary>The rectangle along which the handle and the fill move.</summary>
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
        if (!e.IsPrimary || !IsInteractable)
            return;
        mGripOffset = default;
        Vector2 local = default;
        bool isOnHandle = mHandle != null && mHandle.TryGetLocalPoint(e.Position, e.Camera, out local)
            && mHandle.Rect.Contains(local);
        // If the player presses the handle near its edge, the centre of the handle must not jump to the pointer.
        if (isOnHandle)
            mGripOffset = local - mHandle!.Rect.Center;
        else
            MoveToPointer(e);
    }

    public void OnDrag(PointerEvent e)
    {
        if (e.IsPrimary && IsInteractable)
            MoveToPointer(e);
    }

    internal override void OnActivated()
    {
        base.OnActivated();
        UpdateParts();
    }

    private void MoveToPointer(PointerEvent e)
    {
        RectTransform track = Track;
        if (!track.TryGetLocalPoint(e.Position, e.Camera, out Vector2 local))
            return;
        Rect rect = track.Rect;
        float length = rect.Size[Axis];
        if (length <= 0)
            return;
        float trackStart = Axis == 0 ? rect.X : rect.Y;
        float position = (local[Axis] - mGripOffset[Axis] - trackStart) / length;
        NormalizedValue = IsReversed ? 1 - position : position;
    }

    private float ClampToRange(float value)
    {
        if (float.IsNaN(value))
            value = mMin;
        if (mWholeNumbers)
            value = MathF.Round(value);
        return Math.Clamp(value, Math.Min(mMin, mMax), Math.Max(mMin, mMax));
    }

    /// <summary>Changes a setting. Then adapts the value to the new range, and updates the fill and the handle.</summary>
    private void SetRangeProperty<T>(ref T field, T value)
    {
        field = value;
        Value = mValue; // The setter limits the value to the range.
        UpdateParts();
    }

    /// <summary>
    /// Places the fill and the handle by their anchors, so that they stay at the right place when the slider is
    /// resized.
    /// </summary>
    private void UpdateParts()
    {
        float value = NormalizedValue;
        float position = IsReversed ? 1 - value : value;
        if (mFill != null)
        {
            if (mFill.GetComponent<Image>() is { Kind: ImageKind.Filled } image)
                image.FillAmount = value;
            else if (IsReversed)
                SetAnchors(mFill, position, 1);
            else
                SetAnchors(mFill, 0, position);
        }
        if (mHandle != null)
            SetAnchors(mHandle, position, position);
    }

    private void SetAnchors(RectTransform element, float from, float to)
    {
        Vector2 min = element.AnchorMin, max = element.AnchorMax;
        min[Axis] = from;
        max[Axis] = to;
        element.AnchorMin = min;
        element.AnchorMax = max;
    }
}
