namespace Engine;

/// <summary>Calls <see cref="Behaviour.OnFixedStep"/> once for each fixed step that fits into the elapsed time.</summary>
internal static class FixedSteps
{
    private static float mRemainingTime;

    public static void Run()
    {
        if (Time.FixedDelta <= 0)
            return;
        // The factor allows for rounding errors. Without it, they would sometimes delay a step to the next frame.
        mRemainingTime += Time.Delta;
        while (mRemainingTime >= Time.FixedDelta * 0.9999f)
        {
            mRemainingTime -= Time.FixedDelta;
            Behaviours.RunFixed();
        }
    }

    public static void Reset() => mRemainingTime = 0;
}
