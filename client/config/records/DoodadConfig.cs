namespace Kestrun.Config;

/// <summary>A doodad: an object in the scene that does something, such as a teleporter.</summary>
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
