namespace Engine;

/// <summary>Shows which part of a longer content is seen, and moves it.</summary>
public sealed class ScrollBar : Selectable, IDrag
{
    private const float SHORTEST_HANDLE = 0.08f;

    private RectTransform? mHandle;
    private bool mVertical = true;
    private float mValue, mSize = 1, mGrip;

    /// <summary>Lies in the track, its parent, which it fills across.</summary>
    public RectTransform? Handle { get => mHandle; set => ChangeLook(ref mHandle, value); }
    public bool Vertical { get => mVertical; set => ChangeLook(ref mVertical, value); }
    /// <summary>From 0 (left, bottom) to 1.</summary>
    public float Value { get => mValue; set => ChangeLook(ref mValue, Math.Clamp(value, 0, 1)); }
    /// <summary>The part of the content that is seen at once.</summary>
    public float Size { get => mSize; set => ChangeLook(ref mSize, Math.Clamp(value, SHORTEST_HANDLE, 1)); }

    /// <summary>The player moved it.</summary>
    public event Action<float>? Changed;

    private int Axis => mVertical ? 1 : 0;

    public override void OnPointerDown(PointerEvent e)
    {
        base.OnPointerDown(e);
        if (!IsInteractable || !PartAt(e, out float part))
            return;
        float start = mValue * (1 - mSize);
        bool onHandle = part >= start && part <= start + mSize;
        mGrip = onHandle ? part - start : mSize / 2;
        if (!onHandle)
            Follow(part);
    }

    public void OnDrag(PointerEvent e)
    {
        if (IsInteractable && PartAt(e, out float part))
            Follow(part);
    }

    internal override void Activated()
    {
        base.Activated();
        Show();
    }

    private bool PartAt(PointerEvent e, out float part)
    {
        part = 0;
        if (mHandle == null || mHandle.Parent is not RectTransform track)
            return false;
        if (!track.FromScreen(e.Position, e.Camera, out Vector2 local))
            return false;
        Rect rect = track.Rect;
        part = (local[Axis] - (Axis == 0 ? rect.X : rect.Y)) / Math.Max(1, rect.Size[Axis]);
        return true;
    }

    private void Follow(float part)
    {
        if (mSize >= 1)
            return;
        Value = (part - mGrip) / (1 - mSize);
        Changed?.Invoke(mValue);
    }

    private void ChangeLook<T>(ref T field, T value)
    {
        if (EqualityComparer<T>.Default.Equals(field, value))
            return;
        field = value;
        Show();
    }

    private void Show()
    {
        if (mHandle == null)
            return;
        Vector2 min = Vector2.Zero, max = Vector2.One;
        min[Axis] = mValue * (1 - mSize);
        max[Axis] = min[Axis] + mSize;
        (mHandle.AnchorMin, mHandle.AnchorMax) = (min, max);
    }
}
