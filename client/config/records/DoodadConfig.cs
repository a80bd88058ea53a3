namespace Kestrun.Config;

/// <summary>A thing that stands in the scene and does something.</summary>
public sealed class DoodadConfig : EntityConfig
{
    public DoodadType doodadType;
    [Numbers(3)]
    public float[]? obstructCenter;
    [Numbers(3)]
    public float[]? obstructSize;
}

public enum DoodadType
{
    Default = 0,
    AirBlock = 1,
    Teleporter = 2,
    Campfire = 3,
    CrusderOrb = 4,
    PrvArea = 5,
    JumpBlock = 6,
}
