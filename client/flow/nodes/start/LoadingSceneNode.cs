using Engine;

namespace Kestrun.Node;

/// <summary>Opens the loading scene. From the second time on, its interface is drawn on top of all others.</summary>
public sealed class LoadingSceneNode() : PNode(NodeDefine.LoadingScene)
{
    private const float TOP_DEPTH = 10;

    private bool mIsInit;

    public override void Excute()
    {
        if (!TryBeginWork())
            return;
        if (Scenes.ActiveName != GlobalConstant.SCENE_LOADING)
            Scenes.Load(GlobalConstant.SCENE_LOADING);
        AdjustCamera();
        Done();
    }

    private void AdjustCamera()
    {
        SceneObject? cameraObject = CommonHelper.GetLoadingUICameraGO();
        Camera? camera = cameraObject == null ? null : cameraObject.GetComponent<Camera>();
        if (camera == null)
            return;
        // From the second time on, draw the loading window on top of all others.
        if (mIsInit)
            camera.Depth = TOP_DEPTH;
        mIsInit = true;
    }
}
