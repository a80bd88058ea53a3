using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Effect;

namespace Kestrun.Game;

/// <summary>
/// Owns the effects that belong to the scene and to nobody in it, changes its whole picture, and slows its time. It is as
/// old as the hub; each scene begins without any of that.
/// </summary>
public sealed partial class EffectMgr(SceneManager scene) : BaseMgr(scene, nameof(EffectMgr))
{
    private readonly KxEffect mEffectCom = new() { scene = scene };
    /// <summary>The last one that showed where the player tapped the ground; 0 for none.</summary>
    private long mTouchEffectId;

    /// <summary>The one of the scene that is played, for scripts.</summary>
    public static EffectMgr? Current => GlobalContext.sceneManager.OrNull()?.effectMgr;

    /// <summary>The effect at the place that the player taps on the ground; -1 for none.</summary>
    public static int TOUCH_EFFECT => ConfigHelper.GetParamConfig()?.GetInt("clickGroundEffect", -1) ?? -1;

    /// <summary>What the whole picture goes through; none before the start and after the end.</summary>
    public ScreenEffect? screenEffect { get; private set; }

    /// <summary>Where the scene's water mirrors its surroundings.</summary>
    public ReflectionEffect reflectionEffect { get; } = new(scene);

    /// <summary>Closes and opens the picture of the world.</summary>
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

    /// <summary>Ends all effects of the scene, and whatever else was put free into it.</summary>
    public void Clear()
    {
        mTouchEffectId = 0;
        // They go to the pool, so they have to leave the container before its children are destroyed.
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

    /// <param name="tagId">By which it can be removed together with others.</param>
    /// <param name="useCache">One of the same kind and tag that still plays comes here instead of a new one.</param>
    /// <param name="isLoadLater">Wait for a template that is late instead of giving up.</param>
    public BaseEffect? PlaySceneEffect(
        int effectId, float x, float y, float z, int tagId, bool useCache, bool isLoadLater)
    {
        if (ConfigHelper.GetConfig<EffectConfig>(ResourceDefine.EffectCfg, effectId) is not { } row ||
            ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, row.modelId) is not { modelPath: { } path } ||
            mEffectCom.AddEffect(path, row, useCache, isLoadLater, false, tagId) is not { } effect)
            return null;
        effect.SetSceneEffectTagID(tagId);
        effect.SetBindRole(row.bindRoleType != EffectBindRoleType.None);
        effect.SetInitialParent(GlobalContext.effectParent.OrNull()?.Transform);
        effect.SetIntialTransform(new(x, y, z), Angles.ToRotation(MathHelper.ToVector3(row.selfRot)));
        return effect;
    }

    public void RemoveSceneEffect(int effectId, int tagId) => mEffectCom.RemoveSceneEffect(effectId, tagId);
    /// <param name="id">Of the one effect.</param>
    public void RemoveSceneEffect(long id) => mEffectCom.RemoveById(id);

    /// <summary>Those that come meanwhile are hidden too.</summary>
    public void SetAllSceneEffectHide(bool isHidden) => mEffectCom.inHide = isHidden;

    private void OnTouchGround(object?[] args)
    {
        OnTouchStop(args);
        BaseEffect? marker = PlaySceneEffect(TOUCH_EFFECT, Number(args, 0), Number(args, 1), Number(args, 2), 0, true, false);
        if (marker is not null)
            mTouchEffectId = marker.id;
    }

    private void OnTouchStop(object?[] args)
    {
        if (mTouchEffectId > 0)
            mEffectCom.Remove(mTouchEffectId);
    }
}
