using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>A second fighter of a player's, who wears things as he does.</summary>
public sealed class DeputyEntity(SceneManager scene) : FightEntity(scene)
{
    protected override void InitComponent() => AddComponents(
        new KxBehit(), new KxAttack(), new KxMaterial(), new KxListener(), new KxAudio(), new KxAnimation(), new KxMove(),
        new KxTrack(), new KxName(), new KxHud(), new KxEffect(), new DeputySM(), new PlayerModel());

    protected override void GenEntityConfig() => mConfigData = GetRow<DeputyConfig>(ResourceDefine.DeputyCfg);
}
