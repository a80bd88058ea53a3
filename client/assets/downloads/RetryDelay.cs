namespace Kestrun.Game;

/// <summary>
/// How long to leave a server alone that has failed: longer each time, for thousands of clients that ask again at once
/// keep it from getting up.
/// </summary>
public static class RetryDelay
{
    private const float FIRST = 0.5f;
    private const float LONGEST = 30;

    /// <param name="failures">In a row.</param>
    /// <returns>Seconds.</returns>
    public static float After(int failures) => MathF.Min(FIRST * MathF.Pow(2, failures - 1), LONGEST);
}
