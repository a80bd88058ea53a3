namespace Kestrun.Test;

/// <summary>A crowd that stays for a while; then another one comes. Only the first one is waited for.</summary>
public abstract class WaveCase : CrowdCase
{
    /// <summary>As many frames as a second has for the values of these cases.</summary>
    private const int FRAMES = 30;

    private int WAIT_FRAME = 100;

    public override void Enter(string[] param)
    {
        ENTITY_COUNT = ToInt(param, 0);
        WAIT_FRAME = ToInt(param, 2) * FRAMES;
        base.Enter(param);
        mCount = ENTITY_COUNT;
    }

    protected override void StepWaitSeconds()
    {
        if (++waitCount > WAIT_FRAME)
            Renew();
        else if (entityList.Count > 0)
            Act();
    }

    /// <summary>What one of them does in this frame.</summary>
    protected abstract void Act();
}
