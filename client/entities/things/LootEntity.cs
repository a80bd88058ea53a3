using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>Something that falls to the ground, lies there for a while and flies to whom it belongs.</summary>
public sealed class LootEntity(SceneManager scene) : BaseEntity(scene)
{
    protected override void InitComponent() => AddComponents(
        new KxName(), new KxMaterial(), new KxModel(), new KxListener(), new KxAudio(), new KxAnimation(), new KxTrack(),
        new KxEffect());

    protected override void GenEntityConfig() => mConfigData = GetRow<LootConfig>(ResourceDefine.LootCfg);
}
