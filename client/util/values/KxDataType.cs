namespace Kestrun;

/// <summary>The type of the data that the client sends to the scripts.</summary>
public enum KxDataType
{
    None = 0,
    /// <summary>The level and dungeon that the hero is in.</summary>
    Scene = 1,
    Hero = 2,
    Param = 3,
    /// <summary>Any entity except the hero.</summary>
    Entity = 4,
    HeroBuff = 5,
    Pos = 6,
    /// <summary>The direction in which the hero looks.</summary>
    Forward = 7,
    Stream = 8,
    AllStream = 9,
}
