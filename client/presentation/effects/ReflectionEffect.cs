using System.Numerics;
using Engine;
using Kestrun.Game;

namespace Kestrun.Effect;

/// <summary>
/// Lets the scene's water mirror its surroundings while the hero is near: the object with the tag "Reflection" says where
/// it lies.
/// </summary>
public sealed class ReflectionEffect(SceneManager scene)
{
    /// <summary>The tag of what mirrors.</summary>
    public const string TAG = "Reflection";

    private const float RFLECTION_PLANE_OFFSET = 0.1f;
    private const float AUTO_ENABLE_DIST = 20;
    private const float AUTO_DISABLE_DIST = 40;
    /// <summary>Frames. Water may come while the hero walks.</summary>
    private const int LOOK_PERIOD = 30;

    private readonly PlanarMirror mMirror = new();
    private SceneObject? mReflectionGO;

    public bool IsEnabled { get; private set; }

    /// <summary>In each new scene.</summary>
    public void Init() => CheckReflectionGO();

    public void Uninit() => Clear();

    public void Loop()
    {
        UpdateAutoEnable();
        if (IsEnabled)
            RenderReflectionTex();
    }

    /// <summary>The hero's distance may undo it with the next frame.</summary>
    public void EnableRlectionTex(bool enable)
    {
        if (enable)
            CheckReflectionGO();
        if (enable && mReflectionGO != null)
            IsEnabled = true;
        else
            Clear();
    }

    public void RenderReflectionTex()
    {
        CheckReflectionGO();
        if (mReflectionGO != null)
            mMirror.Render(mReflectionGO, RFLECTION_PLANE_OFFSET);
    }

    public void Clear()
    {
        mMirror.Clear();
        IsEnabled = false;
    }

    /// <summary>Between the two distances it stays as it is. The simplest pictures have no mirrors.</summary>
    private void UpdateAutoEnable()
    {
        if (mReflectionGO == null && Time.Frame % LOOK_PERIOD == 0)
            CheckReflectionGO();
        if (mReflectionGO == null || scene.GetHeroData() is not { } hero)
            return;
        float distance = GlobalContext.performManager.CanShowMirror()
            ? Vector3.Distance(hero.GetPosData().GetPos(), mReflectionGO.Transform.Position)
            : float.PositiveInfinity;
        if (IsEnabled ? distance > AUTO_DISABLE_DIST : distance < AUTO_ENABLE_DIST)
            EnableRlectionTex(!IsEnabled);
    }

    private void CheckReflectionGO()
    {
        if (mReflectionGO == null)
            mReflectionGO = SceneObject.FindTagged(TAG);
    }
}
