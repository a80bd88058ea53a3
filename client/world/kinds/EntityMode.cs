namespace Kestrun.Data;

/// <summary>Who decides what an entity does.</summary>
public enum EntityMode
{
    /// <summary>The client.</summary>
    SINGLE = 0,
    /// <summary>The server.</summary>
    MULT = 1,
    NONE = 2,
}

/// <summary>Which side somebody is on. Monsters fight all camps but their own, and none of those without one.</summary>
public enum Camp
{
    Unknown = -1,
    None = 0,
    Player = 1,
    Monster = 2,
    Npc = 3,
    Doodad = 4,
    Loot = 5,
    Plant = 6,
    Pet = 7,
    Deputy = 8,
    Drop = 9,
    Reverse = 20,
    /// <summary>With <see cref="Huang"/> one of two at war: their monsters fight even those of their own gang or team.</summary>
    Yan = 21,
    Huang = 22,
    TowerAttack = 23,
    League = 30,
}

/// <summary>Whom a player wants to fight.</summary>
public enum PkMode
{
    Free = 0,
    Peace = 1,
    Family = 2,
    Kill = 3,
    Special = 4,
}
