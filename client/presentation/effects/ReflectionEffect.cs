using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Effect;

/// <summary>
/// Draws reflections on the scene's water while the hero is near it. The water is the object with the tag "Reflection".
/// </summary>
public sealed class ReflectionEffect(SceneManager scene)
{
    /// <summary>The tag of the water object.</summary>
    public const string TAG = "Reflection";

    private const float RFLECTION_PLANE_OFFSET = 0.1f;
    private const float AUTO_ENABLE_DIST = 20;
    private const float AUTO_DISABLE_DIST = 40;
    /// <summary>
    /// The number of frames between two searches for the water object, which may be loaded while the hero moves.
    /// </summary>
    private const int SEARCH_PERIOD = 30;

    private readonly PlanarMirror mMirror = new();
    private SceneObject? mReflectionGO;

    public bool IsEnabled { get; private set; }

    /// <summary>Searches for the water in a new scene.</summary>
    public void Init() => CheckReflectionGO();

    public void Uninit() => Clear();

    public void Loop()
    {
        UpdateAutoEnable();
        if (IsEnabled)
            RenderReflectionTex();
    }

    /// <summary>
    /// Enables or disables the reflections. The next frame may change this again, depending on the hero's distance from
    /// the water.
    /// </summary>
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

    /// <summary>
    /// Enables the reflections when the hero is near the water, and disables them when the hero is far away. Between the
    /// two distances nothing changes. At the lowest quality they are always disabled.
    /// </summary>
    private void UpdateAutoEnable()
    {
        if (mReflectionGO == null && Time.Frame % SEARCH_PERIOD == 0)
            CheckReflectionGO();
        if (mReflectionGO == null)
            return;
        HeroData? hero = scene.GetHeroData();
        if (hero is null)
            return;

        // Without reflections at this quality, the hero counts as far away.
        float distance = GlobalContext.performManager.CanShowReflections()
            ? Vector3.Distance(hero.GetPosData().GetPos(), mReflectionGO.Transform.Position)
            : float.PositiveInfinity;
        // The second distance is larger, so that a hero near the limit doesn't switch the reflections on and off.
        if (!IsEnabled && distance < AUTO_ENABLE_DIST)
            EnableRlectionTex(true);
        else if (IsEnabled && distance > AUTO_DISABLE_DIST)
            EnableRlectionTex(false);
    }

    private void CheckReflectionGO()
    {
        if (mReflectionGO == null)
            mReflectionGO = SceneObject.FindTagged(TAG);
    }
}
