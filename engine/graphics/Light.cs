namespace Engine;

public enum LightKind { Directional, Point }

/// <summary>
/// Lights the layers of its culling mask: from far away along its forward axis, or from where it stands.
/// </summary>
public sealed class Light : Behaviour
{
    /// <summary>Those on active objects.</summary>
    internal static readonly List<Light> Active = [];

    /// <summary>Every one on an active object, those that are switched off too, in the order in which they came.</summary>
    public static IReadOnlyList<Light> All => Active;

    public LightKind Kind { get; set; }
    public Color Color { get; set; } = Color.White;
    public float Intensity { get; set; } = 1;
    public float Range { get; set; } = 10;
    public int CullingMask { get; set; } = -1;
    /// <summary>Whether solid things throw shadows in it; counts for the first directional light alone.</summary>
    public bool Shadows { get; set; }
    /// <summary>The layers that throw shadows in it; fewer where those of scenery are in its colours already.</summary>
    public int ShadowMask { get; set; } = -1;

    /// <summary>Whether solid things throw shadows in any of them now.</summary>
    public static bool AreThereShadows => Active.Exists(static light => light.ThrowsShadows);

    internal bool ThrowsShadows => Shadows && Kind == LightKind.Directional && Enabled && Intensity > 0;

    internal override void Activated() => Active.Add(this);
    internal override void Deactivated() => Active.Remove(this);
}
