namespace Kestrun;

/// <summary>Sends a logout request. Nothing waits for the reply.</summary>
public sealed class LogoutController : FlowController
{
    public override void DoLoop()
    {
        if (mStep == 0)
        {
            ProtoHelper.Logout();
            GoToNext();
        }
        else
        {
            // Don't wait for the reply.
            mCompleted = true;
        }
    }
}
