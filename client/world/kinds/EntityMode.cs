namespace Kestrun.Data;

/// <summary>What controls an entity.</summary>
public enum EntityMode
{
    /// <summary>The client simulates the entity.</summary>
    SINGLE = 0,
    /// <summary>The server controls the entity.</summary>
    MULT = 1,
    /// <summary>
    /// No mode. If only entities of one mode are shown, those without a mode are shown, too. As a filter, this value
    /// stands for the entities of all modes.
    /// </summary>
    NONE = 2,
}

/// <summary>The side that an entity is on. Monsters attack all other camps, except <see cref="None"/>.</summary>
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
    /// <summary>
    /// One of the two camps at war. The other one is <see cref="Huang"/>. The monsters of both camps attack even
    /// members of their own gang or team.
    /// </summary>
    Yan = 21,
    Huang = 22,
    TowerAttack = 23,
    League = 30,
}

/// <summary>Which other players a player wants to fight.</summary>
public enum PkMode
{
    Free = 0,
    Peace = 1,
    Family = 2,
    Kill = 3,
    Special = 4,
}
