using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>Something that a skill sends on its way. It strikes for whoever sent it.</summary>
public class BulletEntity(SceneManager scene) : FightEntity(scene)
{
    protected override void InitComponent() => AddComponents(
        new KxAttack(), new KxListener(), new KxAudio(), new KxAnimation(), new KxTrack(), new KxEffect(),
        new BulletModel());

    /// <summary>Bullets and their models have the same numbers.</summary>
    protected override void GenEntityConfig() =>
        mConfigData = new EntityConfig { modelId = (int)mEntityData.coreData.configID };

    protected override void UpdateShadow() { }
}
