using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>Effects and sounds that play on the entity or near it.</content>
public abstract partial class BaseEntity
{
    private static Transform EffectRoot => GlobalContext.effectParent.Transform;

    /// <summary>
    /// Plays an effect. Its table row decides where: on a part of the body, at the target, or free in the scene.
    /// </summary>
    /// <param name="parent">The parent of the effect's object. Null to choose it by the table row.</param>
    /// <param name="isLoadWait">
    /// True to wait if the effect's model isn't loaded yet. False to play nothing in that case.
    /// </param>
    /// <param name="relatedEntityId">
    /// The attacker, if this is the effect of a hit: the effect then faces away from the attacker. Otherwise 0.
    /// </param>
    /// <param name="tagId">
    /// A number by which the effect can be removed later, for example the ID of its buff. 0 for none.
    /// </param>
    /// <returns>Null if the effect doesn't exist or the entity can't show it.</returns>
    public BaseEffect? PlayEffect(
        int effectId, BindType bindType, Transform? parent, bool isLoadWait, long relatedEntityId, int tagId = 0)
    {
        if (mEffect is null || effectId == 0)
            return null;
        EffectConfig? row = ConfigHelper.GetConfig<EffectConfig>(ResourceDefine.EffectCfg, effectId);
        if (row is null || GetModelConfig(row.modelId) is not { modelPath: { Length: > 0 } path })
            return null;

        // The bone is the part of the body, or the target, where the effect plays. If there is none, the effect plays at
        // the entity's own position.
        bool isAtTarget = row.effectType == EffectLocType.Target;
        Transform? bone = isAtTarget ? GetTargetTransform() : mModel.GetBone(row.effectType);
        Vector3 offset = MathHelper.ToVector3(isAtTarget && bone != null ? row.targetPos : row.selfPos);
        if (bone == null)
            bone = transform;
        if (bone == null)
            return null;
        if (bindType == BindType.Behit && mModelConfig is { beHitEffectPosition: not null } model)
            offset += model.behitPos;

        // A free effect stays where it starts. Others move with the bone and turn with another object.
        bool isFree = row.bindRoleType == EffectBindRoleType.None;
        Transform? rotationSource = row.bindRoleType switch
        {
            EffectBindRoleType.PosHorizontalRot => transform,
            EffectBindRoleType.Pos => EffectRoot,
            _ => bone,
        };
        Vector3 startPosition = bone.TransformPoint(offset);
        Quaternion rotation = isFree ? bone.Rotation : Quaternion.Identity;
        if (relatedEntityId > 0 && bindType == BindType.Behit &&
            scene.GetObjectById<BaseEntity>(relatedEntityId) is { } attacker)
        {
            if (attacker.transform == null || rotationSource == null)
                return null;
            Matrix4x4 space = isFree ? Matrix4x4.Identity : rotationSource.WorldToLocal;
            rotation = GetRotationAlong(startPosition - attacker.position, space);
        }
        rotation = Angles.ToRotation(MathHelper.ToVector3(row.selfRot)) * rotation;

        BaseEffect? effect = mEffect.AddEffect(path, row, useCache: true, isLoadWait, isHeroEffect: this is HeroEntity, tagId);
        if (effect is null)
            return null;
        if (parent == null)
            parent = GetEffectParent(row.bindRoleType, isAtTarget, bone);
        effect.isFacePoint = false;
        effect.SetBindRole(!isFree);
        effect.SetInitialParent(parent);
        effect.SetPosTranform(bone);
        effect.SetRotTranform(rotationSource);
        effect.SetOffsetPos(offset);
        effect.SetSelfRotation(rotation);
        CommonHelper.SetGOLayer(effect.transform, mModel.modelObject.OrNull()?.Layer ?? 0);
        effect.SetIntialTransform(isFree ? startPosition : offset, rotation);
        effect.AdjustPosRot();
        return effect;
    }

    /// <summary>
    /// Returns the parent of the effect's object: the scene's root for effects, the entity, or a part of its body.
    /// </summary>
    private Transform? GetEffectParent(EffectBindRoleType role, bool isAtTarget, Transform bone) => role switch
    {
        EffectBindRoleType.None => EffectRoot,
        // These effects follow the entity as a whole, and not the movements of a part of its body.
        EffectBindRoleType.PosHorizontalRot or EffectBindRoleType.Pos when !isAtTarget => transform,
        _ => bone,
    };

