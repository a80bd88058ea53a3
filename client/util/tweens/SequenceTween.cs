namespace Kestrun;

/// <summary>
/// A tween that runs its children one after the other. Each child starts in the frame after the previous one has
/// finished.
/// </summary>
public sealed class SequenceTween() : ComposeTween(TweenType.Sequence)
{
    private int mCurStep = -1;

    protected override void OnStarted() => mCurStep = 0;

    protected override void OnStep()
    {
        if (mCurStep >= mChild.Count)
        {
            finished = true;
            return;
        }
        // Update all children that are running. Usually that is only the current one, but a child can also have been
        // started from outside.
        for (int i = mChild.Count - 1; i >= 0; i--)
            mChild[i].Loop();

        BaseTween current = mChild[mCurStep];
        if (!current.started && !current.finished)
            current.ExecuteInternal();
        if (current.finished)
            mCurStep++;
    }
}
