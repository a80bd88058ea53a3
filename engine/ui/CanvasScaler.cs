namespace Engine;

/// <summary>Fits a canvas's design size to its target.</summary>
public sealed class CanvasScaler : Behaviour
{
    public Vector2 DesignSize { get; set; } = new(1136, 640);
    /// <summary>
    /// Shows the whole design area on every target: what is wider or taller gets more room at the edges.
    /// </summary>
    public bool ShowAll { get; set; } = true;
    /// <summary>Where not all need be seen: 0 fits the width, 1 the height.</summary>
    public float MatchHeight { get; set; } = 1;

    /// <summary>Pixels for one unit of the design.</summary>
    internal float ScaleFor(Vector2 pixels)
    {
        Vector2 scale = pixels / Vector2.Max(DesignSize, Vector2.One);
        if (ShowAll)
            return Math.Min(scale.X, scale.Y);
        return MathF.Exp(float.Lerp(MathF.Log(scale.X), MathF.Log(scale.Y), Math.Clamp(MatchHeight, 0, 1)));
    }
}