    /// <summary>Returns the rotation that faces a horizontal direction.</summary>
    /// <param name="space">Converts directions in the scene to the space in which the rotation is used.</param>
    private static Quaternion GetRotationAlong(Vector3 direction, in Matrix4x4 space)
    {
        Vector3 forward = Vector3.TransformNormal(direction with { Y = 0 }, space);
        Vector3 up = Vector3.TransformNormal(Vector3.UnitY, space);
        return Angles.LookRotation(forward, up);
    }

    /// <summary>
    /// Shows the effect of a hit on this entity, in place of the effect of the previous hit. Only two kinds of hits
    /// have an effect: those on the player's own hero, and those by the hero, its bullets or its pets.
    /// </summary>
    private void OnCreateBehitEffect(int effectId, long hitId, int bindType)
    {
        if (!scene.IsHeroAbout(hitId) && !scene.IsHero(id))
            return;
        mEffect?.CheckBehitEffect();
        PlayEffect(effectId, (BindType)bindType, parent: null, isLoadWait: false, hitId, KxEffect.BEHIT_TAG);
    }

    // Methods for scripts. They return the ID of the effect that is playing, or 0 if there is none.

    public long OnCreateEffectToEntity(int effectId, int bindType) =>
        PlayEffect(effectId, (BindType)bindType, parent: null, isLoadWait: false, relatedEntityId: 0)?.id ?? 0;

    /// <summary>Plays an effect that always faces the given point, even if the entity moves.</summary>
    /// <returns>The ID of the effect, or 0 if nothing plays.</returns>
    public long OnCreateEffectFaceToPoint(int effectId, int bindType, Vector3 point, bool isLoadWait)
    {
        if (PlayEffect(effectId, (BindType)bindType, parent: null, isLoadWait, relatedEntityId: 0) is not { } effect)
            return 0;
        effect.isFacePoint = true;
        effect.facePoint = point;
        return effect.id;
    }

    public void OnRemoveEffectToEntity(long effectId) => mEffect?.Remove(effectId);

    /// <summary>Returns the transform of the current target, or null if the entity has none.</summary>
    protected virtual Transform? GetTargetTransform() => null;

    // Special effects, such as shaking the camera. They are requested through a node of the entity's data.

    /// <summary>The ID of the entity to which special effects belong. For a bullet, this is its owner.</summary>
    protected virtual long effectOwnerId => id;

    /// <summary>Starts a special effect.</summary>
    /// <param name="values">The parameters of this kind of effect.</param>
    protected void TriggerEffect(SpecialEffect effect, params ReadOnlySpan<object?> values) =>
        mEntityData.effect.Trigger([effect, effectOwnerId, .. values]);

    protected virtual void OnCreattSpecialEffect(object?[] args) => mEntityData.effect.Trigger(args);

    protected virtual void OnEffectChange(KxData data)
    {
        // A dead entity that fades out keeps its look: it doesn't flash when it is hit or when it stops hiding.
        if (data is not EffectData effect || IsStateOn(State.DISAPPEAR))
            return;
        if (effect.type == SpecialEffect.BehitColor && !mEntityData.IsHideState())
            SetMaterialEffect(SpecialEffect.BehitColor, effect.dataParams);
        else if (effect.type == SpecialEffect.Fade)
            UpdateAppearance();
    }

    public void SetMaterialEffect(SpecialEffect effect, params object?[] args)
    {
        int type = effect switch
        {
            SpecialEffect.None => KxMaterial.EffectType.Default,
            SpecialEffect.BehitColor => KxMaterial.EffectType.BehitColor,
            SpecialEffect.Fade => KxMaterial.EffectType.Fade,
            SpecialEffect.UIPlayer => KxMaterial.EffectType.UIPlayer,
            _ => -1,
        };
        if (type >= 0)
            SetMaterialEffect(type, args);
    }

    /// <param name="effectType">One of <see cref="KxMaterial.EffectType"/>.</param>
    public void SetMaterialEffect(int effectType, params object?[] args)
    {
        mMaterial?.SetMaterialEffect(effectType, args);
        mEffect?.SetMaterialEffect(effectType, args);
    }

    /// <summary>Called when a dead entity has faded out completely.</summary>
    protected virtual void OnFaded(long value) => mEntityData.fadeHandler.faded = true;

    public void PlayAudio(int soundId)
    {
        if (soundId == 0 || !scene.GetAudioOpenState())
            return;
        SoundConfig? sound = ConfigHelper.GetConfig<SoundConfig>(ResourceDefine.SoundCfg, soundId);
        if (sound is not null)
            mAudio?.PlayAudio(sound.soundPath, soundId, sound.isLoop, sound.delayTime);
    }
}
