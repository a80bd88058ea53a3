using Kestrun.Game;

namespace Kestrun.Data;

// Entities that belong to another entity and fight on its side.

/// <summary>An entity that accompanies its owner. Players can choose not to see such entities.</summary>
public interface ICompanion
{
    long belongID { get; }

    /// <summary>True if the player wants to see pets.</summary>
    bool isCanShow { get; set; }
}

public static class Companion
{
    /// <summary>
    /// Updates whether a companion is shown. It is shown if its owner is visible and the player wants to see pets. The
    /// hero's own companions are always shown.
    /// </summary>
    /// <returns>The owner if the companion is shown; otherwise null.</returns>
    public static FightData? UpdateVisibilityAndGetOwner<T>(T companion, SceneManager scene) where T : EntityData, ICompanion
    {
        if (scene.GetEntityData(companion.belongID) is not FightData owner)
            return null;
        companion.isInHide = MustHide(companion, owner, scene);
        return companion.isInHide ? null : owner;
    }

    private static bool MustHide(ICompanion companion, FightData owner, SceneManager scene)
    {
        if (owner.coreData.etype == EntityType.Hero)
            return false;
        return !companion.isCanShow || owner.isFilteredOut || !scene.IsEntityVisible(owner);
    }
}

public sealed class PetData(BaseCoreData coreData)
    : FightData(coreData, Camp.Player, PropNotifyType.PART), ICompanion
{
    public bool isCanShow { get; set; } = true;
    public long belongID => Core.belongID;

    protected override bool canHideEffects => true;

    private PetCoreData Core => (PetCoreData)coreData;

    public override void OnCreate()
    {
        base.OnCreate();
        SetEffectOwner(belongID);
        isCanShow = scene.CanShowPet();
        coreProp.SetProp(PropDefine.level, coreData.level);
        if (IsSingleMode())
            coreProp.SetUseLocal(true);
    }

    public override void UpdatePropData()
    {
        ParseProp(Core.propExtras);
        coreProp.UpdateFightProps(Core.fightAttrs);
        if (Core.features is { } features)
            featureData.InitList(features);
        base.UpdatePropData();
    }

    /// <summary>
    /// Returns whether the pet's owner may attack the target. Returns false if the owner is itself a pet or a bullet,
    /// because the search for the owner could then go on for ever.
    /// </summary>
    protected override bool IsEnemyCore(EntityData target)
    {
        if (target.id == belongID || target.IsInSafeArea())
            return false;
        EntityData? owner = scene.GetEntityData(belongID);
        return owner is not (null or PetData or BulletData) && owner.IsEnemy(target);
    }
}

/// <summary>A human fighter who accompanies a player, like a pet.</summary>
public sealed class DeputyData(BaseCoreData coreData) : FightData(coreData, Camp.Deputy, PropNotifyType.PART)
{
    public override void OnCreate()
    {
        base.OnCreate();
        outlook.UpdateModelID(coreData.prof);
        coreProp.SetProp(PropDefine.level, coreData.level);
        coreProp.SetProp(PropDefine.profession, coreData.prof);
        if (IsSingleMode())
            coreProp.SetUseLocal(true);
    }

    public override void UpdatePropData()
    {
        var core = (DeputyCoreData)coreData;
        ParseProp(core.propExtras);
        if (core.fightAttrs is { } attributes)
        {
            coreProp.UpdateFightProps(attributes);
            // From now on, the client relies on these values and doesn't request others from the server.
            coreProp.SetUseLocal(true);
        }
        if (core.features is { } features)
            featureData.InitList(features);
        base.UpdatePropData();
    }

    protected override bool IsEnemyCore(EntityData target) =>
        camp != Camp.None && target != this && !target.IsInSafeArea() && camp != target.camp;
}

public sealed class BulletData(BaseCoreData coreData) : FightData(coreData, Camp.Player)
{
    public long belongID => Core.belongID;
    /// <summary>Always true, because nothing can attack a bullet.</summary>
    public override bool isForbid => true;

    private BulletCoreData Core => (BulletCoreData)coreData;

    public override void OnCreate()
    {
        base.OnCreate();
        effect.belongID = belongID;
        if (Core.skillData is { } skill)
            skillHandler.skillData = skill;
    }

    /// <summary>
    /// Returns whether the bullet's owner may attack the target. Returns false if the owner is itself a bullet, because
    /// the search for the owner could then go on for ever.
    /// </summary>
    protected override bool IsEnemyCore(EntityData target)
    {
        if (target.id == belongID)
            return false;
        // If the owner were a bullet, too, the search for the owner could go on for ever.
        EntityData? owner = scene.GetEntityData(belongID);
        return owner is not (null or BulletData) && owner.IsEnemy(target);
    }
}
