using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>
/// An object that belongs to a level and has a function, such as a teleporter or a campfire. Some of these objects
/// block the way.
/// </summary>
public sealed class DoodadEntity(SceneManager scene) : BaseEntity(scene)
{
    protected override void GenEntityConfig()
    {
        if (mEntityData.coreData is not DoodadCoreData)
            throw new InvalidOperationException("The data isn't that of a doodad.");
        mConfigData = GetRow<DoodadConfig>(ResourceDefine.DoodadCfg);
    }

    protected override void OnModelObjectChanged(object?[] args)
    {
        base.OnModelObjectChanged(args);
        if (mConfigData is DoodadConfig { doodadType: DoodadType.AirBlock } row)
        {
            Vector3 size = MathHelper.ToVector3(row.obstructSize);
            if (size != Vector3.Zero)
                mMove!.UpdateToObstruct(MathHelper.ToVector3(row.obstructCenter), size);
        }
        // Doodads have no state machine that would play this motion.
        OnStateChange(State.APPEAR);
    }

    protected override void UpdateShadow() { }
}
