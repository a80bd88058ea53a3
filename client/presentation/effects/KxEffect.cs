using Engine;
using Kestrun.Config;

namespace Kestrun.Com;

/// <summary>
/// Manages the effects that play on one entity, or in a scene without an entity. A stopped effect is removed in the next
/// frame; until then it can be played again.
/// </summary>
public sealed class KxEffect() : KxComponent(COM_EFFECT), IEffect
{
    /// <summary>The tag ID of the effect that shows the last hit.</summary>
    public const int BEHIT_TAG = 999999;

    private readonly List<BaseEffect> mEffects = [];
    private long mLastId = int.MaxValue;
    /// <summary>True if the owner's model is hidden. This is independent of <see cref="KxComponent.inHide"/>.</summary>
    private bool mIsModelHidden;
    private bool mIsMoving;
    /// <summary>The owner's permanent material effect (for example another colour), or null.</summary>
    private (int Type, object?[] Args)? mMaterialEffect;

    private bool IsHidden => inHide || mIsModelHidden;

    public BaseEffect? AddEffect(
        string path, EffectConfig config, bool useCache, bool isLoadWait, bool isHeroEffect, int tagId = 0)
    {
        EffectType tag = config switch
        {
            { isMotionBreakRemove: true } => EffectType.MOTION_BREAK_REMOVE,
            { isMotionEndBreak: true } => EffectType.MOTION_END_REMOVE,
            { isMovePlay: true } => EffectType.MOVE_PLAY,
            _ => EffectType.DEFAULT,
        };

        BaseEffect? effect = null;
        if (useCache)
        {
            // If there is no effect with the same tag ID, use one that has ended.
            effect = mEffects.Find(existing => IsSame(existing) && existing.GetTagID() == tagId);
            effect ??= mEffects.Find(existing => IsSame(existing) && existing.IsDestory());
        }
        if (effect is null)
        {
            mLastId++;
            effect = new(path, config.isStickFloor, config.isPartEffect, tag, mLastId, isLoadWait, mID)
            {
                scene = scene,
                isHeroEffect = isHeroEffect,
                ownerMaterialEffect = mMaterialEffect,
            };
            effect.SetHide(IsHidden);
            effect.Init();
            mEffects.Add(effect);
        }

        effect.SetTagID(tagId);
        effect.isLoadWait = isLoadWait;
        effect.effectID = config.effectId;
        effect.bindRoleType = config.bindRoleType;
        effect.isBillboard = config.isBillboard;
        effect.isHeroEffect = isHeroEffect;
        effect.SetDuration(config.duration);
        if (mOriginObject != null)
            CommonHelper.SetGOLayer(effect.transform, mOriginObject.Layer);

        effect.Play();
        if (tag == EffectType.MOVE_PLAY && !mIsMoving)
            effect.Pause();
        return effect;

        bool IsSame(BaseEffect existing) => existing.effectID == config.effectId && existing.GetTag() == tag;
    }

    public void MoveStateChange(bool isMoving)
    {
        mIsMoving = isMoving;
        Pause(!isMoving, EffectType.MOVE_PLAY);
    }

    public bool CheckBehitEffect()
    {
        BaseEffect? hitEffect = mEffects.Find(effect => effect.IsPlaying() && effect.GetTagID() == BEHIT_TAG);
        hitEffect?.Stop();
        return hitEffect is not null;
    }

    /// <summary>
    /// Pauses or continues the effects with a tag. This runs at each state change of each entity, so it must not
    /// allocate memory.
    /// </summary>
    public void Pause(bool isPause, EffectType tag)
    {
        foreach (BaseEffect effect in mEffects)
        {
            if (!HasTag(effect, tag))
                continue;
            if (isPause)
                effect.Pause();
            else
                effect.Continue();
        }
    }

    public void Sample(float time, EffectType tag)
    {
        foreach (BaseEffect effect in mEffects)
            if (HasTag(effect, tag))
                effect.Sample(time);
    }

    public void SetMaterialEffect(int effectType, object?[] args)
    {
        // Store the material effect for effects that are added later. The colour after a hit isn't stored, because it
        // is temporary.
        if (effectType != KxMaterial.EffectType.BehitColor)
            mMaterialEffect = effectType == KxMaterial.EffectType.Default ? null : (effectType, args);
        foreach (BaseEffect effect in mEffects)
        {
            effect.ownerMaterialEffect = mMaterialEffect;
            effect.SetMaterialEffect(effectType, args);
        }
    }

