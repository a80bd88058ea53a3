using System.Numerics;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>
/// Motions. Each state has its own; while one plays, its action says what happens when, and its end lets the state end.
/// </content>
public abstract partial class BaseEntity
{
    /// <summary>Seconds in which the dead fade.</summary>
    private const float DEATH_FADE_TIME = 1;

    /// <summary>The motions of the state that it is in, the usual one first.</summary>
    protected string[]? mStateMotion;
    /// <summary>What happens in the course of the motion that plays.</summary>
    protected ActionConfig? mMotionConfig;
    protected ActionListConfig? mActionListConfig;
    /// <summary>The motions of its model are there, or won't come.</summary>
    protected bool mMotionReady;
    /// <summary>What was to play, and which motion of the model that is; null when no other one can take its place.</summary>
    private (string Wanted, string Played)? mFixed;

    /// <param name="isFix">A model without this motion plays another one that fits.</param>
    /// <param name="extraMotionPath">A file that has it, beside those of the model.</param>
    public void PlayMotion(string? motion, bool isFix, string? extraMotionPath = null)
    {
        if (motion is null)
            return;
        bool isExtra = !string.IsNullOrEmpty(extraMotionPath);
        string played = isFix && !isExtra ? GetFixMotion(motion) ?? motion : motion;
        mFixed = isFix && !isExtra ? (motion, played) : null;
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

    /// <returns>The motion itself, one in its place, or null when the model has neither.</returns>
    public string? GetFixMotion(string motion) => mAnimation.IsHaveMotion(motion)
        ? motion
        : ConfigHelper.GetConfig<MotionCompatibleConfig>(ResourceDefine.MotionCompatibleCfg, motion)?.replaceMotion;

    public void AddKeyFrame(KeyFrameType type, float time) => mAnimation.AddKeyFrame(type, time, -1);

    /// <summary>Something may have happened to how it shows this state; otherwise all of its kind do it alike.</summary>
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
        if (GetOwnMotion(state) is { } own)
            PlayMotion(own, false, mEntityData.GetMotionPath(state));
        else if (mStateMotion is [var usual, ..])
            PlayMotion(usual, true);
    }

    /// <returns>Null when it shows the state as others do, or has taken on a shape that can't do it in its way.</returns>
    private string? GetOwnMotion(int state) => mEntityData.GetMotion(state) is { Length: > 0 } own &&
        (!string.IsNullOrEmpty(mEntityData.GetMotionPath(state)) || mAnimation.IsHaveMotion(own)) ? own : null;

    /// <param name="type">A <see cref="KeyFrameType"/>.</param>
    /// <param name="index">Of the entry in the action's list of that type.</param>
    protected virtual void OnMotionKey(long type, int index)
    {
        if (mMotionConfig is not { } action || mEntityData is null)
            return;
        switch ((KeyFrameType)type)
        {
            case KeyFrameType.EFFECT:
                if (GetEntry(action.actionEffect, index)?.effectIds is { } effects && CanShowSkillEffect())
                    foreach (int effect in effects)
                        PlayEffect(effect, BindType.Origin, null, false, 0);
                break;
            case KeyFrameType.OFFSET:
                if (GetEntry(action.offset, index) is { } offset)
                    OnUpdateMotionOffset(MathHelper.ToVector3(offset.offset), offset.duration);
                break;
            default:
                StirPicture((KeyFrameType)type, index, action.screenVibration, action.flickWhite, action.radialBlur);
                break;
        }
    }

    /// <summary>Some moments shake, whiten or blur the whole picture.</summary>
    protected void StirPicture(
        KeyFrameType type, int index, ShakeStruct[]? shakes, FlickWhiteStruct[]? flashes, BlurStruct[]? blurs)
    {
        switch (type)
        {
            case KeyFrameType.CAMERA_SHAKE:
                if (GetEntry(shakes, index) is { } shake)
                    Trigger(SpecialEffect.ShakeCamera, shake.shakeID, shake.forceShake);
                break;
            case KeyFrameType.WHITE_COVER:
                if (GetEntry(flashes, index) is { duration: > float.Epsilon } white)
                    Trigger(SpecialEffect.WhiteScreen, white.duration);
                break;
            case KeyFrameType.RADIAL_BLUR:
                if (GetEntry(blurs, index) is { duration: > float.Epsilon } blur)
                    Trigger(SpecialEffect.RadialBlur, blur.duration, blur.dist, blur.strength);
                break;
        }
    }

    /// <summary>The motion is over.</summary>
    protected virtual bool OnMotionPlayOver(string motion)
    {
        SetParamValue(ParamConst.B_MOTION_DONE, true);
        return true;
    }

    /// <summary>Another one took its place.</summary>
    private bool OnMotionBreak(string motion)
    {
        SetParamValue(ParamConst.B_MOTION_DONE, true);
        return true;
    }

    protected virtual void OnMotionLoadCompelte(long value)
    {
        mMotionReady = true;
        PlayAsModelDoes();
        Appear();
    }

    /// <summary>Before there was a model, or with another one, it may have been another motion.</summary>
    private void PlayAsModelDoes()
    {
        if (mFixed is var (wanted, played) && mAnimation.motionName == played && (GetFixMotion(wanted) ?? wanted) != played)
            PlayMotion(wanted, true);
        else if (mAnimation.motionName is { } own && own == mEntityData.GetMotion(GetCurState()) && GetOwnMotion(GetCurState()) is null)
            PlayStateMotion(GetCurState());
    }

    /// <summary>The motion takes the entity along.</summary>
    /// <param name="offset">As the entity looks.</param>
    /// <returns>Where it is to end.</returns>
    protected virtual Vector3 OnUpdateMotionOffset(Vector3 offset, float duration)
    {
        if (MathHelper.Vector3Equal(offset, Vector3.Zero))
            return position;
        Vector3 target = position + mModel.TransformDirection(offset);
        OnTweenPos(target, duration, EaseType.OutQuad, 0);
        return target;
    }

    /// <summary>Somebody can see them, and the picture can bear them.</summary>
    protected virtual bool CanShowSkillEffect() => mEntityData is { } data &&
        (isStory || data.isInView && !data.isInHide && data.isShowEffect && scene.CanShowEffect());

    /// <summary>The entry of an action's list that a key frame stands for; null for one that isn't there.</summary>
    protected static T? GetEntry<T>(T[]? entries, int index) where T : KxFrame =>
        entries is not null && index >= 0 && index < entries.Length ? entries[index] : null;

    // The state machine. Who has none stands, always.

    public int GetCurState() => mState?.GetCurState() ?? State.STAND;
    public bool IsStateOn(int state) => GetCurState() == state;
    public void SetCurState(int state) => mState?.SetCurState(state);
    public bool GetBoolValue(int param) => mState?.GetBoolValue(param) ?? false;
    public void SetParamValue(int param, bool value) => mState?.SetParamValue(param, value);
    public void SetParamValue(int param, long value) => mState?.SetParamValue(param, value);
    public void SetParamValue(int param, FuncParamHandler value) => mState?.SetParamValue(param, value);
    public void PauseSM(bool isPaused) => mState?.Pause(isPaused);
    /// <summary>The states find it by its name.</summary>
    public void AddData(string name, object? value) => mState?.AddData(name, value);

    private void ForgetMotions()
    {
        mStateMotion = null;
        mMotionConfig = null;
        mActionListConfig = null;
        mFixed = null;
        mMotionReady = false;
    }
}
