namespace Kestrun;

/// <summary>What a hand-off of data to the scripts is about.</summary>
public enum KxDataType
{
    None = 0,
    /// <summary>The level and dungeon that the hero is in.</summary>
    Scene = 1,
    Hero = 2,
    Param = 3,
    /// <summary>Anybody but the hero.</summary>
    Entity = 4,
    HeroBuff = 5,
    Pos = 6,
    /// <summary>Where the hero looks.</summary>
    Forward = 7,
    Stream = 8,
    AllStream = 9,
}
