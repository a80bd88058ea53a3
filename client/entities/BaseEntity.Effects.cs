using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>Effects and sounds that play on it or around it.</content>
public abstract partial class BaseEntity
{
    private static Transform EffectRoot => GlobalContext.effectParent.Transform;

    /// <summary>Plays an effect where its row says: on a part of the body, at the target, or free in the scene.</summary>
    /// <param name="parent">What it hangs on in place of that; usually none.</param>
    /// <param name="isLoadWait">Wait for a template that is late instead of giving up.</param>
    /// <param name="relatedEntityId">Who struck. The effect of a blow looks away from him.</param>
    /// <param name="tagId">What it is for, such as a buff, with which it ends.</param>
    /// <returns>None when there is no such effect, or the entity can't show it.</returns>
    public BaseEffect? PlayEffect(
        int effectId, BindType bindType, Transform? parent, bool isLoadWait, long relatedEntityId, int tagId = 0)
    {
        if (mEffect is null || effectId == 0 ||
            ConfigHelper.GetConfig<EffectConfig>(ResourceDefine.EffectCfg, effectId) is not { } row ||
            GetModelConfig(row.modelId) is not { modelPath: { Length: > 0 } path })
            return null;

        bool isAtTarget = row.effectType == EffectLocType.Target;
        Transform? bone = isAtTarget ? GetTargetTransform() : mModel.GetBone(row.effectType);
        Vector3 offset = MathHelper.ToVector3(isAtTarget && bone != null ? row.targetPos : row.selfPos);
        if (bone == null)
            bone = transform;
        if (bone == null)
            return null;
        if (bindType == BindType.Behit && mModelConfig is { beHitEffectPosition: not null } mine)
            offset += mine.behitPos;

        bool isFree = row.bindRoleType == EffectBindRoleType.None;
        Transform? leader = row.bindRoleType switch
        {
            EffectBindRoleType.PosHorizontalRot => transform,
            EffectBindRoleType.Pos => EffectRoot,
            _ => bone,
        };
        Vector3 place = bone.TransformPoint(offset);
        Quaternion turn = isFree ? bone.Rotation : Quaternion.Identity;
        if (relatedEntityId > 0 && bindType == BindType.Behit &&
            scene.GetObjectById<BaseEntity>(relatedEntityId) is { } related)
        {
            if (related.transform == null || leader == null)
                return null;
            turn = LookAway(place - related.position, isFree ? Matrix4x4.Identity : leader.WorldToLocal);
        }
        turn = Angles.ToRotation(MathHelper.ToVector3(row.selfRot)) * turn;

        if (mEffect.AddEffect(path, row, true, isLoadWait, this is HeroEntity, tagId) is not { } effect)
            return null;
        if (parent == null)
            parent = GetHolder(row.bindRoleType, isAtTarget, bone);
        effect.isFacePoint = false;
        effect.SetBindRole(!isFree);
        effect.SetInitialParent(parent);
        effect.SetPosTranform(bone);
        effect.SetRotTranform(leader);
        effect.SetOffsetPos(offset);
        effect.SetSelfRotation(turn);
        CommonHelper.SetGOLayer(effect.transform, mModel.modelObject.OrNull()?.Layer ?? 0);
        effect.SetIntialTransform(isFree ? place : offset, turn);
        effect.AdjustPosRot();
        return effect;
    }

    /// <summary>What an effect hangs on: one that only follows a part of the body hangs on the whole.</summary>
    private Transform? GetHolder(EffectBindRoleType role, bool isAtTarget, Transform bone) => role switch
    {
        EffectBindRoleType.None => EffectRoot,
        EffectBindRoleType.PosHorizontalRot or EffectBindRoleType.Pos when !isAtTarget => transform,
        _ => bone,
    };

    private static Quaternion LookAway(Vector3 way, in Matrix4x4 space) =>
        Angles.Look(Vector3.TransformNormal(way with { Y = 0 }, space), Vector3.TransformNormal(Vector3.UnitY, space));

    /// <summary>Only fights that the player has a part in show their blows, and each entity one at a time.</summary>
    private void OnCreateBehitEffect(int effectId, long hitId, int bindType)
    {
        if (!scene.IsHeroAbout(hitId) && !scene.IsHero(id))
            return;
        mEffect?.CheckBehitEffect();
        PlayEffect(effectId, (BindType)bindType, null, false, hitId, KxEffect.BEHIT_TAG);
    }

    // For scripts, which know an effect by its own id, 0 for none.

    public long OnCreateEffectToEntity(int effectId, int bindType) =>
        PlayEffect(effectId, (BindType)bindType, null, false, 0)?.id ?? 0;

    /// <summary>It looks at that point, wherever the entity goes.</summary>
    public long OnCreateEffectFaceToPoint(int effectId, int bindType, Vector3 point, bool isLoadWait)
    {
        if (PlayEffect(effectId, (BindType)bindType, null, isLoadWait, 0) is not { } effect)
            return 0;
        effect.isFacePoint = true;
        effect.facePoint = point;
        return effect.id;
    }

    public void OnRemoveEffectToEntity(long effectId) => mEffect?.Remove(effectId);

    /// <summary>Whom the entity aims at.</summary>
    protected virtual Transform? GetTargetTransform() => null;

    // Special effects, which the data hands on to whom they concern.

    /// <summary>Whose special effects they are: those of a bullet are its owner's.</summary>
    protected virtual long effectOwner => id;

    /// <param name="values">What the effect needs to know.</param>
    protected void Trigger(SpecialEffect effect, params ReadOnlySpan<object?> values) =>
        mEntityData.effect.Trigger([effect, effectOwner, .. values]);

    protected virtual void OnCreattSpecialEffect(object?[] args) => mEntityData.effect.Trigger(args);

    protected virtual void OnEffectChange(KxData data)
    {
        // Who fades away because he is dead isn't seen any better for being struck, or for hiding no longer.
        if (data is not EffectData effect || IsStateOn(State.DISAPPEAR))
            return;
        if (effect.type == SpecialEffect.BehitColor && !mEntityData.IsHideState())
            SetMaterialEffect(SpecialEffect.BehitColor, effect.dataParams);
        else if (effect.type == SpecialEffect.Fade)
            Appear();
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

    /// <summary>Whoever died has faded away.</summary>
    protected virtual void OnFaded(long value) => mEntityData.fadeHandler.faded = true;

    public void PlayAudio(int soundId)
    {
        if (soundId != 0 && scene.GetAudioOpenState() &&
            ConfigHelper.GetConfig<SoundConfig>(ResourceDefine.SoundCfg, soundId) is { } sound)
            mAudio?.PlayAudio(sound.soundPath, soundId, sound.isLoop, sound.delayTime);
    }
}
