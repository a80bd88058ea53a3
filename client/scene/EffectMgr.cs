using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Effect;

namespace Kestrun.Game;

/// <summary>
/// Manages the effects that belong to the scene and not to an entity, the effects on the whole screen, and slow motion.
/// The manager exists as long as its <see cref="SceneManager"/>, but a change of scene ends all effects.
/// </summary>
public sealed partial class EffectMgr(SceneManager scene) : BaseMgr(scene, nameof(EffectMgr))
{
    private readonly KxEffect mEffectCom = new() { scene = scene };
    /// <summary>The ID of the effect that marks where the player last tapped the ground, or 0.</summary>
    private long mTouchEffectId;

    /// <summary>The effect manager of the current scene. Scripts use this property.</summary>
    public static EffectMgr? Current => GlobalContext.sceneManager.OrNull()?.effectMgr;

    /// <summary>
    /// The ID of the table row of the effect that marks where the player taps the ground, or -1 if there is none.
    /// </summary>
    public static int TOUCH_EFFECT => ConfigHelper.GetParamConfig()?.GetInt("clickGroundEffect", -1) ?? -1;

    /// <summary>
    /// The effects on the whole screen. Null before <see cref="OnInit"/> and after <see cref="OnUninit"/>.
    /// </summary>
    public ScreenEffect? screenEffect { get; private set; }

    /// <summary>The reflections on the scene's water.</summary>
    public ReflectionEffect reflectionEffect { get; } = new(scene);

    /// <summary>The mask that can cover the image of the world.</summary>
    public SceneMaskEffect sceneMaskEffect { get; } = new();

    public override void OnInit()
    {
        base.OnInit();
        screenEffect = new ScreenEffect();
        reflectionEffect.Init();
        sceneMaskEffect.Init();
        sceneEvents.Listen(MgrEvent.OnWhiteScreen, OnWhiteScreen);
        sceneEvents.Listen(MgrEvent.OnRadialBlur, OnRadialBlur);
        sceneEvents.Listen(MgrEvent.OnTouchGround, OnTouchGround);
        sceneEvents.Listen(MgrEvent.OnTouchStop, OnTouchStop);
        sceneEvents.Listen(MgrEvent.OnSceneEffect, OnSceneEffect);
        sceneEvents.Listen(MgrEvent.OnEnableReflectionTex, args => reflectionEffect.EnableRlectionTex(args is [true, ..]));
    }

    public override void OnUninit()
    {
        Clear();
        screenEffect?.Uninit();
        screenEffect = null;
        reflectionEffect.Uninit();
        sceneMaskEffect.Uninit();
        base.OnUninit();
    }

    public override void OnLoop()
    {
        mEffectCom.Loop();
        reflectionEffect.Loop();
        sceneMaskEffect.Loop();
    }

    public override void OnBefore() => Clear();

    public override void OnAfter()
    {
        screenEffect?.Init();
        reflectionEffect.Init();
        sceneMaskEffect.Init();
    }

    /// <summary>Ends all effects of the scene, and destroys all other objects in the container of effects.</summary>
    public void Clear()
    {
        mTouchEffectId = 0;
        // Remove the scene's effects first. They return to the pool, so they must not be destroyed together with the
        // other objects in the container.
        mEffectCom.RemoveAll();
        if (GlobalContext.effectParent != null)
        {
            Transform container = GlobalContext.effectParent.Transform;
            for (int i = container.ChildCount - 1; i >= 0; i--)
                EngineObject.Destroy(container.GetChild(i).SceneObject);
        }
        screenEffect?.Clear();
        reflectionEffect.Clear();
        sceneMaskEffect.Clear();
        EndBulletTime();
    }

    /// <summary>Plays an effect at a position in the scene.</summary>
    /// <param name="tagId">A tag by which several effects can be removed together.</param>
    /// <param name="useCache">
    /// True to return the effect with the same ID and tag if it is still playing, instead of a new effect.
    /// </param>
    /// <param name="isLoadLater">True to wait until the template is loaded, instead of returning null.</param>
    public BaseEffect? PlaySceneEffect(
        int effectId, float x, float y, float z, int tagId, bool useCache, bool isLoadLater)
    {
        EffectConfig? row = ConfigHelper.GetConfig<EffectConfig>(ResourceDefine.EffectCfg, effectId);
        if (row is null)
            return null;
        string? path = ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, row.modelId)?.modelPath;
        if (path is null)
            return null;
        BaseEffect? effect = mEffectCom.AddEffect(
            path, row, useCache, isLoadWait: isLoadLater, isHeroEffect: false, tagId);
        if (effect is null)
            return null;

        effect.SetSceneEffectTagID(tagId);
        effect.SetBindRole(row.bindRoleType != EffectBindRoleType.None);
        effect.SetInitialParent(GlobalContext.effectParent.OrNull()?.Transform);
        effect.SetIntialTransform(new(x, y, z), Angles.ToRotation(MathHelper.ToVector3(row.selfRot)));
        return effect;
    }

    public void RemoveSceneEffect(int effectId, int tagId) => mEffectCom.RemoveSceneEffect(effectId, tagId);
    /// <param name="id">The ID of one playing effect, not of its table row.</param>
    public void RemoveSceneEffect(long id) => mEffectCom.RemoveById(id);

    /// <summary>Hides or shows all effects of the scene, including those that are added later.</summary>
    public void SetAllSceneEffectHide(bool isHidden) => mEffectCom.inHide = isHidden;

    private void OnTouchGround(object?[] args)
    {
        OnTouchStop(args);
        float x = GetNumber(args, 0), y = GetNumber(args, 1), z = GetNumber(args, 2);
        BaseEffect? marker = PlaySceneEffect(TOUCH_EFFECT, x, y, z, tagId: 0, useCache: true, isLoadLater: false);
        if (marker is not null)
            mTouchEffectId = marker.id;
    }

    private void OnTouchStop(object?[] args)
    {
        if (mTouchEffectId > 0)
            mEffectCom.Remove(mTouchEffectId);
    }
}
