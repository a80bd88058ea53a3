namespace Kestrun;

/// <summary>
/// A tween that runs its children at the same time. It finishes in the frame after the last child has finished.
/// </summary>
public sealed class ParallelTween() : ComposeTween(TweenType.Parallel)
{
    protected override void OnStep()
    {
        bool allFinished = true;
        for (int i = mChild.Count - 1; i >= 0; i--)
        {
            BaseTween child = mChild[i];
            // This starts the child in the first step, and has no effect later.
            if (!child.finished)
                child.ExecuteInternal();
            // A child that finishes in the following call is only noticed in the next step.
            allFinished &= child.finished;
            child.Loop();
        }
        finished = allFinished;
    }
}
