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
            float preferred = LayoutSize.Calculate(child, axis).Preferred;
            length = axis == Axis ? length + preferred : Math.Max(length, preferred);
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
                PlaceOnOtherAxis(child, axis, room);
    }

    /// <summary>Places a child along the other axis, along which it has all the room to itself.</summary>
    private void PlaceOnOtherAxis(RectTransform child, int axis, float room)
    {
        LayoutSize size = LayoutSize.Calculate(child, axis);
        bool fills = mExpandChildren || size.Flexible > 0;
        float length = fills ? room : Math.Max(size.Min, Math.Min(size.Preferred, room));
        PlaceChild(child, axis, (room - length) * Align.GetAnchor()[axis], length);
    }

    /// <summary>
    /// Places all children along the axis of the layout. If there is more room than they prefer, those that are
    /// flexible share it. If there is less, all shrink in proportion, but not below their minimum lengths.
    /// </summary>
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
        // The room that remains if all children get their preferred lengths. It is negative if there isn't enough.
        float extraRoom = room - preferred - mSpacing * Math.Max(0, Children.Count - 1);
        float roomPerShare = extraRoom > 0 && flexible > 0 ? extraRoom / flexible : 0;
        // 0 keeps the preferred lengths, 1 reduces all children to their minimum lengths.
        float shrinkFactor = extraRoom < 0 && preferred > min ? Math.Min(1, -extraRoom / (preferred - min)) : 0;
        // What remains after the children have grown or shrunk. It is negative if even the minimum lengths don't fit.
        float unusedRoom = roomPerShare > 0 ? 0 : extraRoom + shrinkFactor * (preferred - min);

        // A row begins at the left, a column at the top.
        float position = axis == 0
            ? unusedRoom * Align.GetAnchor().X
            : room - unusedRoom * (1 - Align.GetAnchor().Y);
        foreach (RectTransform child in Children)
        {
            LayoutSize size = LayoutSize.Calculate(child, axis);
            float length = size.Preferred + size.Flexible * roomPerShare - (size.Preferred - size.Min) * shrinkFactor;
            if (axis == 0)
            {
                PlaceChild(child, axis, position, length);
                position += length + mSpacing;
            }
            else
            {
                position -= length;
                PlaceChild(child, axis, position, length);
                position -= mSpacing;
            }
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
