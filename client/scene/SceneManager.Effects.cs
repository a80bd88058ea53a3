using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Effect;

namespace Kestrun.Game;

/// <content>Effects that belong to the scene, and those on its whole picture.</content>
public sealed partial class SceneManager
{
    public EffectMgr? effectMgr { get; private set; }

    /// <summary>The picture can bear another effect.</summary>
    public bool CanShowEffect() => !GlobalContext.performManager.IsLowFps() && GlobalContext.performManager.CanShowEffect();

    /// <returns>The effect's own id; 0 when there is none.</returns>
    /// <inheritdoc cref="EffectMgr.PlaySceneEffect"/>
    public long PlaySceneEffect(int effectId, Vector3 place, int tagId, bool useCache, bool isLoadLater) =>
        effectMgr?.PlaySceneEffect(effectId, place.X, place.Y, place.Z, tagId, useCache, isLoadLater)?.id ?? 0;

    /// <summary>Gives the effect itself.</summary>
    public BaseEffect? PlaySceneEffect2(int effectId, Vector3 place, int tagId, bool useCache) =>
        effectMgr?.PlaySceneEffect(effectId, place.X, place.Y, place.Z, tagId, useCache, false);

    public void RemoveSceneEffect(int effectId, int tagId) => effectMgr?.RemoveSceneEffect(effectId, tagId);
    /// <param name="id">Of the one effect.</param>
    public void RemoveSceneEffect(long id) => effectMgr?.RemoveSceneEffect(id);
    public void SetAllSceneEffectHide(bool isHidden) => effectMgr?.SetAllSceneEffectHide(isHidden);

    /// <summary>The picture of the world alone, while an effect has it drawn into a texture.</summary>
    public RenderTexture? GetSceneRenderTexture() => effectMgr?.GetRenderTexture();

    public void SetCustomScreenEffect(bool enable, bool hideMainCamera) =>
        effectMgr?.SetCustomScreenEffect(enable, hideMainCamera);

    /// <summary>The picture comes out of the black.</summary>
    public void ScreenEffectFadeIn(float seconds) => effectMgr?.ScreenEffectFadeIn(seconds);

    /// <inheritdoc cref="SceneMaskEffect.Play"/>
    public void PlaySceneMaskEffect(float fadeInTime, float persistTime, float fadeOutTime) =>
        effectMgr?.sceneMaskEffect.Play(fadeInTime, persistTime, fadeOutTime);

    public void StopSceneMaskEffect() => effectMgr?.sceneMaskEffect.Stop();

    /// <summary>The width of that texture to the screen's.</summary>
    [Given]
    public float GetResolutionRatio()
    {
        RenderTexture? picture = GetSceneRenderTexture();
        return picture == null || Screen.Width == 0 ? 1 : (float)picture.Width / Screen.Width;
    }
}
