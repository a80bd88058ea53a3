using System.Numerics;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>A thing that a level places, and that does something. Some stand in everybody's way.</summary>
public sealed class DoodadEntity(SceneManager scene) : BaseEntity(scene)
{
    protected override void GenEntityConfig()
    {
        if (mEntityData.coreData is not DoodadCoreData)
            throw new InvalidOperationException("This isn't the data of a thing.");
        mConfigData = GetRow<DoodadConfig>(ResourceDefine.DoodadCfg);
    }

    protected override void OnModelObjectChanged(object?[] args)
    {
        base.OnModelObjectChanged(args);
        if (mConfigData is DoodadConfig { doodadType: DoodadType.AirBlock } row &&
            MathHelper.ToVector3(row.obstructSize) is var size && size != Vector3.Zero)
            mMove!.UpdateToObstruct(MathHelper.ToVector3(row.obstructCenter), size);
        OnStateChange(State.APPEAR);
    }

    protected override void UpdateShadow() { }
}
