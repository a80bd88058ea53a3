/*
 * Shows a plant in its standing motion, which Init starts directly because no state machine is
 * added here that would play it.
 */
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>A plant that players can gather.</summary>
public sealed class PlantEntity(SceneManager scene) : BaseEntity(scene)
{
    protected override void GenEntityConfig() => mConfigData = GetRow<PlantConfig>(ResourceDefine.PlantCfg);

    public override void Init()
    {
        base.Init();
        // If STAND has no motion, the name passed on is null.
        mAnimation.PlayMotion(EntityUtil.GetMotion(State.STAND)?.FirstOrDefault(), isCrossFade: false, loopCount: 1);
        mEntityData.UpdatePropData();
    }
}
