using System.Collections;
using Engine;

namespace Kestrun.Effect;

/// <content>
/// Freezes the image of the world. The cover (a rectangle in front of a second camera) continues to show the last
/// frame, and the world is no longer drawn. Effects that are enabled in this time change the frozen image.
/// </content>
public sealed partial class ScreenEffect
{
    /// <summary>True while a caller of <see cref="SetCustomEnable"/> needs the cover, even if there is no effect.</summary>
    private bool mCustomEnable;
    /// <summary>True if the image is frozen, or will be at the end of this frame.</summary>
    private bool mHideMainCamera;
    private int mPreCullingMask;

    /// <summary>
    /// Shows the world on the cover, a rectangle in front of a second camera, even if there is no effect. The image can
    /// be frozen there.
    /// </summary>
    /// <param name="enable">False to show the moving world again. The cover itself stays.</param>
    /// <param name="hideMainCamera">True to freeze the image on the cover.</param>
    public void SetCustomEnable(bool enable, bool hideMainCamera)
    {
        mCustomEnable = enable;
        // While the main camera draws nothing, the cover keeps its last frame: the image is frozen.
        bool shouldFreeze = enable && hideMainCamera;
        bool isAlreadyFrozen = mHideMainCamera;
        if (!shouldFreeze)
        {
            // Draw the world again.
            mHideMainCamera = false;
            RestoreCullingMask();
        }

        // Show the cover. If it isn't needed any more, it stays, but shows the world without an effect.
        bool hasEffect = CurType != ScreenEffectType.None;
        if (enable)
            EnableImageEffectCover(true);
        else if (!hasEffect)
            DisableImageEffect();

        if (shouldFreeze && !isAlreadyFrozen)
            FreezeNextFrame();
    }

    /// <summary>Draws the world once more, and freezes that frame.</summary>
    private void FreezeNextFrame()
    {
        mHideMainCamera = true;
        RestoreCullingMask();
        Camera? camera = MainCamera;
        if (camera != null && mCameraGO != null)
            camera.Target = mRenderTexture;
        KxCoroutine.Execute(CaptureAndHideMainCamera());
    }

    /// <summary>A coroutine that stops drawing the world after the current frame.</summary>
    public IEnumerator CaptureAndHideMainCamera()
    {
        yield return Wait.FrameEnd;
        if (mCustomEnable && mHideMainCamera)
            SaveAndSetCullingMask(cullingMask: 0);
    }

    /// <summary>
    /// Makes the main camera draw to the screen, and only the layers of this mask. The previous layers are stored for
    /// <see cref="RestoreCullingMask"/>.
    /// </summary>
    public void SaveAndSetCullingMask(int cullingMask)
    {
        Camera? camera = MainCamera;
        if (camera == null)
            return;
        // From now on, the cover's texture must keep its image, so the camera must no longer draw to it.
        camera.Target = null;
        // 0 means that the image is frozen already. Then the stored mask is still the right one.
        if (camera.CullingMask != 0)
            mPreCullingMask = camera.CullingMask;
        camera.CullingMask = cullingMask;
    }

    /// <summary>Makes the main camera draw the stored layers again, if it draws none.</summary>
    public void RestoreCullingMask()
    {
        Camera? camera = MainCamera;
        if (camera != null && camera.CullingMask == 0)
            camera.CullingMask = mPreCullingMask;
    }
}
