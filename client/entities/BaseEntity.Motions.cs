using System.Numerics;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>
/// The motions of the entity, which are the named animations of its model. Each state plays a motion. A row in the
/// table of actions lists the key frames of a motion: the times of its effects, sounds and hits. Some states end
/// together with their motion.
/// </content>
public abstract partial class BaseEntity
{
    /// <summary>Seconds in which a dead entity fades out.</summary>
    private const float DEATH_FADE_TIME = 1;

    /// <summary>The motions for the current state. The first one is the default.</summary>
    protected string[]? mStateMotion;
    /// <summary>The table row with the key frames of the current motion.</summary>
    protected ActionConfig? mMotionConfig;
    protected ActionListConfig? mActionListConfig;
    /// <summary>True if the motions of the model are loaded, or if the entity doesn't have to wait for them.</summary>
    protected bool mMotionReady;
    /// <summary>
    /// The requested motion, and the motion that actually plays. They differ if the model doesn't have the requested
    /// one. Null if no other motion may replace the requested one.
    /// </summary>
    private (string Wanted, string Played)? mReplaceableMotion;

    /// <param name="isFix">True to play a similar motion if the model doesn't have this one.</param>
    /// <param name="extraMotionPath">A file that contains the motion, if it isn't in the model's own file.</param>
    public void PlayMotion(string? motion, bool isFix, string? extraMotionPath = null)
    {
        if (motion is null)
            return;
        bool isExtra = !string.IsNullOrEmpty(extraMotionPath);
        // With isFix, a model that doesn't have the motion plays the replacement from the table of compatible motions.
        // A motion from an extra file needs no replacement, because that file has it.
        bool isReplaceable = isFix && !isExtra;
        string played = motion;
        if (isReplaceable)
            played = GetFixMotion(motion) ?? motion;
        mReplaceableMotion = isReplaceable ? (motion, played) : null;

        // A replacement has the key frames and the number of loops of the requested motion.
        mMotionConfig = mActionListConfig?.GetActionCfg(motion);
        EntityUtil.AddActionKey(mModelConfig, mMotionConfig, mAnimation);
        int loops = mMotionConfig?.loops ?? 1;

        bool isCrossFade = EntityUtil.GetState(played) != State.NONE && EntityUtil.IsCrossFade(GetCurState());
        if (isExtra)
            mAnimation.PlayExtraMotion(extraMotionPath, played, isCrossFade, loops);
        else
            mAnimation.PlayMotion(played, isCrossFade, loops);
        SetParamValue(ParamConst.B_MOTION_DONE, false);
    }

    /// <summary>
    /// Returns the motion itself if the model has it. Otherwise returns its replacement from the table of compatible
    /// motions.
    /// </summary>
    /// <returns>Null if there is no replacement.</returns>
    public string? GetFixMotion(string motion)
    {
        if (mAnimation.IsHaveMotion(motion))
            return motion;
        return ConfigHelper.GetConfig<MotionCompatibleConfig>(ResourceDefine.MotionCompatibleCfg, motion)?.replaceMotion;
    }

    /// <summary>Adds a key frame to the current motion that isn't in the motion's table row.</summary>
    public void AddKeyFrame(KeyFrameType type, float time) => mAnimation.AddKeyFrame(type, time, index: -1);

    /// <summary>Shows the new state: plays its motion, and starts the fade of an entity that disappears.</summary>
    protected virtual void OnStateChange(long state)
    {
        int id = (int)state;
        PlayStateMotion(id);
        mEntityData.stateData.state = id;
        if (id != State.DISAPPEAR)
            return;
        mEntityData.fadeHandler.faded = false;
        mMaterial?.SetMaterialEffect(KxMaterial.EffectType.DeathFade, DEATH_FADE_TIME);
    }

    protected void PlayStateMotion(int state)
    {
        mStateMotion = EntityUtil.GetMotion(state);
        if (GetPlayableSpecialMotion(state) is { } special)
            PlayMotion(special, isFix: false, mEntityData.GetMotionPath(state));
        else if (mStateMotion is [var normal, ..])
            PlayMotion(normal, isFix: true);
    }

    /// <summary>Returns the special motion that the entity's data has for a state, if the current model can play it.</summary>
    /// <returns>Null if there is none, or if the model can't play it.</returns>
    private string? GetPlayableSpecialMotion(int state)
    {
        string? motion = mEntityData.GetMotion(state);
        if (string.IsNullOrEmpty(motion))
            return null;
        bool hasOwnFile = !string.IsNullOrEmpty(mEntityData.GetMotionPath(state));
        return hasOwnFile || mAnimation.IsHaveMotion(motion) ? motion : null;
    }

    /// <summary>Called when the current motion reaches a key frame.</summary>
    /// <param name="type">A <see cref="KeyFrameType"/>.</param>
    /// <param name="index">The index of the entry in the action's list for this type.</param>
    protected virtual void OnMotionKey(long type, int index)
    {
        if (mMotionConfig is not { } action || mEntityData is null)
            return;
        switch ((KeyFrameType)type)
        {
            case KeyFrameType.EFFECT:
                if (GetKeyFrameEntry(action.actionEffect, index)?.effectIds is { } effects && CanShowSkillEffect())
                    foreach (int effect in effects)
                        PlayEffect(effect, BindType.Origin, parent: null, isLoadWait: false, relatedEntityId: 0);
                break;
            case KeyFrameType.OFFSET:
                if (GetKeyFrameEntry(action.offset, index) is { } offset)
                    OnUpdateMotionOffset(MathHelper.ToVector3(offset.offset), offset.duration);
                break;
            default:
                PlayScreenEffect((KeyFrameType)type, index, action.screenVibration, action.flickWhite, action.radialBlur);
                break;
        }
    }

