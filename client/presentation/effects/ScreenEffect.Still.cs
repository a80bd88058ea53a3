using System.Collections;
using Engine;

namespace Kestrun.Effect;

/// <content>
/// The still picture: the cover goes on showing the last one, and the world is no longer drawn. An effect chosen meanwhile
/// is an effect on that picture.
/// </content>
public sealed partial class ScreenEffect
{
    private bool mCustomEnable;
    private bool mHideMainCamera;
    private int mPreCullingMask;

    /// <param name="hideMainCamera">Hold the picture still. Otherwise the cover only shows the world, whatever ends.</param>
    public void SetCustomEnable(bool enable, bool hideMainCamera)
    {
        mCustomEnable = enable;
        hideMainCamera &= enable;
        if (!hideMainCamera)
        {
            mHideMainCamera = false;
            RestoreCullingMask();
        }
        if (enable)
            EnableImageEffectCover(true);
        else if (CurType == ScreenEffectType.None)
            DisableImageEffect();
        // A picture that is held already stays.
        if (hideMainCamera && !mHideMainCamera)
            HoldNext();
    }

    /// <summary>The world is drawn once more, and that picture stays.</summary>
    private void HoldNext()
    {
        mHideMainCamera = true;
        RestoreCullingMask();
        Camera? camera = MainCamera;
        if (camera != null && mCameraGO != null)
            camera.Target = mRenderTexture;
        KxCoroutine.Execute(CaptureAndHideMainCamera());
    }

    /// <summary>A routine: this frame is the last one that is drawn.</summary>
    public IEnumerator CaptureAndHideMainCamera()
    {
        yield return Wait.FrameEnd;
        if (mCustomEnable && mHideMainCamera)
            SaveAndSetCullingMask(0);
    }

    public void SaveAndSetCullingMask(int cullingMask)
    {
        Camera? camera = MainCamera;
        if (camera == null)
            return;
        camera.Target = null;
        if (camera.CullingMask != 0)
            mPreCullingMask = camera.CullingMask;
        camera.CullingMask = cullingMask;
    }

    public void RestoreCullingMask()
    {
        Camera? camera = MainCamera;
        if (camera != null && camera.CullingMask == 0)
            camera.CullingMask = mPreCullingMask;
    }
}
