using Kestrun.Config;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>Goods that lie on the ground until somebody takes them.</summary>
public sealed class DropEntity(SceneManager scene) : BaseEntity(scene)
{
    protected override void GenEntityConfig() => mConfigData = GetRow<DropConfig>(ResourceDefine.GoodsCfg);
}
