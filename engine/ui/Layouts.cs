namespace Engine;

/// <summary>What an element asks of the layout around it; -1 leaves it to the element.</summary>
public sealed class LayoutElement : Behaviour
{
    public bool Ignore { get; set; }
    public float MinWidth { get; set; } = -1;
    public float MinHeight { get; set; } = -1;
    public float PreferredWidth { get; set; } = -1;
    public float PreferredHeight { get; set; } = -1;
    public float FlexibleWidth { get; set; } = -1;
    public float FlexibleHeight { get; set; } = -1;
}

public abstract class Layout : Behaviour
{
    /// <summary>Left, bottom, right, top.</summary>
    public Vector4 Padding { get; set; }
    public TextAlign Align { get; set; }
    /// <summary>Takes the size that its content needs.</summary>
    public bool FitWidth { get; set; }
    public bool FitHeight { get; set; }
    public void MarkDirty() => throw new NotImplementedException();
}

public sealed class RowLayout : Layout
{
    public float Spacing { get; set; }
    public bool ExpandChildren { get; set; }
}

public sealed class ColumnLayout : Layout
{
    public float Spacing { get; set; }
    public bool ExpandChildren { get; set; }
}

public sealed class GridLayout : Layout
{
    public Vector2 CellSize { get; set; } = new(100, 100);
    public Vector2 Spacing { get; set; }
    /// <summary>0 for as many as fit.</summary>
    public int Columns { get; set; }
}
