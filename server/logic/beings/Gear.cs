using Kestrun.Config;

namespace Kestrun.Server;

/// <summary>What a hero's clothes and weapons add to his strength.</summary>
/// <param name="worn">Rows of the table "magical_list".</param>
internal sealed class Gear(int[] worn)
{
    private const int PERCENT = 100;

    public int Attack { get; } = SumOf(worn, row => row.moreAttack);
    public int Life { get; } = SumOf(worn, row => row.moreLife);
    /// <summary>By how much faster than by itself his life comes back in peace.</summary>
    public float Haste { get; } = 1 + (float)SumOf(worn, row => row.moreRecovery) / PERCENT;

    private static int SumOf(int[] worn, Func<MagicalConfig, int> figure) =>
        worn.Sum(item => Tables.Find<MagicalConfig>(ResourceDefine.MagicCfg, item) is { } row ? figure(row) : 0);
}
