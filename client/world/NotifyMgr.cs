using Kestrun.Game;

namespace Kestrun.Data;

/// <summary>
/// Watches the data of all entities in the scene. It turns changes into events, creates and removes entities, and
/// passes data on to the scripts.
/// </summary>
public sealed partial class NotifyMgr(SceneManager scene) : BaseMgr(scene, nameof(NotifyMgr))
{
    private readonly SceneManager mScene = scene;

    public override void OnInit()
    {
        sceneEvents.Listen(MgrEvent.OnDataBind, OnDataBind);
        sceneEvents.Listen(MgrEvent.OnDataUnBind, OnDataUnBind);
    }

    /// <summary>
    /// Starts to watch the data of an entity that now exists. First handles the entity's earlier requests to create or
    /// remove other entities.
    /// </summary>
    public void OnDataBind(long id)
    {
        if (mScene.GetEntityData(id) is not { } data)
            return;
        // Handle the requests that the entity has made before it had any handlers.
        OnCreateEntity(data.createHandler);
        OnDelEntity(data.delHandler);
        Connect(data, (node, handler) => node.Bind(handler));
        // The server handles the cooldowns of other fighters.
        if (data is FightData fighter && (data.coreData.etype == EntityType.Hero || data.IsSingleMode()))
            fighter.skillCDData.Bind(OnSkillCDChange);
        mScene.SendEvent(MgrEvent.OnRoleCreate, id);
        // The handler for the state was added only now, so the scripts don't have the current state yet.
        OnStateChange(data.stateData);
    }

    public void OnDataUnBind(long id)
    {
        if (mScene.GetEntityData(id) is not { } data)
            return;
        Connect(data, (node, handler) => node.UnBind(handler));
        (data as FightData)?.skillCDData.UnBind(OnSkillCDChange);
    }

    private void Connect(EntityData data, Action<KxData, OnDataNotify> connect)
    {
        connect(data.createHandler, OnCreateEntity);
        connect(data.dieHandler, OnDeadEntity);
        connect(data.delHandler, OnDelEntity);
        connect(data.fadeHandler, OnFadeHandler);
        // No code needs the position of a bullet.
        if (data is not BulletData)
            connect(data.GetPosData(), OnEntityPosChange);
        connect(data.modelData, OnModelChange);
        connect(data.effect, OnEffectChange);
        connect(data.stateData, OnStateChange);
        connect(data.coreProp, OnPropUpdate);
        if (data is FightData fighter)
        {
            connect(fighter.damage, OnDamageChange);
            connect(fighter.changeProp, OnPropUpdate);
        }
        if (data is PlayerData player)
        {
            connect(player.phaseData, OnEntityPhaseChange);
            connect(player.storyData, OnEntityStoryChange);
        }
        if (data is HeroData hero)
        {
            connect(hero.outlook, OnHeroOutlookChange);
            connect(hero.buffData, OnHeroBuffUpdate);
            connect(hero.coreData.forwardData, OnHeroForwardChange);
        }
        if (data is LootData loot)
            connect(loot.lootState, OnLootStateData);
    }
}