    public void AdjustPosRot() => mEffects.ForEach(effect => effect.AdjustPosRot());

    public void Remove(long effectId) => mEffects.Find(effect => effect.id == effectId)?.Stop();

    /// <summary>
    /// Stops the effects with a tag. This runs at the end of each animation, so it must not allocate memory.
    /// </summary>
    public void Remove(EffectType tag)
    {
        foreach (BaseEffect effect in mEffects)
            if (effect.GetTag() == tag)
                effect.Stop();
    }

    public void RemoveTagList(EffectType tag) => Remove(tag);
    public void RemoveByTagID(int tagId) => StopMatchingEffects(effect => effect.GetTagID() == tagId);
    public void RemoveById(long effectId) => StopMatchingEffects(effect => effect.id == effectId);
    public void RemoveSceneEffect(int effectId, int tagId) =>
        StopMatchingEffects(effect => effect.effectID == effectId && effect.sceneEffectTagID == tagId);

    public void RemoveAll()
    {
        StopMatchingEffects(_ => true);
        RemoveStoppedEffects();
    }

    public override void Loop()
    {
        RemoveStoppedEffects();
        // Effects that are added during this loop start in the next frame. The end of an effect may also remove others,
        // so check the count again.
        int count = mEffects.Count;
        for (int i = 0; i < count && i < mEffects.Count; i++)
            mEffects[i].Loop();
    }

    protected override void Init()
    {
        AddEvent(ComEvent.MOTION_BREAK_EVENT, OnMotionBreak);
        AddEvent(ComEvent.MOTION_PLAY_END_EVENT, OnMotionPlayOver);
        AddEvent(ComEvent.MODEL_VISIBLE_EVENT, OnVisible);
        AddEvent(ComEvent.MODEL_REMOVE_EVENT, OnModelRemoved);
    }

    protected override void UnInit()
    {
        RemoveAll();
        RemoveEvent(ComEvent.MOTION_BREAK_EVENT, OnMotionBreak);
        RemoveEvent(ComEvent.MOTION_PLAY_END_EVENT, OnMotionPlayOver);
        RemoveEvent(ComEvent.MODEL_VISIBLE_EVENT, OnVisible);
        RemoveEvent(ComEvent.MODEL_REMOVE_EVENT, OnModelRemoved);
        mIsModelHidden = false;
        mIsMoving = false;
        mMaterialEffect = null;
    }

    protected override void OnInHideChange() => UpdateEffectVisibility();

    protected override void OnUpdateComponent() => mEffects.ForEach(effect => effect.AttachToModel(mTransform!));

    private void OnModelRemoved(object?[] args)
    {
        Transform removedModel = ((SceneObject)args[0]!).Transform;
        mEffects.ForEach(effect => effect.DetachFromModel(removedModel));
    }

    // The next two handlers are called for every animation and ignore its name.

    private bool OnMotionBreak(string motion)
    {
        Remove(EffectType.MOTION_BREAK_REMOVE);
        return true;
    }

    private bool OnMotionPlayOver(string motion)
    {
        Remove(EffectType.MOTION_END_REMOVE);
        return true;
    }

    private void OnVisible(long visible)
    {
        mIsModelHidden = visible != 1;
        UpdateEffectVisibility();
    }

    private void UpdateEffectVisibility()
    {
        foreach (BaseEffect effect in mEffects)
            effect.SetHide(IsHidden);
    }

    private static bool HasTag(BaseEffect effect, EffectType tag) => tag == EffectType.NULL || effect.GetTag() == tag;

    private void StopMatchingEffects(Predicate<BaseEffect> condition)
    {
        foreach (BaseEffect effect in mEffects)
            if (condition(effect))
                effect.Stop();
    }

    private void RemoveStoppedEffects()
    {
        for (int i = mEffects.Count - 1; i >= 0; i--)
        {
            BaseEffect effect = mEffects[i];
            if (!effect.IsDestory())
                continue;
            mEffects.RemoveAt(i);
            effect.Uninit();
        }
    }
}
