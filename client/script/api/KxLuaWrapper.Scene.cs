using System.Numerics;
using Engine;
using Lua;

namespace Kestrun;

/// <content>The camera, and which parts of the scene are shown.</content>
public static partial class KxLuaWrapper
{
    /// <summary>Moves the main camera to a position. Can also rotate it.</summary>
    public static void UpdateCamera(
        float cx, float cy, float cz, bool updateRot, float qx, float qy, float qz, float qw)
    {
        Vector3 position = ScriptArguments.CheckPosition(cx, cy, cz);
        Quaternion rotation = updateRot ? ScriptArguments.CheckRotation(qx, qy, qz, qw) : default;
        Camera? camera = GlobalContext.mainCamera;
        if (camera == null)
        {
            LogHelper.Warning("camera is null !!");
            return;
        }
        camera.Transform.Position = position;
        if (updateRot)
            camera.Transform.Rotation = rotation;
    }

    /// <summary>Rotates the main camera towards a rotation, by a fraction from 0 to 1.</summary>
    public static void LerpCameraRot(float qx, float qy, float qz, float qw, float time)
    {
        Quaternion rotation = ScriptArguments.CheckRotation(qx, qy, qz, qw);
        Camera? camera = GlobalContext.mainCamera;
        if (camera != null)
            camera.Transform.Rotation =
                Angles.Interpolate(camera.Transform.Rotation, rotation, ScriptArguments.CheckNumber(time, "part"));
    }

    /// <summary>Fades objects that hide these entities, in the same way as objects that hide the hero.</summary>
    public static void KeepInSight(long[] entityIds) => Scene?.KeepInSight(entityIds);

    /// <summary>
    /// Sets which parts of the scene are loaded. These are squares of 16 metres around a point in front of the camera.
    /// The arguments are the camera's transform, its distance from the point in metres, and the number of squares on each
    /// side of the point.
    /// </summary>
    /// <param name="cameraTransform">Null leaves the old value, and so does 0 for the other parameters.</param>
    public static void SetChunkLoadParams(Transform? cameraTransform, float viewDist, int loadRange) =>
        Scene?.SetChunkLoadParams(cameraTransform, ScriptArguments.CheckNumber(viewDist, "distance"), loadRange);

    /// <summary>With true, only entities that the client simulates are shown. With false, all are.</summary>
    public static void SetPhaseMode(bool isPhaseMode) => Scene?.SetPhaseMode(isPhaseMode);

    /// <summary>
    /// The same as SetPhaseMode, for stories. If the second argument is false, entities that already exist stay as they
    /// are.
    /// </summary>
    public static void SetStoryMode(bool isStoryMode, bool isUpdateEntity) =>
        Scene?.SetStoryMode(isStoryMode, isUpdateEntity);

    /// <summary>
    /// Sets how far the players of this server have progressed together, as a level. The strength of some monsters
    /// depends on it.
    /// </summary>
    public static void SetServerLevel(int serverLevel) => Scene?.serverLevel = serverLevel;

    /// <summary>Changes a setting, by its number in "PerformManager.SettingType".</summary>
    public static void UpdateSetting(int type, int value) => GlobalContext.performManager.UpdateSetting(type, value);

    /// <summary>Moves an object and its children to a layer.</summary>
    public static void SetGOLayer(SceneObject? gameObject, string layerName)
    {
        int layer = Layers.IndexOf(layerName);
        if (layer < 0)
            throw new LuaArgumentException($"there is no layer \"{layerName}\"");
        if (gameObject != null)
            CommonHelper.SetGOLayer(gameObject.Transform, layer);
    }
}
