using System.Numerics;
using Engine;
using Lua;

namespace Kestrun;

/// <content>From where the scene is seen, and what of it is shown.</content>
public static partial class KxLuaWrapper
{
    /// <summary>Puts the main camera somewhere, and perhaps turns it.</summary>
    public static void UpdateCamera(
        float cx, float cy, float cz, bool updateRot, float qx, float qy, float qz, float qw)
    {
        Vector3 place = ScriptArguments.Place(cx, cy, cz);
        Quaternion turn = updateRot ? ScriptArguments.Turn(qx, qy, qz, qw) : default;
        Camera? camera = GlobalContext.mainCamera;
        if (camera == null)
        {
            LogHelper.Warning("camera is null !!");
            return;
        }
        camera.Transform.Position = place;
        if (updateRot)
            camera.Transform.Rotation = turn;
    }

    /// <summary>Turns the main camera a part of the way, from 0 to 1, towards a rotation.</summary>
    public static void LerpCameraRot(float qx, float qy, float qz, float qw, float time)
    {
        Quaternion turn = ScriptArguments.Turn(qx, qy, qz, qw);
        Camera? camera = GlobalContext.mainCamera;
        if (camera != null)
            camera.Transform.Rotation =
                Angles.Blend(camera.Transform.Rotation, turn, ScriptArguments.Number(time, "part"));
    }

    /// <summary>What stands before these fades as it does before the hero.</summary>
    public static void KeepInSight(long[] entityIds) => Scene?.KeepInSight(entityIds);

    /// <summary>Says from where the player looks, and how far things are wanted; nil and 0 leave that as it is.</summary>
    public static void SetChunkLoadParams(Transform? cameraTransform, float viewDist, int loadRange) =>
        Scene?.SetChunkLoadParams(cameraTransform, ScriptArguments.Number(viewDist, "distance"), loadRange);

    /// <summary>A phase of the scene shows only those whom the client simulates.</summary>
    public static void SetPhaseMode(bool isPhaseMode) => Scene?.SetPhaseMode(isPhaseMode);

    /// <summary>So does a story, in which those who come now play a part; others go when the second value is true.</summary>
    public static void SetStoryMode(bool isStoryMode, bool isUpdateEntity) =>
        Scene?.SetStoryMode(isStoryMode, isUpdateEntity);

    /// <summary>How far the players of this server have come.</summary>
    public static void SetServerLevel(int serverLevel) => Scene?.serverLevel = serverLevel;

    /// <summary>Changes a setting, by its number in "PerformManager.SettingType".</summary>
    public static void UpdateSetting(int type, int value) => GlobalContext.performManager.UpdateSetting(type, value);

    /// <summary>Puts an object on a layer, and what is below it down to what is there already.</summary>
    public static void SetGOLayer(SceneObject? gameObject, string layerName)
    {
        int layer = Layers.IndexOf(layerName);
        if (layer < 0)
            throw new LuaArgumentException($"there is no layer \"{layerName}\"");
        if (gameObject != null)
            CommonHelper.SetGOLayer(gameObject.Transform, layer);
    }
}
