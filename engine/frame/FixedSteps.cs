namespace Engine;

/// <summary>Calls <see cref="Behaviour.OnFixed"/> as often as fits into the time that has passed.</summary>
internal static class FixedSteps
{
    private static float mRest;

    public static void Run()
    {
        if (Time.FixedDelta <= 0)
            return;
        // A hair more than what passed: rounding must not cost a step now and then.
        mRest += Time.Delta;
        while (mRest >= Time.FixedDelta * 0.9999f)
        {
            mRest -= Time.FixedDelta;
            Behaviours.Fixed();
        }
    }

    public static void Reset() => mRest = 0;
}
