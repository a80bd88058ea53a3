using Engine;

namespace Kestrun.Com;

/// <content>Starts, pauses and stops an effect, and ends it after its duration.</content>
public sealed partial class BaseEffect
{
    private Status mStatus;
    private bool mInHide;
    /// <summary>True if the particles and animations have been started since the last call of <see cref="Play"/>.</summary>
    private bool mHasStarted;
    private bool mIsPartsPaused;
    /// <summary>The seconds that remain of <see cref="mDuration"/>.</summary>
    private float mLife;
    /// <summary>Seconds, or 0 if the effect plays until it is stopped.</summary>
    private float mDuration;
    private EmptyDelegate? mPlayEndCall;

    public bool IsPlaying() => mStatus == Status.Playing;
    public bool IsDestory() => mStatus == Status.ToBeDestroyed;

    /// <param name="seconds">The time after which the effect ends, or 0 if it plays until it is stopped.</param>
    public void SetDuration(float seconds)
    {
        mDuration = seconds;
        mLife = seconds;
    }

    /// <summary>
    /// Hides the effect while its owner is invisible. The duration continues to run. An effect that should start in
    /// this time starts when its owner is visible again.
    /// </summary>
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

    /// <summary>Sets a handler that is called when the effect has ended by itself.</summary>
    [Given] public void SetPlayEndCall(EmptyDelegate? handler) => mPlayEndCall = handler;

    /// <summary>Plays the effect from its start, even if it was stopped.</summary>
    public void Play()
    {
        // The object of a single-use effect destroys itself after its start, so a new one is needed.
        bool needsNewObject = mHasStarted && mModel.isSingleUse;
        mStatus = Status.Playing;
        mHasStarted = false;
        mIsPartsPaused = false;
        if (needsNewObject)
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
        mIsPartsPaused = true;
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

    /// <summary>Shows the effect as it looks this many seconds after its start.</summary>
    public void Sample(float time) => mParts.Sample(time);

    /// <summary>Shows or hides the effect's object. If the object doesn't exist yet, it is loaded.</summary>
    public override void SetActive(bool value)
    {
        if (value && transform == null)
        {
            CreateByPath(path);
            return;
        }
        // Compare the stored state instead of checking the object. If other code has destroyed the object, the effect
        // must still be removed from the number of visible effects.
        if (value == isActive)
            return;
        GlobalContext.performManager.EffectChange(value);
        base.SetActive(value);
        mModel.SetVisible(value);
    }

    /// <summary>
    /// Shows the effect, unless it is hidden or not playing. If its object doesn't exist yet, the object is loaded, and
    /// the method is called again afterwards.
    /// </summary>
    private void Show()
    {
        if (mInHide || mStatus != Status.Playing)
            return;
        SetActive(true);
        if (transform == null)
            return;
        if (!mHasStarted)
            mParts.Play();
        else if (mIsPartsPaused)
            mParts.Continue();
        mHasStarted = true;
        mIsPartsPaused = false;
    }

    public override void Loop()
    {
        bool hasDestroyedItself = mHasStarted && transform == null;
        if (hasDestroyedItself)
            Finish();
        else
            RetryLoad();
        if (mStatus != Status.Playing)
            return;

        mModel.Loop();
        UpdateFacing();
        AdjustPosRot();
        if (mDuration > 0)
        {
            mLife -= Time.Delta;
            if (mLife <= 0)
                Finish();
        }
    }

    /// <summary>Ends the effect by itself: its duration is over, or its object has destroyed itself.</summary>
    private void Finish()
    {
        if (IsDestory())
            return;
        Stop();
        mPlayEndCall?.Invoke();
    }
}
