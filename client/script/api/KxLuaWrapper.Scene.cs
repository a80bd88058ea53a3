using System.Numerics;
using Engine;

namespace Kestrun;

/// <content>How the scene shows things.</content>
public static partial class KxLuaWrapper
{
    /// <summary>Puts the main camera somewhere, and perhaps turns it.</summary>
    public static void UpdateCamera(
        float cx, float cy, float cz, bool updateRot, float qx, float qy, float qz, float qw)
    {
        Camera? camera = GlobalContext.mainCamera;
        if (camera == null)
        {
            LogHelper.Warning("camera is null !!");
            return;
        }
        camera.Transform.Position = new Vector3(cx, cy, cz);
        if (updateRot)
            camera.Transform.Rotation = new Quaternion(qx, qy, qz, qw);
    }

    /// <summary>From where the player looks, and how far things are wanted. Null and 0 leave things as they are.</summary>
    public static void SetChunkLoadParams(Transform? cameraTransform, float viewDist, int loadRange)
    {
        if (GlobalContext.sceneManager != null)
            GlobalContext.sceneManager.SetChunkLoadParams(cameraTransform, viewDist, loadRange);
    }

    /// <param name="type">One of <see cref="Game.PerformManager.SettingType"/>.</param>
    public static void UpdateSetting(int type, int value) => GlobalContext.performManager.UpdateSetting(type, value);

    /// <summary>Puts an object on a layer, and what is below it down to what is there already.</summary>
    public static void SetGOLayer(SceneObject? gameObject, string layerName)
    {
        if (gameObject != null)
            CommonHelper.SetGOLayer(gameObject.Transform, Layers.IndexOf(layerName));
    }
}
