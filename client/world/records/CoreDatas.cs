/*
 * Holds the fields that the types of entities add to BaseCoreData. BaseCoreData.CreateForType
 * picks the class by the entity's type number, and Parse then fills the new object from the
 * server's record. The property tables and ID arrays are nullable, so a reader must check them for
 * null first.
 */
using System.Numerics;
using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>Those whom a level places.</summary>
public class DistributeCoreData : BaseCoreData;

public sealed class MonsterCoreData : DistributeCoreData
{
    /// <summary>
    /// A new monster starts in APPEAR, and this stays so if the server's record doesn't say whether
    /// it is appearing.
    /// </summary>
    public int initState = State.APPEAR;
    public int pathId;
    public Vector3 bornPos;
    public Dictionary<string, object?>? propList;
}

public sealed class NpcCoreData : DistributeCoreData
{
    public Vector3 bornPos;
    public int pathId;
}

public sealed class DoodadCoreData : DistributeCoreData
{
    public int ownerType;
    public long owner;
    public int doodadType;
}

public sealed class PlayerCoreData : BaseCoreData
{
    public int mapId;
    public Dictionary<string, object?>? propExtras;
    public bool isRobot;
    public string aiName = "";
}

public sealed class PetCoreData : BaseCoreData
{
    public long belongID;
    /// <summary>
    /// Null, not an empty table, if the server sent no properties.
    /// </summary>
    public Dictionary<string, object?>? propExtras;
    public Dictionary<string, object?>? fightAttrs;
    public int[]? features;
}

public sealed class DeputyCoreData : BaseCoreData
{
    public int[]? features;
    public Dictionary<string, object?>? propExtras;
    public Dictionary<string, object?>? fightAttrs;
}

public sealed class DropCoreData : BaseCoreData
{
    public long ownerId;
    public Dictionary<string, object?>? propList;
    public Vector3 beginPos;
}

public sealed class LootCoreData : BaseCoreData
{
    public string? param;
    public long traceEid;
    public Vector3 targetPos;
}

public sealed class PlantCoreData : BaseCoreData
{
    public PlantType plantType;
    public Dictionary<string, object?>? propList;
}

public sealed class BulletCoreData : BaseCoreData
{
    public long belongID;
    public int skillID;
    public int skillLvl;
    /// <summary>
    /// Null if the bullet has no skill data.
    /// </summary>
    public AoiSkillData? skillData;
}

/// <summary>
/// CreateForType has no case for this class, so code that needs one must construct it directly.
/// </summary>
public sealed class FollowCoreData : BaseCoreData
{
    public long belongID;
}
