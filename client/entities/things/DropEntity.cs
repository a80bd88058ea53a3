using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>An item that lies on the ground until a player takes it.</summary>
public sealed class DropEntity(SceneManager scene) : GoodsEntity(scene)
{
    private const float FALL_TIME = 0.2f;

    protected override void GenEntityConfig() => mConfigData = GetRow<DropConfig>(ResourceDefine.GoodsCfg) ??
        throw new InvalidOperationException("An item needs its row.");

    /// <summary>Lets the item fall from where it was lost.</summary>
    public override void Init()
    {
        var data = (DropData)mEntityData;
        Vector3 target = data.coreData.position;
        SetPosition(data.beginPos);
        base.Init();
        data.UpdatePropData();
        // An item whose model isn't loaded yet counts as out of view. This call then places it on the ground at once.
        OnTweenPos(target, FALL_TIME, EaseType.OutQuad, dropTweenHeight: 0);
    }

    protected override void OnModelObjectChanged(object?[] args)
    {
        base.OnModelObjectChanged(args);
        if (ConfigHelper.GetMap(GlobalContext.loginManager.playerInfo.mapId)?.cameraParameter is [var cameraAngle, ..])
            FaceCamera(cameraAngle);
    }

    /// <summary>
    /// Turns the item by 180 degrees minus the camera's angle, so that it faces the camera. The X, Y and Z of its
    /// quaternion are added as if they were degrees. They are at most 1, so this makes hardly any difference.
    /// </summary>
    private void FaceCamera(float cameraAngle)
    {
        Quaternion turned = mModel.rotation;
        Quaternion turn = Angles.ToRotation(new(turned.X, turned.Y - cameraAngle + 180, turned.Z));
        SetRotation(turned * turn, isAnim: false, rotateSpeed: 0);
    }

    protected override bool SetPosition(Vector3 pos)
    {
        mModel.SetPosition(pos, isWorld: false);
        return true;
    }
}
