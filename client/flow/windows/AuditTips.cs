namespace Kestrun.Game;

/// <summary>
/// The texts that the first loading window shows while a store reviews the game. Each text is shown for a fixed time,
/// followed by moving dots.
/// </summary>
internal sealed class AuditTips
{
    /// <summary>Seconds between two movements of the dots.</summary>
    private const double DOTS_PERIOD = 1;

    private static readonly (int Text, double Seconds)[] mStages =
    [
        (MessageCode.COMMON_INIT_SDK, 10),
        (MessageCode.AUDIT_INIT, 10),
        (MessageCode.COMMON_FETCH_SVRLIST, 5),
        // The last text stays, so there is always a current stage.
        (MessageCode.COMMON_LOAD_RESOURCES, double.PositiveInfinity),
    ];

    private static readonly string[] mDotFormats = ["{0}", "  {0} .", "   {0} . .", "     {0} . . ."];

    private int mStage;
    private double mStageTime;
    private double mDotsTime;
    private int mDots;

    /// <summary>Returns the new text, or null if the current one stays.</summary>
    public string? GetNextText(double now)
    {
        if (now - mStageTime >= mStages[mStage].Seconds)
        {
            mStageTime = now;
            mStage++;
        }

        if (now - mDotsTime < DOTS_PERIOD)
            return null;
        mDotsTime = now;
        string format = mDotFormats[mDots % mDotFormats.Length];
        mDots++;
        return string.Format(format, GlobalContext.langManager.GetText(mStages[mStage].Text));
    }
}
