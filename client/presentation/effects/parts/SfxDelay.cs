using System.Collections;
using Engine;

/// <summary>Makes a part of an effect start later than the effect, each time that the effect plays.</summary>
public sealed class SfxDelay : Behaviour
{
    /// <summary>The delay in seconds after the start of the effect, or 0 to start together with it.</summary>
    public float delayTime;

    /// <summary>
    /// True while <see cref="Active"/> activates the part. This calls <see cref="OnEnabled"/>, which must not start another
    /// delay then.
    /// </summary>
    private bool mIsActivating;
    private Routine? mRoutine;

    /// <summary>True if the part is still inactive because its delay isn't over.</summary>
    public bool IsWaiting => mRoutine is { IsDone: false };

    /// <summary>True while the effect is paused. The delay is paused too.</summary>
    public bool IsPaused { get; set; }

    /// <summary>
    /// Starts the delay again because the effect plays from its start. A part that was deactivated by other code stays
    /// inactive.
    /// </summary>
    public void Restart()
    {
        bool isDeactivatedByOtherCode = !SceneObject.ActiveSelf && !IsWaiting;
        if (delayTime <= 0 || isDeactivatedByOtherCode)
            return;

        StopRoutine(mRoutine);
        bool isParentActive = Transform.Parent == null || Transform.Parent.SceneObject.ActiveInHierarchy;
        if (isParentActive)
        {
            mRoutine = StartRoutine(WaitAndActivate());
        }
        else
        {
            // The parent is inactive because of its own delay. When it becomes active, OnEnabled starts the delay of this
            // part.
            SceneObject.SetActive(true);
        }
    }

    /// <summary>Activates the part immediately.</summary>
    public void Active()
    {
        mIsActivating = true;
        SceneObject.SetActive(true);
        mIsActivating = false;
    }

    protected override void OnEnabled()
    {
        if (!mIsActivating && delayTime > 0)
            mRoutine = StartRoutine(WaitAndActivate());
    }

    private IEnumerator WaitAndActivate()
    {
        SceneObject.SetActive(false);
        double endTime = Time.ExactNow + delayTime;
        while (Time.ExactNow < endTime)
        {
            yield return null;
            if (IsPaused)
                endTime += Time.Delta;
        }
        Active();
    }
}
