using Engine;

namespace Kestrun;

/// <content>How the scene shows things.</content>
public static partial class KxLuaWrapper
{
    /// <summary>Puts an object on a layer, and what is below it down to what is there already.</summary>
    public static void SetGOLayer(SceneObject? gameObject, string layerName)
    {
        if (gameObject != null)
            CommonHelper.SetGOLayer(gameObject.Transform, Layers.IndexOf(layerName));
    }
}
