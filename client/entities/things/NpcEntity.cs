using Kestrun.Config;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>Somebody who lives here and doesn't fight.</summary>
public sealed class NpcEntity(SceneManager scene) : BaseEntity(scene)
{
    protected override void InitComponent()
    {
        base.InitComponent();
        AddComponents(new NpcSM());
    }

    protected override void GenEntityConfig() => mConfigData = GetRow<NpcConfig>(ResourceDefine.NpcCfg);
}
