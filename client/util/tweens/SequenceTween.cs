namespace Kestrun;

/// <summary>Runs its children one after another, each in the frame after the one before it finished.</summary>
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
        for (int i = mChild.Count - 1; i >= 0; i--)
            mChild[i].Loop();

        BaseTween current = mChild[mCurStep];
        if (!current.finished)
            current.ExecuteInternal();
        if (current.finished)
            mCurStep++;
    }
}
