using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>A player: he wears things, rides, and does all that only people do.</summary>
public class PlayerEntity(SceneManager scene) : FightEntity(scene)
{
    protected PlayerData mPlayerData = null!;
    protected PlayerConfig? mPlayerConfig;

    protected IPlayerModel mPlayerModel => (IPlayerModel)mModel;

    protected override void InitComponent() => AddComponents(
        new KxMaterial(), new KxName(), new KxHud(), new KxAttack(), new KxListener(), new KxAudio(), new KxAnimation(),
        new KxMove(), new KxBehit(), new KxTrack(), new PlayerSM(), new PlayerModel(), new KxEffect());

    protected override void GenEntityConfig()
    {
        mPlayerData = (PlayerData)mEntityData;
        mPlayerConfig = ConfigHelper.GetConfig<PlayerConfig>(ResourceDefine.PlayerCfg, mPlayerData.coreData.prof);
        mConfigData = mPlayerConfig;
    }
}
