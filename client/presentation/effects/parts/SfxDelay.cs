using System.Collections;
using Engine;

/// <summary>Lets a part of an effect come later than the rest, each time that the effect plays.</summary>
public sealed class SfxDelay : Behaviour
{
    /// <summary>Seconds; 0 for at once.</summary>
    public float delayTime;

    private bool mIsDue;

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
            StartRoutine(Wait());
    }

    private IEnumerator Wait()
    {
        SceneObject.SetActive(false);
        yield return Engine.Wait.Seconds(delayTime);
        Active();
    }
}
