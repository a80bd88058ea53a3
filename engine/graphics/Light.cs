namespace Engine;

public enum LightKind { Directional, Point }

public sealed class Light : Behaviour
{
    public LightKind Kind { get; set; }
    public Color Color { get; set; } = Color.White;
    public float Intensity { get; set; } = 1;
    public float Range { get; set; } = 10;
    public int CullingMask { get; set; } = -1;
}
