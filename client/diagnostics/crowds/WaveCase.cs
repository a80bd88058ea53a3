namespace Kestrun.Test;

/// <summary>
/// The base class of cases that replace their crowd by a new one after some time. Only the first crowd must exist
/// completely before it starts to act.
/// </summary>
public abstract class WaveCase : CrowdCase
{
    /// <summary>The assumed number of frames in a second. It converts the parameter for seconds to frames.</summary>
    private const int FRAMES_PER_SECOND = 30;

    private int WAIT_FRAME = 100;

    public override void Enter(string[] param)
    {
        ENTITY_COUNT = ParseInt(param, 0);
        WAIT_FRAME = ParseInt(param, 2) * FRAMES_PER_SECOND;
        base.Enter(param);
        mCount = ENTITY_COUNT;
    }

    protected override void StepWaitSeconds()
    {
        waitCount++;
        if (waitCount > WAIT_FRAME)
            ReplaceCrowd();
        else if (entityList.Count > 0)
            UpdateRandomEntities();
    }

    /// <summary>Makes one or two random members of the crowd act. Called in each frame.</summary>
    protected abstract void UpdateRandomEntities();
}
