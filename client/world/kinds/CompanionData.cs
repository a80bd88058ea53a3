using Kestrun.Game;

namespace Kestrun.Data;

// Those who belong to somebody, and fight as he does.

/// <summary>Whom the player can have out of his sight.</summary>
public interface ICompanion
{
    long belongID { get; }

    /// <summary>The player wants to see pets.</summary>
    bool isCanShow { get; set; }
}

public static class Companion
{
    /// <summary>
    /// Shows it where its master is seen, unless the player doesn't want to see any. The hero's own are always seen.
    /// </summary>
    /// <returns>The master, if it is to be seen beside him.</returns>
    public static FightData? AppearWithMaster<T>(T companion, SceneManager scene) where T : EntityData, ICompanion
    {
        if (scene.GetEntityData(companion.belongID) is not FightData master)
            return null;
        companion.isInHide = master.coreData.etype != EntityType.Hero &&
            (!companion.isCanShow || master.isLeftOut || !scene.IsEntityVisible(master));
        return companion.isInHide ? null : master;
    }
}

public sealed class PetData(BaseCoreData coreData)
    : FightData(coreData, Camp.Player, PropNotifyType.PART), ICompanion
{
    public bool isCanShow { get; set; } = true;
    public long belongID => Core.belongID;

    protected override bool hasEffectSwitch => true;

    private PetCoreData Core => (PetCoreData)coreData;

    public override void OnCreate()
    {
        base.OnCreate();
        SetOwner(belongID);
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

    /// <summary>The owner decides. A pet has none that is one himself, or the question could go in circles.</summary>
    protected override bool IsFoe(EntityData target) =>
        target.id != belongID && !target.IsInSafeArea() &&
        scene.GetEntityData(belongID) is { } owner and not PetData and not BulletData && owner.IsEnemy(target);
}

/// <summary>A second fighter of a player's, as a pet is, but human.</summary>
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
            coreProp.SetUseLocal(true);
        }
        if (core.features is { } features)
            featureData.InitList(features);
        base.UpdatePropData();
    }

    protected override bool IsFoe(EntityData target) =>
        camp != Camp.None && target != this && !target.IsInSafeArea() && camp != target.camp;
}

public sealed class BulletData(BaseCoreData coreData) : FightData(coreData, Camp.Player)
{
    public long belongID => ((BulletCoreData)coreData).belongID;
    public override bool isForbid => true;

    public override void OnCreate()
    {
        base.OnCreate();
        effect.belongID = belongID;
        if (((BulletCoreData)coreData).skillData is { } skill)
            skillHandler.skillData = skill;
    }

    protected override bool IsFoe(EntityData target) =>
        target.id != belongID && scene.GetEntityData(belongID) is { } owner and not BulletData && owner.IsEnemy(target);
}
