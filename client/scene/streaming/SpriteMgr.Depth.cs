using Engine;

namespace Kestrun;

/// <content>
/// Some shaders, for example for water, read the depth of the image. The camera only creates a depth texture while an
/// object with such a shader is in view.
/// </content>
public sealed partial class SpriteMgr
{
    private const string DEPTH_TAG = "UseCameraDepth";
    /// <summary>The number of frames between two checks.</summary>
    private const int DEPTH_GO_UPDATE_INTERVAL = 10;

    private readonly List<SceneGOInfoExt> mDepthSceneGOs = [];
    /// <summary>
    /// The renderers in the scene file whose shaders need the depth texture. Objects that are created later aren't
    /// included.
    /// </summary>
    private readonly List<Renderer> mSceneDepthRenderers = [];
    private int mDepthGOLastUpdateFrame;

    private static bool UsesCameraDepth(Renderer renderer)
    {
        foreach (Material? material in renderer.SharedMaterials)
            if (material != null && material.Shader != null &&
                string.Equals(material.Shader.GetTag(DEPTH_TAG), "true", StringComparison.OrdinalIgnoreCase))
                return true;
        return false;
    }

    private void CollectDepthRenderers()
    {
        mSceneDepthRenderers.Clear();
        SceneObject? map = SceneObject.Find("map");
        if (map == null)
            return;
        map.GetInChildren(mSceneDepthRenderers);
        mSceneDepthRenderers.RemoveAll(renderer => !UsesCameraDepth(renderer));
    }

    private void AddDepthObject(SceneGOInfoExt entry)
    {
        if (entry.useCameraDepth && !mDepthSceneGOs.Contains(entry))
            mDepthSceneGOs.Add(entry);
    }

    private void EnableOrDisableDepthTexture()
    {
        Camera? camera = GlobalContext.mainCamera;
        if (camera == null || Time.Frame - mDepthGOLastUpdateFrame < DEPTH_GO_UPDATE_INTERVAL)
            return;
        mDepthGOLastUpdateFrame = Time.Frame;
        // Only the shaders of some objects, for example of water, need the texture.
        bool isNeeded = IsInView(mSceneDepthRenderers);
        for (int i = 0; i < mDepthSceneGOs.Count && !isNeeded; i++)
            isNeeded = IsInView(mDepthSceneGOs[i].renderers);
        camera.DepthTexture = isNeeded;
    }

    private static bool IsInView(List<Renderer> renderers)
    {
        foreach (Renderer renderer in renderers)
            if (renderer != null && renderer.IsVisible)
                return true;
        return false;
    }
}
