using Engine;

namespace Kestrun.Node;

/// <summary>Goes to the loading scene, and from the second time on puts its interface on top.</summary>
public sealed class LoadingSceneNode() : PNode(NodeDefine.LoadingScene)
{
    private const float TOP_DEPTH = 10;

    private bool mIsInit;

    public override void Excute()
    {
        if (!TryLock())
            return;
        if (Scenes.ActiveName != GlobalConstant.SCENE_LOADING)
            Scenes.Load(GlobalConstant.SCENE_LOADING);
        AdjustCamera();
        Done();
    }

    private void AdjustCamera()
    {
        SceneObject? home = CommonHelper.GetLoadingUICameraGO();
        Camera? camera = home == null ? null : home.GetComponent<Camera>();
        if (camera == null)
            return;
        if (mIsInit)
            camera.Depth = TOP_DEPTH;
        mIsInit = true;
    }
}
