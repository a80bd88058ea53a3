namespace Kestrun.Game;

/// <summary>
/// The delay before a failed request is tried again. It doubles with each failure, so that thousands of clients don't
/// overload a server that is just starting again.
/// </summary>
public static class RetryDelay
{
    private const float FIRST_SECONDS = 0.5f;
    private const float MAX_SECONDS = 30;

    /// <summary>Returns the delay in seconds.</summary>
    /// <param name="failureCount">The number of failures in a row, at least 1.</param>
    public static float GetSeconds(int failureCount)
    {
        float seconds = FIRST_SECONDS * MathF.Pow(2, failureCount - 1);
        return MathF.Min(seconds, MAX_SECONDS);
    }
}
