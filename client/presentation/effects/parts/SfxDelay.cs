using System.Collections;
using Engine;

/// <summary>Lets a part of an effect come later than the rest, each time that the effect plays.</summary>
public sealed class SfxDelay : Behaviour
{
    /// <summary>Seconds; 0 for at once.</summary>
    public float delayTime;

    private bool mIsDue;
    private Routine? mWait;

    /// <summary>It hasn't come yet, but will.</summary>
    public bool IsComing => mWait is { IsDone: false };

    /// <summary>The effect rests, and no time passes for what has yet to come.</summary>
    public bool IsPaused { get; set; }

    /// <summary>The effect plays anew, perhaps before this had come. What is switched off stays so.</summary>
    public void Restart()
    {
        if (delayTime <= 0 || !SceneObject.ActiveSelf && !IsComing)
            return;
        StopRoutine(mWait);
        if (Transform.Parent == null || Transform.Parent.SceneObject.ActiveInHierarchy)
            mWait = StartRoutine(Wait());
        else
            // It is part of another late part, and begins with that.
            SceneObject.SetActive(true);
    }

    /// <summary>Shows it now.</summary>
    public void Active()
    {
        mIsDue = true;
        SceneObject.SetActive(true);
        mIsDue = false;
    }

    protected override void OnEnabled()
    {
        if (!mIsDue && delayTime > 0)
            mWait = StartRoutine(Wait());
    }

    private IEnumerator Wait()
    {
        SceneObject.SetActive(false);
        double due = Time.ExactNow + delayTime;
        while (Time.ExactNow < due)
        {
            yield return null;
            if (IsPaused)
                due += Time.Delta;
        }
        Active();
    }
}
