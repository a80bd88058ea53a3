using System.Numerics;

namespace Kestrun.Data;

// Those who don't fight.

/// <summary>Something that lies there until somebody takes it.</summary>
public sealed class DropData(BaseCoreData coreData) : EntityData(coreData, Camp.Drop, PropNotifyType.PART)
{
    public long ownerId => Core.ownerId;
    public Vector3 beginPos => Core.beginPos;

    private DropCoreData Core => (DropCoreData)coreData;

    /// <summary>It has no life to lose.</summary>
    public override void UpdatePropData() => ParseProp(Core.propList);
}

/// <summary>Something that flies to whom it belongs.</summary>
public sealed class LootData(BaseCoreData coreData) : EntityData(coreData, Camp.Loot, PropNotifyType.PART)
{
    public readonly LootStateHandler lootState = new();

    public override bool isForbid => true;

    public override void OnCreate()
    {
        base.OnCreate();
        AddData(lootState);
    }
}

/// <summary>Something that an entity wears and that follows it.</summary>
public sealed class FollowData(BaseCoreData coreData) : EntityData(coreData), ICompanion
{
    public bool isCanShow { get; set; } = true;
    public long belongID => ((FollowCoreData)coreData).belongID;

    protected override bool hasEffectSwitch => true;

    public override void OnCreate()
    {
        base.OnCreate();
        SetOwner(belongID);
        isCanShow = GlobalContext.performManager.CanShowPet();
    }
}

public sealed class PlantData(BaseCoreData coreData) : EntityData(coreData, notifyType: PropNotifyType.PART)
{
    /// <summary>It has no life to lose.</summary>
    public override void UpdatePropData() => ParseProp(((PlantCoreData)coreData).propList);
}

public sealed class NpcData(BaseCoreData coreData) : EntityData(coreData);
public sealed class DoodadData(BaseCoreData coreData) : EntityData(coreData);

/// <summary>A figure in a window.</summary>
public sealed class LookData(BaseCoreData coreData) : EntityData(coreData);
