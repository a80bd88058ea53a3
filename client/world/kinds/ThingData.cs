using System.Numerics;

namespace Kestrun.Data;

// Those who don't fight.

/// <summary>Something that lies there until somebody takes it.</summary>
public sealed class DropData(BaseCoreData coreData) : EntityData(coreData)
{
    public long ownerId => ((DropCoreData)coreData).ownerId;
    public Vector3 beginPos => ((DropCoreData)coreData).beginPos;
}

/// <summary>Something that flies to whom it belongs.</summary>
public sealed class LootData(BaseCoreData coreData) : EntityData(coreData)
{
    public readonly LootStateHandler lootState = new();
}

/// <summary>Something that an entity wears and that follows it.</summary>
public sealed class FollowData(BaseCoreData coreData) : EntityData(coreData)
{
    /// <summary>The player wants to see pets.</summary>
    public bool isCanShow = true;

    public long belongID => ((FollowCoreData)coreData).belongID;
}

public sealed class PlantData(BaseCoreData coreData) : EntityData(coreData);
public sealed class NpcData(BaseCoreData coreData) : EntityData(coreData);
public sealed class DoodadData(BaseCoreData coreData) : EntityData(coreData);

/// <summary>A figure in a window.</summary>
public sealed class LookData(BaseCoreData coreData) : EntityData(coreData);
