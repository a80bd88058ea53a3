using Engine;

namespace Kestrun;

/// <content>
/// Water and the like look at how deep the picture is. The camera keeps that only while one of them is in view.
/// </content>
public sealed partial class SpriteMgr
{
    private const string DEPTH_TAG = "UseCameraDepth";
    private const int DEPTH_GO_UPDATE_INTERVAL = 10;

    private readonly List<SceneGOInfoExt> mDepthSceneGOs = [];
    /// <summary>What stands in the scene itself.</summary>
    private readonly List<Renderer> mSceneDepth = [];
    private int mDepthGOLastUpdateFrame;

    private static bool UsesCameraDepth(Renderer renderer)
    {
        foreach (Material? material in renderer.SharedMaterials)
            if (material != null && material.Shader != null &&
                string.Equals(material.Shader.Tag(DEPTH_TAG), "true", StringComparison.OrdinalIgnoreCase))
                return true;
        return false;
    }

    private void FindDepthRenderers()
    {
        mSceneDepth.Clear();
        SceneObject? map = SceneObject.Find("map");
        if (map == null)
            return;
        map.GetInChildren(mSceneDepth);
        mSceneDepth.RemoveAll(renderer => !UsesCameraDepth(renderer));
    }

    private void ShowDepth(SceneGOInfoExt thing)
    {
        if (thing.useCameraDepth && !mDepthSceneGOs.Contains(thing))
            mDepthSceneGOs.Add(thing);
    }

    private void UpdateCameraDepth()
    {
        Camera? camera = GlobalContext.mainCamera;
        if (camera == null || Time.Frame - mDepthGOLastUpdateFrame < DEPTH_GO_UPDATE_INTERVAL)
            return;
        mDepthGOLastUpdateFrame = Time.Frame;
        bool isNeeded = IsInView(mSceneDepth);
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
