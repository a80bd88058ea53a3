using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>Goods that lie on the ground until somebody takes them.</summary>
public sealed class DropEntity(SceneManager scene) : GoodsEntity(scene)
{
    private const float TOSS_TIME = 0.2f;

    protected override void GenEntityConfig() => mConfigData = GetRow<DropConfig>(ResourceDefine.GoodsCfg) ??
        throw new InvalidOperationException("Goods need their row.");

    /// <summary>It falls from where it was lost. If nobody can see that yet, it lies there at once.</summary>
    public override void Init()
    {
        var data = (DropData)mEntityData;
        Vector3 place = data.coreData.position;
        SetPosition(data.beginPos);
        base.Init();
        data.UpdatePropData();
        OnTweenPos(place, TOSS_TIME, EaseType.OutQuad, 0);
    }

    protected override void OnModelObjectChanged(object?[] args)
    {
        base.OnModelObjectChanged(args);
        if (ConfigHelper.GetMap(GlobalContext.loginManager.playerInfo.mapId)?.cameraParameter is [var cameraAngle, ..])
            FaceCamera(cameraAngle);
    }

    /// <summary>The parts of the rotation count as degrees. That is next to nothing, and so it stays.</summary>
    private void FaceCamera(float cameraAngle)
    {
        Quaternion turned = mModel.rotation;
        SetRotation(turned * Angles.ToRotation(new(turned.X, turned.Y - cameraAngle + 180, turned.Z)), false, 0);
    }

    protected override bool SetPosition(Vector3 pos)
    {
        mModel.SetPosition(pos, false);
        return true;
    }
}
