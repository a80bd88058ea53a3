using Kestrun.Config;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>A thing that a level places, and that does something.</summary>
public sealed class DoodadEntity(SceneManager scene) : BaseEntity(scene)
{
    protected override void GenEntityConfig() => mConfigData = GetRow<DoodadConfig>(ResourceDefine.DoodadCfg);
    protected override void UpdateShadow() { }
}
