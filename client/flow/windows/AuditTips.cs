namespace Kestrun.Game;

/// <summary>What the start says while a store reviews the game: stages by the clock, with dots that move.</summary>
internal sealed class AuditTips
{
    private const double DOTS_STEP = 1;

    private static readonly (int Text, double Seconds)[] mStages =
    [
        (MessageCode.COMMON_INIT_SDK, 10),
        (MessageCode.AUDIT_INIT, 10),
        (MessageCode.COMMON_FETCH_SVRLIST, 5),
        (MessageCode.COMMON_LOAD_RESOURCES, double.PositiveInfinity),
    ];

    private static readonly string[] mForms = ["{0}", "  {0} .", "   {0} . .", "     {0} . . ."];

    private int mStage;
    private double mStageTime;
    private double mDotsTime;
    private int mDots;

    /// <summary>The text from now on; null while it stays.</summary>
    public string? Next(double now)
    {
        if (now - mStageTime >= mStages[mStage].Seconds)
        {
            mStageTime = now;
            mStage++;
        }
        if (now - mDotsTime < DOTS_STEP)
            return null;
        mDotsTime = now;
        return string.Format(
            mForms[mDots++ % mForms.Length], GlobalContext.langManager.GetText(mStages[mStage].Text));
    }
}
