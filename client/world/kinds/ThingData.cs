using System.Numerics;

namespace Kestrun.Data;

// Entities that don't fight.

/// <summary>An item on the ground that players can pick up.</summary>
public sealed class DropData(BaseCoreData coreData) : EntityData(coreData, Camp.Drop, PropNotifyType.PART)
{
    public long ownerId => Core.ownerId;
    public Vector3 beginPos => Core.beginPos;

    private DropCoreData Core => (DropCoreData)coreData;

    /// <summary>Doesn't call the base method, which would treat an item without health as dead.</summary>
    public override void UpdatePropData() => ParseProp(Core.propList);
}

/// <summary>Loot that flies to its owner.</summary>
public sealed class LootData(BaseCoreData coreData) : EntityData(coreData, Camp.Loot, PropNotifyType.PART)
{
    public readonly LootStateHandler lootState = new();

    /// <summary>Always true, because nothing can attack loot.</summary>
    public override bool isForbid => true;

    public override void OnCreate()
    {
        base.OnCreate();
        AddData(lootState);
    }
}

/// <summary>An item that follows the entity that wears it.</summary>
public sealed class FollowData(BaseCoreData coreData) : EntityData(coreData), ICompanion
{
    public bool isCanShow { get; set; } = true;
    public long belongID => ((FollowCoreData)coreData).belongID;

    protected override bool canHideEffects => true;

    public override void OnCreate()
    {
        base.OnCreate();
        SetEffectOwner(belongID);
        // The player's setting for pets also applies to items that follow an entity.
        isCanShow = GlobalContext.performManager.CanShowPet();
    }
}

public sealed class PlantData(BaseCoreData coreData) : EntityData(coreData, notifyType: PropNotifyType.PART)
{
    /// <summary>Doesn't call the base method, which would treat a plant without health as dead.</summary>
    public override void UpdatePropData() => ParseProp(((PlantCoreData)coreData).propList);
}

public sealed class NpcData(BaseCoreData coreData) : EntityData(coreData);
public sealed class DoodadData(BaseCoreData coreData) : EntityData(coreData);

/// <summary>A model that is shown in a window.</summary>
public sealed class LookData(BaseCoreData coreData) : EntityData(coreData);
