using Engine;

namespace Kestrun.Com;

/// <content>When it plays, and for how long.</content>
public sealed partial class BaseEffect
{
    private Status mStatus;
    private bool mInHide;
    /// <summary>What moves in it has been started since it was last asked to play.</summary>
    private bool mHasBegun;
    private bool mIsResting;
    private float mLife;
    private float mDuration;
    private EmptyDelegate? mPlayEndCall;

    public bool IsPlaying() => mStatus == Status.Playing;
    public bool IsDestory() => mStatus == Status.ToBeDestroyed;

    /// <param name="seconds">0 for as long as nobody stops it.</param>
    public void SetDuration(float seconds) => mLife = mDuration = seconds;

    /// <summary>While its owner isn't seen, only its time passes. What should have begun meanwhile begins afterwards.</summary>
    public void SetHide(bool isHidden)
    {
        if (mInHide == isHidden)
            return;
        mInHide = isHidden;
        if (isHidden || mStatus != Status.Playing)
            SetActive(false);
        else
            Show();
    }

    /// <summary>Called when the duration is over.</summary>
    [Given] public void SetPlayEndCall(EmptyDelegate? handler) => mPlayEndCall = handler;

    /// <summary>From the start, also after it was stopped.</summary>
    public void Play()
    {
        bool isSpent = mHasBegun && mModel.isOnlyOnce;
        mStatus = Status.Playing;
        mHasBegun = mIsResting = false;
        if (isSpent)
            CreateByPath(path);
        else
            Show();
    }

    public void Pause()
    {
        if (mStatus != Status.Playing)
            return;
        mParts.Pause();
        mStatus = Status.Paused;
        mIsResting = true;
    }

    public void Continue()
    {
        if (mStatus != Status.Paused)
            return;
        mStatus = Status.Playing;
        Show();
    }

    public void Stop()
    {
        Pause();
        SetActive(false);
        mStatus = Status.ToBeDestroyed;
    }

    /// <summary>Shows it as it is so many seconds after its start.</summary>
    public void Sample(float time) => mParts.Sample(time);

    /// <summary>Shows its object or hides it. One that isn't there yet is loaded.</summary>
    public override void SetActive(bool value)
    {
        if (value && transform == null)
        {
            CreateByPath(path);
            return;
        }
        // Also for an object that somebody has destroyed: it isn't counted any more.
        if (value == isActive)
            return;
        GlobalContext.performManager.EffectChange(value);
        base.SetActive(value);
        mModel.SetVisible(value);
    }

    /// <summary>
    /// As far as there is something to see of it. One without an object asks for that first, and comes back when it is there.
    /// </summary>
    private void Show()
    {
        if (mInHide || mStatus != Status.Playing)
            return;
        SetActive(true);
        if (transform == null)
            return;
        if (!mHasBegun)
            mParts.Play();
        else if (mIsResting)
            mParts.Continue();
        mHasBegun = true;
        mIsResting = false;
    }

    public override void Loop()
    {
        if (mHasBegun && transform == null)
            End();
        else
            CheckLoad();
        if (mStatus != Status.Playing)
            return;
        mModel.Loop();
        Face();
        AdjustPosRot();
        if (mDuration > 0 && (mLife -= Time.Delta) <= 0)
            End();
    }

    /// <summary>Its time is over, or its object has ended by itself.</summary>
    private void End()
    {
        if (IsDestory())
            return;
        Stop();
        mPlayEndCall?.Invoke();
    }
}
