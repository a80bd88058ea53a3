using Kestrun.Config;
using Kestrun.Game;

namespace Kestrun.Entity;

public sealed class PlantEntity(SceneManager scene) : BaseEntity(scene)
{
    protected override void GenEntityConfig() => mConfigData = GetRow<PlantConfig>(ResourceDefine.PlantCfg);
}
