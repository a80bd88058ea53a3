using System.Collections;
using Engine;

/// <summary>Lets a part of an effect come later than the rest, each time that the effect plays.</summary>
public sealed class SfxDelay : Behaviour
{
    /// <summary>Seconds; 0 for at once.</summary>
    public float delayTime;

    private bool mIsDue;
    private Routine? mWait;

    /// <summary>The effect plays anew, perhaps before this had come. What is switched off stays so.</summary>
    public void Restart()
    {
        if (delayTime <= 0 || !SceneObject.ActiveSelf && mWait is not { IsDone: false })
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
        yield return Engine.Wait.Seconds(delayTime);
        Active();
    }
}
