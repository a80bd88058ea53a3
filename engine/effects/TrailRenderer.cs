namespace Engine;

/// <summary>The band that a moving object leaves behind.</summary>
public sealed class TrailRenderer : Renderer
{
    public float Seconds { get; set; } = 0.5f;
    public float StartWidth { get; set; } = 1;
    public float EndWidth { get; set; }
    public Color StartColor { get; set; } = Color.White;
    public Color EndColor { get; set; } = new(1, 1, 1, 0);
    public bool Emitting { get; set; } = true;
    public override Bounds Bounds => throw new NotImplementedException();
    public void Clear() => throw new NotImplementedException();
}

/// <summary>A band through given points.</summary>
public sealed class LineRenderer : Renderer
{
    public float StartWidth { get; set; } = 1;
    public float EndWidth { get; set; } = 1;
    public Color StartColor { get; set; } = Color.White;
    public Color EndColor { get; set; } = Color.White;
    public bool WorldSpace { get; set; } = true;
    public int Count { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public void SetPoint(int index, Vector3 point) => throw new NotImplementedException();
    public void SetPoints(ReadOnlySpan<Vector3> points) => throw new NotImplementedException();
    public override Bounds Bounds => throw new NotImplementedException();
}
