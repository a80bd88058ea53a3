using System.Numerics;
using Kestrun.Config;
using Kestrun.Game;

namespace Kestrun.Data;

/// <content>The player's own hero.</content>
public sealed partial class DataMgr
{
    private const string DEFAULT_NAME = "Wanderer";
    /// <summary>The row in the tables for the hero's pet in offline play.</summary>
    private const int OFFLINE_PET_ROW = 401;
    private const int OFFLINE_PET_LEVEL = 30;

    /// <summary>The offset from the hero to its pet at the start of offline play, in metres.</summary>
    private static readonly Vector3 mPetOffset = new(0, 0, 2);

    private static PlayerInfo Player => GlobalContext.loginManager.playerInfo;

    /// <summary>Creates the hero from the player's record.</summary>
    public void CreateHero()
    {
        Player.petEntityId = 0;
        if (GlobalConstant.IS_NETWORK)
            CreateMultiHero();
        else
            CreateSingleHero(profession: 0, name: null);
    }

    /// <summary>Creates the hero for online play.</summary>
    public void CreateMultiHero()
    {
        PlayerInfo player = Player;
        var core = new PlayerCoreData
        {
            id = player.entityId,
            configID = player.playerId,
            etype = EntityType.Hero,
            nickName = player.name,
            prof = player.prof,
            mapId = player.mapId,
            position = new Vector3(player.mapX, player.mapY, player.mapZ),
            rotation = Quaternion.Identity,
            magicalList = player.magicalList,
        };
        mHeroID = core.id;
        mScene.CreateEntity(core);
    }

    /// <summary>Creates a hero for offline play, and a pet next to it.</summary>
    /// <param name="profession">The profession, or 0 for the profession in the player's record.</param>
    public void CreateSingleHero(int profession, string? name)
    {
        PlayerInfo player = Player;
        var position = new Vector3(player.mapX, player.mapY, player.mapZ);
        // These are angles in degrees, not a direction. The hero faces along the z axis and leans by one degree.
        Quaternion rotation = Engine.Angles.ToRotation(new Vector3(0, 0, 1));
        int prof = profession == 0 ? player.prof : profession;
        // The row for a hero in the tables has the same ID as the profession.
        player.playerId = prof;
        mHeroID = mScene.CreateEntity(new PlayerCoreData
        {
            configID = prof,
            etype = EntityType.Hero,
            nickName = string.IsNullOrEmpty(name) ? DEFAULT_NAME : name,
            prof = prof,
            mapId = player.mapId,
            position = position,
            rotation = rotation,
            magicalList = EntityUtil.GetPlayerRandomMagicList(prof),
        });
        mScene.CreateEntity(new PetCoreData
        {
            configID = OFFLINE_PET_ROW,
            etype = EntityType.Pet,
            level = OFFLINE_PET_LEVEL,
            belongID = mHeroID,
            position = position + mPetOffset,
            rotation = rotation,
            magicalList = EntityUtil.GetPetRandomMagicList(),
        });
    }

    /// <summary>
    /// Called as soon as the hero's entity exists. In a single-player scene, the client then simulates the hero.
    /// </summary>
    private void OnEnterScene()
    {
        if (heroData is not { } hero || !mSceneData.singleScene)
            return;
        hero.SetMode(EntityMode.SINGLE);
        // Features work only while the client simulates the hero, so those that react to the hero's creation are
        // triggered again.
        hero.featureData.Trigger(FeaTriggerType.CREATE, target: null, targets: null);
        foreach (int buff in mSceneData.addBuff ?? [])
            hero.buffData.AddBuff(buff);
    }

    /// <summary>Moves the hero in the direction of the joystick, or stops it if the direction is zero.</summary>
    public void JoystickControl(Vector3 direction)
    {
        if (heroData is not { } hero)
            return;
        hero.stickDirection = direction;
        hero.coreData.forward = direction;
    }

    /// <summary>Applies fight attributes that the server has sent.</summary>
    /// <param name="id">The ID of the entity, or 0 for the hero.</param>
    public void UpdateFightProps(Dictionary<string, object?> props, long id)
    {
        // The ID 0 stands for the hero.
        bool isHero = id == 0 || IsHero(id);
        if (isHero)
            Player.UpdateProps(props);
        if (heroData is not { } hero)
            return;
        if (!isHero)
        {
            var fighter = GetEntityData(id) as FightData;
            fighter?.coreProp.UpdateFightProps(props);
            return;
        }
        // If the client simulates the hero, it computes these properties itself and ignores the server's values, except
        // in phases and stories (see GetPhaseMode).
        if (!hero.IsSingleMode() || mScene.GetPhaseMode())
            hero.coreProp.UpdateFightProps(props);
    }

    /// <summary>
    /// Applies other properties of the hero that the server has sent. Reports a new level, or a new VIP level, to the
    /// platform.
    /// </summary>
    public void UpdateHeroExtraProp(Dictionary<string, object?> props)
    {
        Player.UpdateProps(props);
        heroData?.ParseProp(props);
        if (props.ContainsKey(PropDefine.level))
            GlobalContext.platformManager.SubmitGameData(U8ExtraGameData.TYPE_LEVEL_UP, null);
        else if (props.ContainsKey(PropDefine.vip))
            GlobalContext.platformManager.SubmitGameData(U8ExtraGameData.TYPE_VIP_UP, null);
    }
}
