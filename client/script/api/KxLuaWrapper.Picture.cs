using Engine;
using Kestrun.Effect;
using Kestrun.Game;

namespace Kestrun;

/// <content>What the whole picture goes through.</content>
public static partial class KxLuaWrapper
{
    /// <summary>The picture of the world alone, while an effect has it drawn into a texture.</summary>
    public static RenderTexture? GetSceneRenderTexture() => Scene?.GetSceneRenderTexture();

    /// <summary>Has the world drawn into that texture, and perhaps nowhere else.</summary>
    public static void SetCustomScreenEffect(bool enable, bool hideMainCamera) =>
        Scene?.SetCustomScreenEffect(enable, hideMainCamera);

    /// <summary>The picture comes out of the black, in so many seconds.</summary>
    public static void ScreenEffectFadeIn(float time) =>
        Scene?.ScreenEffectFadeIn(ScriptArguments.Number(time, "time"));

    /// <summary>Whitens (1), blurs (2: distance, strength), lights up (3: factor) or ripples (4) the picture for some seconds.</summary>
    /// <param name="param1">How long; 0 for as long as nothing else takes its place.</param>
    public static void SetScreenEffect(
        EffectMgr.ScreenEffectType effectType, float param1, float param2, float param3) =>
        Scene?.SendEvent(MgrEvent.OnSceneEffect,
        [
            effectType, ScriptArguments.Number(param1, "time"), ScriptArguments.Number(param2, "number"),
            ScriptArguments.Number(param3, "number"),
        ]);

    /// <summary>Lets water mirror the world.</summary>
    public static void EnableReflectionTex(bool enable) => Scene?.SendEvent(MgrEvent.OnEnableReflectionTex, [enable]);

    /// <summary>Lets what glows do so in the picture that a camera draws for a window, or no more.</summary>
    public static void EnableModelRTBloom(Camera? modelRTCamera, bool enable)
    {
        if (modelRTCamera == null)
            return;
        KxPostEffect? effects = modelRTCamera.GetComponent<KxPostEffect>();
        if (effects == null && enable)
            modelRTCamera.SceneObject.AddComponent<KxPostEffect>().EnableBloom(true);
        else if (!enable)
            effects.OrNull()?.EnableBloom(false);
    }

    /// <summary>Closes the picture of the world in a circle, keeps it closed, and opens it: seconds for each.</summary>
    public static void PlaySceneMaskEffect(float fadeInTime, float persistTime, float fadeOutTime) =>
        Scene?.PlaySceneMaskEffect(ScriptArguments.Number(fadeInTime, "fadeInTime"),
            ScriptArguments.Number(persistTime, "persistTime"), ScriptArguments.Number(fadeOutTime, "fadeOutTime"));

    /// <summary>Opens it at once.</summary>
    public static void StopSceneMaskEffect() => Scene?.StopSceneMaskEffect();
}