    /// <summary>Shakes, whitens or blurs the screen if the key frame says so.</summary>
    protected void PlayScreenEffect(
        KeyFrameType type, int index, ShakeStruct[]? shakes, FlickWhiteStruct[]? flashes, BlurStruct[]? blurs)
    {
        switch (type)
        {
            case KeyFrameType.CAMERA_SHAKE:
                if (GetKeyFrameEntry(shakes, index) is { } shake)
                    TriggerEffect(SpecialEffect.ShakeCamera, shake.shakeID, shake.forceShake);
                break;
            case KeyFrameType.WHITE_COVER:
                if (GetKeyFrameEntry(flashes, index) is { duration: > float.Epsilon } white)
                    TriggerEffect(SpecialEffect.WhiteScreen, white.duration);
                break;
            case KeyFrameType.RADIAL_BLUR:
                if (GetKeyFrameEntry(blurs, index) is { duration: > float.Epsilon } blur)
                    TriggerEffect(SpecialEffect.RadialBlur, blur.duration, blur.dist, blur.strength);
                break;
        }
    }

    /// <summary>Called when the motion has ended.</summary>
    protected virtual bool OnMotionPlayOver(string motion)
    {
        SetParamValue(ParamConst.B_MOTION_DONE, true);
        return true;
    }

    /// <summary>Called when another motion has replaced this one before its end.</summary>
    private bool OnMotionBreak(string motion)
    {
        SetParamValue(ParamConst.B_MOTION_DONE, true);
        return true;
    }

    protected virtual void OnMotionLoadCompelte(long value)
    {
        mMotionReady = true;
        CorrectMotion();
        UpdateAppearance();
    }

    /// <summary>
    /// Corrects the motion after the model has loaded or changed, because the model may have other motions than
    /// expected.
    /// </summary>
    private void CorrectMotion()
    {
        string? current = mAnimation.motionName;
        if (mReplaceableMotion is { } motion && current == motion.Played)
        {
            // The new model may have the requested motion, or need another replacement than the last model.
            string best = GetFixMotion(motion.Wanted) ?? motion.Wanted;
            if (best != motion.Played)
            {
                PlayMotion(motion.Wanted, isFix: true);
                return;
            }
        }
        // The entity's data can have a special motion for the current state. If that is the current motion, but the new
        // model can't play it, play the normal motion for this state.
        int state = GetCurState();
        bool isSpecial = current is not null && current == mEntityData.GetMotion(state);
        if (isSpecial && GetPlayableSpecialMotion(state) is null)
            PlayStateMotion(state);
    }

    /// <summary>Moves the entity along with its motion.</summary>
    /// <param name="offset">The offset in the entity's own space.</param>
    /// <returns>The position where the movement ends.</returns>
    protected virtual Vector3 OnUpdateMotionOffset(Vector3 offset, float duration)
    {
        if (MathHelper.Vector3Equal(offset, Vector3.Zero))
            return position;
        Vector3 target = position + mModel.TransformDirection(offset);
        OnTweenPos(target, duration, EaseType.OutQuad, dropTweenHeight: 0);
        return target;
    }

    /// <summary>True if the entity is visible and the performance settings allow its skill effects.</summary>
    protected virtual bool CanShowSkillEffect()
    {
        if (mEntityData is not { } data)
            return false;
        bool isVisible = data.isInView && !data.isInHide;
        return isStory || (isVisible && data.isShowEffect && scene.CanShowEffect());
    }

    /// <summary>Returns the entry that a key frame refers to, or null if it doesn't exist.</summary>
    protected static T? GetKeyFrameEntry<T>(T[]? entries, int index) where T : KxFrame =>
        entries is not null && index >= 0 && index < entries.Length ? entries[index] : null;

    // The state machine. Entities without one are always in the state STAND.

    public int GetCurState() => mState?.GetCurState() ?? State.STAND;
    public bool IsStateOn(int state) => GetCurState() == state;
    public void SetCurState(int state) => mState?.SetCurState(state);
    public bool GetBoolValue(int param) => mState?.GetBoolValue(param) ?? false;
    public void SetParamValue(int param, bool value) => mState?.SetParamValue(param, value);
    public void SetParamValue(int param, long value) => mState?.SetParamValue(param, value);
    public void SetParamValue(int param, FuncParamHandler value) => mState?.SetParamValue(param, value);
    public void PauseSM(bool isPaused) => mState?.Pause(isPaused);
    /// <summary>Stores a value that the states can get by its name.</summary>
    public void AddData(string name, object? value) => mState?.AddData(name, value);

    private void ResetMotions()
    {
        mStateMotion = null;
        mMotionConfig = null;
        mActionListConfig = null;
        mReplaceableMotion = null;
        mMotionReady = false;
    }
}
