using Kestrun.Config;

namespace Kestrun.Server;

/// <summary>What the clothes and weapons of a hero add to its attributes.</summary>
/// <param name="worn">The clothes and weapons, as rows of the table "magical_list".</param>
internal sealed class Gear(int[] worn)
{
    private const int PERCENT = 100;

    public int Attack { get; } = Sum(worn, row => row.moreAttack);
    public int Health { get; } = Sum(worn, row => row.moreLife);
    /// <summary>The factor by which clothes and weapons speed up the recovery of the hero's health.</summary>
    public float RecoveryFactor { get; } = 1 + (float)Sum(worn, row => row.moreRecovery) / PERCENT;

    private static int Sum(int[] worn, Func<MagicalConfig, int> getValue) =>
        worn.Sum(item => Tables.Find<MagicalConfig>(ResourceDefine.MagicCfg, item) is { } row ? getValue(row) : 0);
}
