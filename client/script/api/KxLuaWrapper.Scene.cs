using Engine;

namespace Kestrun;

/// <content>How the scene shows things.</content>
public static partial class KxLuaWrapper
{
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
