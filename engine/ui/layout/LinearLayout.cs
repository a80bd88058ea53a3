namespace Engine;

/// <summary>Places its children one after the other along an axis.</summary>
public abstract class LinearLayout : Layout
{
    private float mSpacing;
    private bool mExpandChildren;

    public float Spacing { get => mSpacing; set => Change(ref mSpacing, value); }
    /// <summary>True if each child gets the full height of a row, or the full width of a column.</summary>
    public bool ExpandChildren { get => mExpandChildren; set => Change(ref mExpandChildren, value); }

    /// <summary>The axis along which the children are placed: 0 for a row, 1 for a column.</summary>
    private protected abstract int Axis { get; }

    internal override void Measure(int axis)
    {
        float length = 0;
        foreach (RectTransform child in Children)
        {
            float wanted = LayoutSize.Calculate(child, axis).Preferred;
            length = axis == Axis ? length + wanted : Math.Max(length, wanted);
        }
        if (axis == Axis)
            length += mSpacing * Math.Max(0, Children.Count - 1);
        MeasuredSize[axis] = length + GetTotalPadding(axis);
    }

    private protected override void ArrangeChildren(int axis)
    {
        float room = Rect.Rect.Size[axis] - GetTotalPadding(axis);
        if (axis == Axis)
            ArrangeAlong(axis, room);
        else
            foreach (RectTransform child in Children)
                PlaceAcross(child, axis, room);
    }

    private void PlaceAcross(RectTransform child, int axis, float room)
    {
        LayoutSize size = LayoutSize.Calculate(child, axis);
        bool fills = mExpandChildren || size.Flexible > 0;
        float length = fills ? room : Math.Max(size.Min, Math.Min(size.Preferred, room));
        PlaceChild(child, axis, (room - length) * Align.GetAnchor()[axis], length);
    }

    private void ArrangeAlong(int axis, float room)
    {
        float preferred = 0, min = 0, flexible = 0;
        foreach (RectTransform child in Children)
        {
            LayoutSize size = LayoutSize.Calculate(child, axis);
            preferred += size.Preferred;
            min += size.Min;
            flexible += size.Flexible;
        }
        float free = room - preferred - mSpacing * Math.Max(0, Children.Count - 1);
        float perShare = free > 0 && flexible > 0 ? free / flexible : 0;
        float shrink = free < 0 && preferred > min ? Math.Min(1, -free / (preferred - min)) : 0;
        float left = perShare > 0 ? 0 : free + shrink * (preferred - min);

        // A row begins at the left, a column at the top.
        float along = axis == 0 ? left * Align.GetAnchor().X : room - left * (1 - Align.GetAnchor().Y);
        foreach (RectTransform child in Children)
        {
            LayoutSize size = LayoutSize.Calculate(child, axis);
            float length = size.Preferred + size.Flexible * perShare - (size.Preferred - size.Min) * shrink;
            if (axis == 1)
                along -= length;
            PlaceChild(child, axis, along, length);
            along += axis == 0 ? length + mSpacing : -mSpacing;
        }
    }
}

/// <summary>Places its children from left to right.</summary>
public sealed class RowLayout : LinearLayout
{
    private protected override int Axis => 0;
}

/// <summary>Places its children from top to bottom.</summary>
public sealed class ColumnLayout : LinearLayout
{
    private protected override int Axis => 1;
}
