namespace Kestrun.Data;

/// <summary>What an attack does to one target, taken in slices as the blows land.</summary>
public sealed class HurtData(int damage, bool isCrit, bool isRout, bool isBlock, int pvpAttr)
{
    private const int NOTHING_LEFT = -1;

    public readonly bool isCrit = isCrit;
    public readonly bool isRout = isRout;
    public readonly bool isBlock = isBlock;
    public readonly bool isDodge = damage == 0;
    public readonly int pvpAttr = pvpAttr;
    public readonly int totalHurt = damage;
    private int restHurt = damage;

    /// <summary>A share of the whole, or the rest of it; -1 when nothing is left.</summary>
    public int GetDamage(float rate)
    {
        int share = (int)MathF.Floor(totalHurt * rate);
        if (share > restHurt && restHurt == 0)
            return NOTHING_LEFT;
        share = Math.Min(share, restHurt);
        restHurt -= share;
        return share;
    }

    public bool IsHaveDamage() => restHurt > 0;
    public int GetRestHurt() => restHurt;
    [Given] public int GetShowHurt() => totalHurt - restHurt;
}
