using Engine;
using Kestrun.Effect;
using Kestrun.Game;

namespace Kestrun;

/// <content>Effects on the whole image.</content>
public static partial class KxLuaWrapper
{
    /// <summary>
    /// Returns the texture to which the world is drawn during an effect on the whole image. At other times it has an old
    /// image, or none.
    /// </summary>
    public static RenderTexture? GetSceneRenderTexture() => Scene?.GetSceneRenderTexture();

    /// <summary>
    /// With (true, true), freezes the image of the world, for example behind a window. With (false, false), shows the
    /// moving world again.
    /// </summary>
    public static void SetCustomScreenEffect(bool enable, bool hideMainCamera) =>
        Scene?.SetCustomScreenEffect(enable, hideMainCamera);

    /// <summary>Fades the image in from black. The argument is the duration in seconds.</summary>
    public static void ScreenEffectFadeIn(float time) =>
        Scene?.ScreenEffectFadeIn(ScriptArguments.CheckNumber(time, "time"));

    /// <summary>
    /// Plays an effect on the whole image. The type is 1 to whiten it, 2 to blur it, 3 to brighten it, or 4 to let it
    /// ripple. "param1" is the duration in seconds. For type 2, "param2" is the length of the blur, and "param3" its
    /// strength. For type 3, "param2" is the strength.
    /// </summary>
    /// <param name="param1">The duration in seconds, or 0 to play the effect until another one replaces it.</param>
    public static void SetScreenEffect(
        EffectMgr.ScreenEffectType effectType, float param1, float param2, float param3) =>
        Scene?.SendEvent(MgrEvent.OnSceneEffect,
        [
            effectType, ScriptArguments.CheckNumber(param1, "time"), ScriptArguments.CheckNumber(param2, "number"),
            ScriptArguments.CheckNumber(param3, "number"),
        ]);

    /// <summary>Turns the reflections on water on or off.</summary>
    public static void EnableReflectionTex(bool enable) => Scene?.SendEvent(MgrEvent.OnEnableReflectionTex, [enable]);

    /// <summary>Turns the glow of bright objects on or off in the image that a camera draws for a window.</summary>
    public static void EnableModelRTBloom(Camera? modelRTCamera, bool enable)
    {
        if (modelRTCamera == null)
            return;
        KxPostEffect? effects = modelRTCamera.GetComponent<KxPostEffect>();
        if (!enable)
        {
            effects.OrNull()?.EnableBloom(false);
            return;
        }
        // If the camera already has effects, a scene or another script has chosen their settings. Leave these
        // unchanged, even if the glow is off.
        if (effects == null)
            modelRTCamera.SceneObject.AddComponent<KxPostEffect>().EnableBloom(true);
    }

    /// <summary>
    /// Closes the view of the world in a circle, keeps it closed, and opens it again. The arguments are the seconds for
    /// each of these steps.
    /// </summary>
    public static void PlaySceneMaskEffect(float fadeInTime, float persistTime, float fadeOutTime) =>
        Scene?.PlaySceneMaskEffect(ScriptArguments.CheckNumber(fadeInTime, "fadeInTime"),
            ScriptArguments.CheckNumber(persistTime, "persistTime"), ScriptArguments.CheckNumber(fadeOutTime, "fadeOutTime"));

    /// <summary>Stops the effect of PlaySceneMaskEffect immediately.</summary>
    public static void StopSceneMaskEffect() => Scene?.StopSceneMaskEffect();
}
