using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Effect;

namespace Kestrun.Game;

/// <content>Effects that belong to the scene, and effects on the whole screen.</content>
public sealed partial class SceneManager
{
    public EffectMgr? effectMgr { get; private set; }

    /// <summary>True if another effect can be shown without slowing the game down.</summary>
    public bool CanShowEffect() => !GlobalContext.performManager.IsLowFps() && GlobalContext.performManager.CanShowEffect();

    /// <returns>The ID of the new effect, or 0 if it couldn't be created.</returns>
    /// <inheritdoc cref="EffectMgr.PlaySceneEffect"/>
    public long PlaySceneEffect(int effectId, Vector3 position, int tagId, bool useCache, bool isLoadLater) =>
        effectMgr?.PlaySceneEffect(effectId, position.X, position.Y, position.Z, tagId, useCache, isLoadLater)?.id ?? 0;

    /// <summary>Plays an effect as <see cref="PlaySceneEffect"/> does, but returns the effect instead of its ID.</summary>
    public BaseEffect? PlaySceneEffect2(int effectId, Vector3 position, int tagId, bool useCache) =>
        effectMgr?.PlaySceneEffect(effectId, position.X, position.Y, position.Z, tagId, useCache, isLoadLater: false);

    public void RemoveSceneEffect(int effectId, int tagId) => effectMgr?.RemoveSceneEffect(effectId, tagId);
    /// <param name="id">The ID of one playing effect, not of its table row.</param>
    public void RemoveSceneEffect(long id) => effectMgr?.RemoveSceneEffect(id);
    public void SetAllSceneEffectHide(bool isHidden) => effectMgr?.SetAllSceneEffectHide(isHidden);

    /// <summary>
    /// Returns the texture into which the world is drawn, without the interface, while an effect on the whole screen is
    /// shown. Null if the effects haven't been initialised yet.
    /// </summary>
    public RenderTexture? GetSceneRenderTexture() => effectMgr?.GetRenderTexture();

    public void SetCustomScreenEffect(bool enable, bool hideMainCamera) =>
        effectMgr?.SetCustomScreenEffect(enable, hideMainCamera);

    /// <inheritdoc cref="EffectMgr.ScreenEffectFadeIn"/>
    public void ScreenEffectFadeIn(float seconds) => effectMgr?.ScreenEffectFadeIn(seconds);

    /// <inheritdoc cref="SceneMaskEffect.Play"/>
    public void PlaySceneMaskEffect(float fadeInTime, float persistTime, float fadeOutTime) =>
        effectMgr?.sceneMaskEffect.Play(fadeInTime, persistTime, fadeOutTime);

    public void StopSceneMaskEffect() => effectMgr?.sceneMaskEffect.Stop();

    /// <summary>Returns the width of the texture into which the world is drawn, relative to the screen's width.</summary>
    [Given]
    public float GetResolutionRatio()
    {
        RenderTexture? texture = GetSceneRenderTexture();
        return texture == null || Screen.Width == 0 ? 1 : (float)texture.Width / Screen.Width;
    }
}
