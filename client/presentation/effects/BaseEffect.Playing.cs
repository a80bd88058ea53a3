using Engine;

namespace Kestrun.Com;

/// <content>When it plays, and for how long.</content>
public sealed partial class BaseEffect
{
    private Status mStatus;
    private bool mInHide;
    private float mLife;
    private float mDuration;
    private EmptyDelegate? mPlayEndCall;

    public bool IsPlaying() => mStatus == Status.Playing;
    public bool IsDestory() => mStatus == Status.ToBeDestroyed;

    /// <param name="seconds">0 for as long as nobody stops it.</param>
    public void SetDuration(float seconds) => mLife = mDuration = seconds;

    /// <summary>While its owner hides, it neither begins nor goes on.</summary>
    public void SetHide(bool isHidden) => mInHide = isHidden;

    /// <summary>Called when the duration is over.</summary>
    public void SetPlayEndCall(EmptyDelegate? handler) => mPlayEndCall = handler;

    /// <summary>From the start, also after it was stopped.</summary>
    public void Play()
    {
        if (mInHide)
            return;
        SetActive(true);
        // There is nothing to play, and nobody waits for it.
        if (transform == null && !isLoadWait)
            return;
        mParts.Play();
        mStatus = Status.Playing;
    }

    public void Pause()
    {
        if (mStatus != Status.Playing)
            return;
        mParts.Pause();
        mStatus = Status.Paused;
    }

    public void Continue()
    {
        if (mStatus != Status.Paused || mInHide)
            return;
        SetActive(true);
        mParts.Continue();
        mStatus = Status.Playing;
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

    public override void Loop()
    {
        CheckLoad();
        if (mStatus != Status.Playing)
            return;
        mModel.Loop();
        Face();
        AdjustPosRot();
        if (mDuration <= 0 || (mLife -= Time.Delta) > 0)
            return;
        Stop();
        mPlayEndCall?.Invoke();
    }
}
