namespace Engine;

/// <summary>Scales a canvas so that its design size fits the render target.</summary>
public sealed class CanvasScaler : Behaviour
{
    public Vector2 DesignSize { get; set; } = new(1136, 640);
    /// <summary>
    /// True if the whole design area must always be visible. If the target has another aspect ratio, the canvas becomes
    /// wider or higher than the design area.
    /// </summary>
    public bool ShowAll { get; set; } = true;
    /// <summary>
    /// Used only if <see cref="ShowAll"/> is false: 0 fits the width of the design area to the target, 1 fits its
    /// height, and values between them are a compromise.
    /// </summary>
    public float MatchHeight { get; set; } = 1;

    /// <summary>Returns how many pixels one unit of the interface has on a render target of this size.</summary>
    internal float GetScale(Vector2 pixels)
    {
        Vector2 scale = pixels / Vector2.Max(DesignSize, Vector2.One);
        if (ShowAll)
            return Math.Min(scale.X, scale.Y);
        // Logarithms make the compromise a fair one: half way between the scales 1 and 4 is 2.
        return MathF.Exp(float.Lerp(MathF.Log(scale.X), MathF.Log(scale.Y), Math.Clamp(MatchHeight, 0, 1)));
    }
}
