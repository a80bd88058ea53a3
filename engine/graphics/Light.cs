namespace Engine;

public enum LightKind { Directional, Point }

/// <summary>
/// A light for the objects on the layers of its culling mask. A directional light shines along its forward axis, and a
/// point light shines in all directions from its position.
/// </summary>
public sealed class Light : Behaviour
{
    /// <summary>All lights on active objects, including disabled lights.</summary>
    internal static readonly List<Light> Active = [];

    /// <summary>
    /// All lights on active objects, including disabled lights, in the order in which they were activated.
    /// </summary>
    public static IReadOnlyList<Light> All => Active;

    public LightKind Kind { get; set; }
    public Color Color { get; set; } = Color.White;
    public float Intensity { get; set; } = 1;
    public float Range { get; set; } = 10;
    public int CullingMask { get; set; } = -1;
    /// <summary>
    /// True if objects cast shadows in this light. Only one directional light can have shadows at a time: the first one
    /// with this setting.
    /// </summary>
    public bool Shadows { get; set; }
    /// <summary>
    /// The layers whose objects cast shadows in this light. Scenery can be left out if its textures or vertex colours
    /// already contain its shadows.
    /// </summary>
    public int ShadowMask { get; set; } = -1;

    /// <summary>True if any light currently causes shadows.</summary>
    public static bool AnyCastsShadows => Active.Exists(static light => light.CastsShadows);

    internal bool CastsShadows => Shadows && Kind == LightKind.Directional && Enabled && Intensity > 0;

    internal override void OnActivated() => Active.Add(this);
    internal override void OnDeactivated() => Active.Remove(this);
}
