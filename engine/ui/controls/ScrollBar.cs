namespace Engine;

/// <summary>Shows which part of a longer content is visible, and lets the player scroll it.</summary>
public sealed class ScrollBar : Selectable, IDrag
{
    private const float MIN_HANDLE_SIZE = 0.08f;

    private RectTransform? mHandle;
    private bool mVertical = true;
    private float mValue, mSize = 1;
    /// <summary>
    /// The distance from the start of the handle to the point where the player holds it, as a fraction of the track.
    /// </summary>
    private float mGripOffset;

    /// <summary>The part that the player drags. Its parent is the track of the scroll bar.</summary>
    public RectTransform? Handle { get => mHandle; set => SetAndUpdate(ref mHandle, value); }
    public bool Vertical { get => mVertical; set => SetAndUpdate(ref mVertical, value); }
    /// <summary>The scroll position, from 0 (left or bottom) to 1 (right or top).</summary>
    public float Value { get => mValue; set => SetAndUpdate(ref mValue, Math.Clamp(value, 0, 1)); }
    /// <summary>The visible fraction of the content, which determines the length of the handle.</summary>
    public float Size { get => mSize; set => SetAndUpdate(ref mSize, Math.Clamp(value, MIN_HANDLE_SIZE, 1)); }

    /// <summary>Raised when the player has moved the handle.</summary>
    public event Action<float>? Changed;

    private int Axis => mVertical ? 1 : 0;

    public override void OnPointerDown(PointerEvent e)
    {
        base.OnPointerDown(e);
        if (!e.IsPrimary || !IsInteractable || !TryGetTrackPosition(e, out float position))
            return;
        float handleStart = mValue * (1 - mSize);
        bool isOnHandle = position >= handleStart && position <= handleStart + mSize;
        // After a click beside the handle, the player holds it in its middle.
        mGripOffset = isOnHandle ? position - handleStart : mSize / 2;
        if (!isOnHandle)
            MoveHandle(position);
    }

    public void OnDrag(PointerEvent e)
    {
        if (e.IsPrimary && IsInteractable && TryGetTrackPosition(e, out float position))
            MoveHandle(position);
    }

    internal override void OnActivated()
    {
        base.OnActivated();
        UpdateHandle();
    }

    /// <summary>Gets the position of the pointer on the track, as a fraction of the track's length.</summary>
    private bool TryGetTrackPosition(PointerEvent e, out float position)
    {
        position = 0;
        if (mHandle == null || mHandle.Parent is not RectTransform track)
            return false;
        if (!track.TryGetLocalPoint(e.Position, e.Camera, out Vector2 local))
            return false;
        Rect rect = track.Rect;
        float trackStart = Axis == 0 ? rect.X : rect.Y;
        position = (local[Axis] - trackStart) / Math.Max(1, rect.Size[Axis]);
        return true;
    }

    private void MoveHandle(float position)
    {
        if (mSize >= 1)
            return;
        Value = (position - mGripOffset) / (1 - mSize);
        Changed?.Invoke(mValue);
    }

    private void SetAndUpdate<T>(ref T field, T value)
    {
        if (EqualityComparer<T>.Default.Equals(field, value))
            return;
        field = value;
        UpdateHandle();
    }

    private void UpdateHandle()
    {
        if (mHandle == null)
            return;
        Vector2 min = Vector2.Zero, max = Vector2.One;
        min[Axis] = mValue * (1 - mSize);
        max[Axis] = min[Axis] + mSize;
        mHandle.AnchorMin = min;
        mHandle.AnchorMax = max;
    }
}
